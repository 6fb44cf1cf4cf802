/*
 * Lays out the media cards of a message in fixed states, so that each look can be seen without a
 * real chat. The pictures come from the gallery's own loaders, which paint them after a delay,
 * never finish or fail. Decks and picture bubbles open the viewer through local state, which is
 * undefined while the viewer is closed; the video, file and place cards get handlers that do
 * nothing.
 */
import { useState } from 'react'
import { FileCard } from '../cards/FileCard.tsx'
import { ImgBubble } from '../cards/ImgBubble.tsx'
import { LocationBubble } from '../cards/LocationBubble.tsx'
import { UploadProgressRing } from '../cards/UploadProgressRing.tsx'
import { VideoBubble } from '../cards/VideoBubble.tsx'
import { ImageStack } from '../deck/ImageStack.tsx'
import { ImageViewerPortal } from '../viewer/ImageViewer.tsx'
import styles from './Gallery.module.css'
import { brokenPicture, endlessPicture, lostPicture, slowPicture } from './loaders.ts'

/**
 * Fills the handlers whose effect doesn't matter on this page.
 */
const nothing = () => {}
const sizes = [
  [1200, 1600],
  [1600, 1200],
  [900, 900],
  [1000, 2400],
  [2000, 800],
] as const
/**
 * The delays grow from 200 to 1000 ms, so the pictures appear one after another. The seed also
 * gives each its own colours and its own key.
 */
const album = sizes.map(([width, height], seed) => ({
  picture: slowPicture(width, height, seed, 200 + seed * 200),
  name: `${seed + 1}.jpg`,
}))

/** Decks as they lie in a thread, from others and from oneself. */
export function Decks() {
  // An index into the whole album, where 0 is a real picture, hence the comparison with undefined
  // below. The third deck holds only pictures 2 and 3, so it adds 2 to the index it reports.
  const [index, setIndex] = useState<number>()
  // Gives an address only for a picture that has been painted already, and undefined beyond either
  // end of the album.
  const srcAt = (at: number) => album[at]?.picture.known?.()
  return (
    <>
      <ImageStack items={album} onOpen={setIndex} onExpand={nothing} />
      <ImageStack items={album.slice(0, 3)} mine sendingCount={2} onOpen={setIndex} onExpand={nothing} />
      <ImageStack
        items={album.slice(2, 4)}
        failedCount={1}
        onOpen={(at) => setIndex(at + 2)}
        onExpand={nothing}
      />
      {index !== undefined && (
        <ImageViewerPortal
          src={srcAt(index) ?? ''}
          mediaType="image/jpeg"
          page={{ index, count: album.length }}
          srcAt={srcAt}
          onPage={(step) => setIndex(index + step)}
          onClose={() => setIndex(undefined)}
        />
      )}
    </>
  )
}

/**
 * Goes through what a picture bubble can meet: dimensions known or not, a load that never ends,
 * one that finds nothing, a picture that doesn't show, and an upload told by percentage or by
 * phase.
 */
export function Bubbles() {
  // Holds the address that a bubble passes to onOpen, which the viewer then shows as it is.
  const [open, setOpen] = useState<string>()
  return (
    <div className={styles.flow}>
      <ImgBubble
        picture={slowPicture(4000, 3000, 1)}
        name="4000.jpg"
        dims={{ width: 4000, height: 3000 }}
        onOpen={setOpen}
      />
      <ImgBubble picture={slowPicture(500, 900, 2)} name="unsized.jpg" onOpen={setOpen} />
      <ImgBubble picture={endlessPicture} name="endless.jpg" dims={{ width: 400, height: 300 }} />
      <ImgBubble
        picture={lostPicture}
        name="已经找不到的照片 2026-06-08.jpg"
        dims={{ width: 400, height: 300 }}
      />
      <ImgBubble picture={brokenPicture} name="broken.jpg" />
      <div className={styles.sending}>
        <ImgBubble picture={slowPicture(800, 600, 3)} name="sending.jpg" dims={{ width: 200, height: 150 }} />
        <UploadProgressRing pct={42} />
      </div>
      <div className={styles.sending}>
        <ImgBubble picture={slowPicture(800, 600, 4)} name="sending.jpg" dims={{ width: 200, height: 150 }} />
        <UploadProgressRing phase="cloud" />
      </div>
      {open && <ImageViewerPortal src={open} mediaType="image/jpeg" onClose={() => setOpen(undefined)} />}
    </div>
  )
}

/**
 * From the best known video to the least: with dimensions, length and poster, with a poster that
 * must first be made, still loading, and with no more than name and size.
 */
export const VideoBubbles = () => (
  <div className={styles.flow}>
    <VideoBubble
      name="下山.mp4"
      size={8e6}
      video={{ width: 1920, height: 1080, durationMs: 18_000 }}
      poster={slowPicture(1920, 1080, 1)}
      onOpen={nothing}
    />
    <VideoBubble
      name="upright.mp4"
      size={8e6}
      makePoster={{
        key: 'made',
        // Poster and measurements arrive together, so the bubble has neither at first. The length
        // of 3,725,000 ms is 1 hour, 2 minutes and 5 seconds, which shows a duration with hours.
        load: async () => ({
          url: (await slowPicture(1080, 1920, 2).load())!,
          meta: { width: 1080, height: 1920, durationMs: 3_725_000 },
        }),
        forget: nothing,
      }}
      onOpen={nothing}
    />
    <VideoBubble
      name="loading.mp4"
      size={8e6}
      video={{ width: 4000, height: 1000 }}
      loading
      onOpen={nothing}
    />
    <VideoBubble name="会议录像 2026-06-08 下午.mp4" size={2e8} onOpen={nothing} />
  </div>
)

/**
 * Takes the file card through its states, with a very long name, a size of 0 and a caption among
 * them, then a place with name, address and map and one with coordinates alone.
 */
export const Files = () => (
  <div className={styles.flow}>
    <FileCard name="路线和补给清单.pdf" size={1_887_437} state="not" onOpen={nothing} />
    <FileCard
      name="2026 年第二季度三家门店客流与营业额对账明细（最终版）.xlsx"
      size={0}
      state="downloaded"
      onOpen={nothing}
    />
    <FileCard
      name="photos.tar.gz"
      size={2e8}
      state="downloading"
      pct={42}
      onOpen={nothing}
      onCancel={nothing}
    />
    <FileCard name="slides.key" size={2e6} state="uploading" pct={7} onOpen={nothing} />
    <FileCard name="notes.txt" size={1536} state="expired" onOpen={nothing} />
    <FileCard name="report.docx" size={1536} state="not" caption="在「Studio Mac」上" onOpen={nothing} />
    <LocationBubble
      place={{ lat: 31.2304, lng: 121.4737, name: '东门游客中心停车场', address: '栖云山路 88 号' }}
      map={slowPicture(600, 240, 3)}
      onOpen={nothing}
    />
    <LocationBubble place={{ lat: 31.2304, lng: 121.4737 }} onOpen={nothing} />
  </div>
)
