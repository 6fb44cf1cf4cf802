/*
 * Shows a picture of a message in a box reserved from its known size, and has it fetched once the
 * bubble has been seen. useLoadedPicture yields an address or a failure, and these decide between
 * the waiting icon, the picture, its name with a broken mark, and whatever the caller hands in
 * instead. An image that can't be drawn is reported through broken, which may lead to another
 * fetch.
 */
import { type ReactNode, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { imageMimeOf } from '#shared/files/mediaTypes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import styles from './ImgBubble.module.css'
import { fitMediaBox, type MediaSize } from './mediaBox.ts'
import type { PictureLoader } from './PictureLoader.ts'
import { useLoadedPicture } from './useLoadedPicture.ts'

const IMG_BUBBLE_MAX = { w: 260, h: 300 }

interface Props {
  picture: PictureLoader
  name: string
  /** Its own size, so that it keeps its place while it is fetched. */
  dims?: Partial<MediaSize>
  onOpen?: (url: string, mediaType: string) => void
  /** Stands in for a picture that can't be had. */
  fallback?: ReactNode
  /** Stands in for one that can only be saved. */
  file?: ReactNode
}

/** A picture in a message. */
export function ImgBubble({ picture, name, dims, onOpen, fallback, file }: Props) {
  const tr = useTr()
  const place = useRef<HTMLDivElement>(null)
  const { url, failed, broken } = useLoadedPicture(picture, useSeenOnce(place))
  // Holds the address that was drawn and not a mere flag, so that a new address counts as waiting
  // until its own onLoad.
  const [drawn, setDrawn] = useState<string>()
  // A fallback wins for every failure; the file needs a loader that calls the picture huge.
  const standIn = failed && (fallback ?? (picture.isHuge?.() && file))
  if (standIn) return standIn
  // Unknown dims give no box, and then no inline style either.
  const box = fitMediaBox(dims, IMG_BUBBLE_MAX.w, IMG_BUBBLE_MAX.h)
  const style = box && { width: box.width, aspectRatio: `${box.width} / ${box.height}` }
  const image = url && <GivenPicture src={url} alt={name} onLoad={() => setDrawn(url)} onError={broken} />
  return (
    <div
      ref={place}
      className={styles.bubble}
      style={style}
      data-sized={box && true}
      data-waiting={(url && url !== drawn) || undefined}
    >
      {failed ? (
        <span className={styles.failed} role="img" aria-label={name}>
          <Icon name="imageBroken" size={22} />
          {name}
        </span>
      ) : !image ? (
        <span className={styles.loading} role="img" aria-label={tr('图片加载中')}>
          <Icon name="image" size={22} />
        </span>
      ) : onOpen ? (
        <button
          type="button"
          className={styles.open}
          onClick={(event) => {
            event.stopPropagation()
            onOpen(url, imageMimeOf(name))
          }}
        >
          {image}
        </button>
      ) : (
        image
      )}
    </div>
  )
}
