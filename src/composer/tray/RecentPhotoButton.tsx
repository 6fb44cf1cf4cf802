import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { useStore } from '#ui/useStore.ts'
import { RecentPhoto } from './RecentPhoto.ts'
import styles from './RecentPhotoButton.module.css'

interface Props {
  /** Whether the tray is. */
  open: boolean
  onTake: (photo: PickedMedia) => void
}

/** Above the tiles of the tray: the photo that was just taken. Whoever takes it closes the tray and releases it. */
export function RecentPhotoButton({ open, onTake }: Props) {
  const tr = useTr()
  const [recent] = useState(() => new RecentPhoto())
  const { offer } = useStore(recent)
  useEffect(() => (open ? recent.open() : undefined), [recent, open])
  if (!offer) return null
  const take = () => {
    const photo = recent.take()
    if (photo) onTake(photo)
  }
  return (
    <button
      ref={ignoreEarlyTaps}
      type="button"
      role="menuitem"
      className={styles.offer}
      data-once
      aria-label={tr('发送刚拍的这张图')}
      onClick={take}
    >
      {tr('你可能要发送的照片：')}
      {/* biome-ignore lint/plugin: the phone's library makes it small. */}
      <img src={offer.url} alt="" onError={recent.drop} />
    </button>
  )
}
