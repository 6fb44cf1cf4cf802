/*
 * Opens the image viewer on samples that are made when their button is pressed: huge, extremely
 * narrow, tiny, SVG, broken or absent pictures, and an album. Each sample set becomes a list of
 * object URLs with media types, kept in one state with the index shown. Paging changes the index,
 * loading older ones puts pictures in front, and closing revokes the addresses.
 */
import { useState } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { ImageViewerPortal, type ImageViewerProps } from '../viewer/ImageViewer.tsx'
import styles from './Gallery.module.css'
import { paint } from './paint.ts'

type Sample = Pick<ImageViewerProps, 'src' | 'mediaType'>

/**
 * The script would change the title of the top page, so the title tells whether the viewer let it
 * run.
 */
const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><script>top.document.title = 'script ran'</script><rect width="300" height="200" fill="#3d65d6"/><text x="20" y="110" fill="#fff" font-size="40">SVG</text></svg>`

/**
 * Returns a list even for one picture, so that every set has the same form. The media type is read
 * from the blob itself.
 */
const one = async (blob: Promise<Blob> | Blob): Promise<Sample[]> => {
  const file = await blob
  return [{ src: URL.createObjectURL(file), mediaType: file.type }]
}

/**
 * The keys are also the button labels. The values are functions, so nothing large is painted
 * before it is asked for.
 */
const sets: Record<string, () => Promise<Sample[]>> = {
  '12 MP': () => one(paint(4000, 3000)),
  '50 MP': () => one(paint(8660, 5774, 1)),
  // The five are painted side by side, and Promise.all keeps them in the order listed, whichever
  // is done first.
  album: async () =>
    (
      await Promise.all(
        [
          [1600, 1200],
          [1200, 1600],
          [1000, 9000],
          [2400, 800],
          [300, 300],
        ].map(([width, height], seed) => one(paint(width!, height!, seed))),
      )
    ).flat(),
  long: () => one(paint(1000, 9000, 2)),
  'long, PNG': () => one(paint(750, 14_000, 3, 'image/png')),
  '1 x 20000': () => one(paint(1, 20_000, 1, 'image/png')),
  '20000 x 1': () => one(paint(20_000, 1, 1, 'image/png')),
  tiny: () => one(paint(40, 30, 1)),
  SVG: () => one(new Blob([svg], { type: 'image/svg+xml' })),
  broken: () => one(new Blob(['no picture'], { type: 'image/png' })),
  missing: async () => [{ src: '', mediaType: 'image/png' }],
}

/** The viewer with pictures of every kind. */
export function Viewers() {
  // Pictures and index change in one step, so the index never points into another list for a
  // render.
  const [open, setOpen] = useState<{ pictures: Sample[]; index: number; draft?: Blob }>()
  // Goes from yes through loading to no: older pictures can be had once.
  const [older, setOlder] = useState<'yes' | 'loading' | 'no'>('yes')
  const show = async (name: string) => setOpen({ pictures: await sets[name]!(), index: 0 })
  const close = () => {
    // Covers the older pictures too, as they have joined the same list by then.
    for (const { src } of open?.pictures ?? []) URL.revokeObjectURL(src)
    setOpen(undefined)
  }
  const loadOlder = async () => {
    setOlder('loading')
    const before = [...(await one(paint(900, 1200, 5))), ...(await one(paint(1200, 900, 6)))]
    // Painting takes a while, so this builds on the state of that moment: a viewer closed
    // meanwhile stays closed. The index moves by the two new pictures, from 1 to 3 for example,
    // and the same picture stays in view.
    setOpen((now) => now && { pictures: [...before, ...now.pictures], index: now.index + before.length })
    setOlder('no')
  }
  // A single picture gets no page count and no offer of older ones.
  const isAlbum = open && open.pictures.length > 1
  return (
    <div className={styles.flow}>
      {Object.keys(sets).map((name) => (
        <Button key={name} size="small" onClick={() => void show(name)}>
          {name}
        </Button>
      ))}
      <Button
        size="small"
        onClick={async () =>
          setOpen({ pictures: [{ src: '', mediaType: '' }], index: 0, draft: await paint(1200, 1600, 4) })
        }
      >
        draft
      </Button>
      {open && (
        <ImageViewerPortal
          {...open.pictures[open.index]!}
          draft={open.draft && { source: open.draft }}
          page={isAlbum ? { index: open.index, count: open.pictures.length } : undefined}
          imageKey={open.pictures[open.index]!.src}
          srcAt={(index) => open.pictures[index]?.src}
          onPage={(step) => setOpen({ ...open, index: open.index + step })}
          hasOlder={isAlbum && older !== 'no'}
          olderLoading={older === 'loading'}
          onLoadOlder={() => void loadOlder()}
          onForward={close}
          onReport={close}
          onClose={close}
        />
      )}
    </div>
  )
}
