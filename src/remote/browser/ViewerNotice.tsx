/*
 * Turns the viewer's snapshot into a line of text with a button that leads on. A suspension comes
 * first and hides an error or a doubt; with none of these, nothing is drawn. An error can bring a
 * second line, which offers the preview on the phone.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import styles from './ViewerNotice.module.css'
import { isEndCode } from './viewerCommands.ts'
import type { BrowserViewerSnapshot } from './viewerRecords.ts'
import { errorCopy, pauseText } from './viewerTexts.ts'

interface Props {
  view: BrowserViewerSnapshot
  onResume: () => void
  onReconnect: () => void
  onLegacyPreview: (() => void) | undefined
}

/** Why the page can't be used just now, and the way on. */
export function ViewerNotice({ view, onResume, onReconnect, onLegacyPreview }: Props) {
  const tr = useTr()
  const { state, error, uncertain, suspended, busy, completing } = view
  if (suspended)
    return (
      <Line text={tr(pauseText(view))}>
        <Button size="small" busy={busy} onClick={onResume}>
          {tr('继续')}
        </Button>
      </Line>
    )
  if (!error && !uncertain) return null
  // Needs all three: the computer doesn't know the method, no state ever came to this view, and
  // the caller passed a way to the preview.
  const canPreview = error === 'unsupported_method' && !state && onLegacyPreview
  // During a hand-back, reconnecting is disabled unless the error is an end code.
  return (
    <>
      <Line text={tr(errorCopy(view))}>
        <Button size="small" busy={busy} disabled={completing && !isEndCode(error)} onClick={onReconnect}>
          {tr('重新连接')}
        </Button>
      </Line>
      {canPreview && (
        <Line text={tr('手机网页预览不共享此会话浏览器的登录状态，也不会接力当前画面。')}>
          <Button size="small" disabled={busy} onClick={onLegacyPreview}>
            {tr('手机网页预览（独立登录态）')}
          </Button>
        </Line>
      )}
    </>
  )
}

/**
 * The text is the key, so a new text makes a new element. React then calls both refs again, for
 * the news and for early taps; with the same text the element stays.
 */
const Line = ({ text, children }: { text: string; children: ReactNode }) => (
  <div key={text} ref={tellNews} className={styles.line} role="status">
    <span className={styles.text}>{text}</span>
    <span ref={ignoreEarlyTaps} className={styles.way}>
      {children}
    </span>
  </div>
)
