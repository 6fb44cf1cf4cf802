/*
 * Draws the bar with which a picture is closed, shared and saved, with its position and a way to
 * older ones where these are given. It keeps no state: whether a button is busy comes in with the
 * props, and a tap goes straight back out through them.
 */
import { useTr } from '#i18n/locale.ts'
import styles from './controls.module.css'
import { OverButton } from './OverButton.tsx'

interface Action {
  busy: boolean
  disabled: boolean
  onClick: () => void
}

interface Props {
  /**
   * `index` counts from 0: index 2 of 5 reads "3/5", or "3/5+" with `hasOlder`, which shows only
   * beside a position.
   */
  page?: { index: number; count: number }
  hasOlder: boolean
  /** Fetches what came before; given only at the first picture. */
  older?: { load: () => void; loading: boolean; error?: string }
  share: Action
  save: Action
  onClose: () => void
}

export function ImageFoot({ page, hasOlder, older, share, save, onClose }: Props) {
  const tr = useTr()
  return (
    <div className={`${styles.bar} ${styles.foot}`}>
      <OverButton icon="close" label={tr('关闭')} onClick={onClose} />
      {page && (
        <span className={styles.position}>
          {page.index + 1}/{page.count}
          {hasOlder && '+'}
        </span>
      )}
      {older && (
        <OverButton
          icon="chevronLeft"
          label={tr('加载更多')}
          title={older.error || tr('加载更多')}
          busy={older.loading}
          onClick={older.load}
        />
      )}
      <span className={styles.space} />
      <OverButton icon="share" label={tr('分享')} {...share} />
      <OverButton icon="download" label={tr('保存')} {...save} />
    </div>
  )
}
