/*
 * Draws the progress of a running download and the message left by the last try, both read from
 * the update store. While its pane is shown it also registers with the store as a watcher.
 */
import { useContext, useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import { type AppUpdate, formatDownloadSize } from './AppUpdate.ts'
import styles from './DownloadProgress.module.css'

/** How far the new version has come, and how the last try went. */
export function DownloadProgress({ update }: { update: AppUpdate }) {
  const tr = useTr()
  const { download, message } = useStore(update)
  const isShown = useContext(PaneActiveContext)
  // What watch returns is the effect's cleanup, so the watch ends when the pane is hidden, the
  // update changes or the component goes away.
  useEffect(() => (isShown ? update.watch() : undefined), [update, isShown])
  const { received = 0, total = 0, bytesPerSecond = 0 } = download ?? {}
  // With 3 of 4 bytes this gives 75. An unknown total gives 0 instead of a division by zero, and
  // the bar then states no value.
  const percent = total > 0 ? Math.min(100, (received / total) * 100) : 0
  // The message is keyed by its text, so a different text gets a new element and tellNews is
  // called again.
  return (
    <>
      {download && (
        <div className={styles.download}>
          <div
            role="progressbar"
            aria-label={tr('下载中…')}
            aria-valuenow={total > 0 ? Math.round(percent) : undefined}
            className={styles.line}
          >
            <i style={{ width: `${percent}%` }} />
          </div>
          <div className={styles.figures}>
            <span>
              {total > 0
                ? `${formatDownloadSize(received)} / ${formatDownloadSize(total)} · ${Math.round(percent)}%`
                : `${formatDownloadSize(received)} ${tr('已下载')}`}
            </span>
            <span>{formatDownloadSize(bytesPerSecond)}/s</span>
          </div>
        </div>
      )}
      {message && (
        <p key={message} ref={tellNews} className={styles.message} role="status">
          {message}
        </p>
      )}
    </>
  )
}
