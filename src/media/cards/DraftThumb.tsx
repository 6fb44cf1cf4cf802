import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './DraftThumb.module.css'

/** A small picture of something that isn't sent yet. Some files only claim to hold one. */
export function DraftThumb({ url }: { url: string }) {
  const tr = useTr()
  const [unreadable, setUnreadable] = useState<string>()
  if (unreadable === url) {
    return (
      <span className={styles.lost}>
        <Icon name="imageBroken" size={20} full />
        {tr('读不出')}
      </span>
    )
  }
  return (
    // biome-ignore lint/plugin: the user has just chosen it on this device, which shows it elsewhere too.
    <img
      src={url}
      alt=""
      className={styles.picture}
      draggable={false}
      decoding="async"
      onError={() => setUnreadable(url)}
    />
  )
}
