import { type MouseEvent, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatMediaDuration } from '#shared/text/playTime.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { mediaBoxStyle } from './mediaBox.ts'
import type { PictureLoader } from './PictureLoader.ts'
import { type PosterMaker, useVideoPoster, type VideoMeta } from './useVideoPoster.ts'
import styles from './VideoBubble.module.css'

/** The longer side of a video's picture, in px. */
const videoPosterBox = 200

interface Props {
  name: string
  size: number
  /** What the message says of the video. */
  video?: VideoMeta
  /** The picture that came with it. */
  poster?: PictureLoader
  /** Takes one out of the video; absent where that costs too much. */
  makePoster?: PosterMaker
  /** It is being opened. */
  loading?: boolean
  onOpen: () => void
}

/** A video in a message: its picture where there is one, else a line. */
export function VideoBubble({ name, size, video, poster, makePoster, loading = false, onOpen }: Props) {
  const tr = useTr()
  const place = useRef<HTMLButtonElement>(null)
  const { url, meta, broken } = useVideoPoster(poster, makePoster, useSeenOnce(place))
  const { width = meta?.width, height = meta?.height, durationMs = meta?.durationMs ?? 0 } = video ?? {}
  const length = durationMs > 0 && formatMediaDuration(durationMs)
  const open = (event: MouseEvent) => {
    event.stopPropagation()
    onOpen()
  }
  const mark = (
    <span className={styles.mark}>
      {loading ? <Spinner size={20} /> : <Icon name="play" size={20} full />}
    </span>
  )

  if (url || poster || (width && height)) {
    return (
      <button
        ref={place}
        type="button"
        className={styles.poster}
        style={mediaBoxStyle({ width, height }, videoPosterBox)}
        aria-label={name}
        onClick={open}
      >
        {url && <GivenPicture src={url} alt="" onError={broken} />}
        {mark}
        {length && <b className={styles.length}>{length}</b>}
      </button>
    )
  }
  return (
    <button ref={place} type="button" className={styles.line} onClick={open}>
      {mark}
      <span className={styles.text}>
        <span className={styles.name}>{name}</span>
        <span className={styles.note}>
          {[length || tr('视频'), size > 0 && formatBytes(size)].filter(Boolean).join(' · ')}
        </span>
      </span>
    </button>
  )
}
