/*
 * Draws a file in a message as one button with its shortened name, size and badge, and puts a
 * cancel button beside it when the caller hands one in. The transfer state decides what follows
 * the size and whether a bar is drawn, which the percentage scales. Below that, FileStateLine
 * tells the state in words, unless the caller tells it elsewhere.
 */
import { useTr } from '#i18n/locale.ts'
import { fileBadgeOf } from '#shared/files/fileBadge.ts'
import { ellipsizeFileName } from '#shared/text/fileNameWidth.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import styles from './FileCard.module.css'
import { FileStateLine } from './FileStateLine.tsx'
import type { FileState } from './fileTransferState.ts'

interface Props {
  name: string
  size: number
  state: FileState
  /** How far a transfer has got, 0 to 100. */
  pct?: number
  onOpen: () => void
  /**
   * Its button lies beside the card's own and not inside it, so a click on it doesn't open the
   * file as well.
   */
  onCancel?: () => void
  /** Told in place of the size. */
  meta?: string
  caption?: string | null
  /** The state is told elsewhere. */
  separateStatus?: boolean
}

/** A file in a message. */
export function FileCard(props: Props) {
  const { name, size, state, pct = 0, onOpen, onCancel, meta, caption, separateStatus } = props
  const tr = useTr()
  const badge = fileBadgeOf(name)
  const runs = state === 'downloading' || state === 'uploading'
  // False for a file at rest, and then filter(Boolean) drops it together with the dot: a size of 0
  // reads "0 B" at rest, but "0 B · 上传中 7%" during an upload.
  const more =
    state === 'expired'
      ? tr('已过期')
      : runs && `${state === 'uploading' ? tr('上传中') : tr('下载中')} ${pct}%`
  return (
    <div className={styles.file}>
      <div className={styles.row}>
        <button type="button" className={styles.card} data-state={state} aria-label={name} onClick={onOpen}>
          <span className={styles.text}>
            <span className={styles.name}>{ellipsizeFileName(name)}</span>
            <span className={styles.meta}>
              {[meta ?? formatBytes(size), more].filter(Boolean).join(' · ')}
            </span>
          </span>
          <span className={styles.badge} style={{ backgroundColor: badge.color }}>
            {badge.label}
          </span>
          {runs && (
            <span className={styles.track}>
              <span style={{ transform: `scaleX(${pct / 100})` }} />
            </span>
          )}
        </button>
        {onCancel && <IconButton icon="close" label={tr('取消')} tone="dim" onClick={onCancel} />}
      </div>
      {!separateStatus && <FileStateLine state={state} pct={pct} caption={caption} />}
    </div>
  )
}
