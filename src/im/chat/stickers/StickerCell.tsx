import { useRef } from 'react'
import { chatSticker } from '#media/cards/chatPictures.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { useIm } from '../../Im.ts'
import styles from './stickers.module.css'

/** The picture of a sticker, fetched when it first comes into sight. */
export function StickerPicture({ file }: { file: string }) {
  const { ctl } = useIm()
  const place = useRef<HTMLSpanElement>(null)
  const picture = file ? chatSticker(ctl, file) : undefined
  const { url, broken } = useLoadedPicture(picture, useSeenOnce(place))
  return (
    <span ref={place} className={styles.picture}>
      {url && <GivenPicture src={url} alt="" onError={broken} />}
    </span>
  )
}

interface Props {
  /** The file of the picture that is shown. */
  id: string
  /** What a long press shows in large. */
  file?: string
  label: string
  /** A tap deletes it. */
  deletes?: boolean
  onPick: () => void
}

export const StickerCell = ({ id, file, label, deletes, onPick }: Props) => (
  <button
    type="button"
    className={styles.cell}
    data-once
    data-file={file}
    aria-label={label}
    onClick={onPick}
  >
    <StickerPicture file={id} />
    {deletes && (
      <span className={styles.badge}>
        <Icon name="close" size={10} full />
      </span>
    )}
  </button>
)
