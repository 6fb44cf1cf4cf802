/*
 * Shows a meeting's clock, segment number and upload state, and hands presses on: retry and finish
 * go to the meeting handle, cancel to the callback. It keeps no state of its own. What it shows is
 * derived on each render from the recorder state and the segment statuses, so a press changes
 * nothing here until new values arrive.
 */
import { useTr } from '#i18n/locale.ts'
import { meetingClockText } from '#shared/text/clockText.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import styles from './MeetingRecorderBar.module.css'
import type { MeetingSegment } from './meetingCapture.ts'
import type { MeetingHandle } from './useMeetingRecorder.ts'

interface Props {
  meeting: MeetingHandle
  /** Asks before it drops what was recorded. */
  onCancel: () => void
}

/** Stands in the composer's place while a meeting is recorded. */
export function MeetingRecorderBar({ meeting, onCancel }: Props) {
  const tr = useTr()
  const { state, durationMs, segments, error, isMuted } = meeting
  const isFinishing = state === 'finishing'
  // One failed segment is enough. While finishing, it also takes the busy mark off the main
  // button, which stays disabled, so retrying is the way on.
  const hasFailed = segments.some(({ status }) => status === 'failed')
  // Without trouble this is false or undefined, and the hint below falls back to its standing
  // advice and loses the alert role.
  const trouble =
    state === 'error'
      ? error
      : state === 'recording' && isMuted && tr('麦克风被占用（如正在通话），现在录不到声音')
  return (
    <fieldset className={styles.bar} aria-label={tr('会议录音')}>
      <p className={styles.line}>
        <i className={styles.dot} data-paused={state !== 'recording' || undefined} />
        <span className={styles.clock}>{meetingClockText(durationMs)}</span>
        <span>{`${tr('第')} ${Math.max(1, segments.length)} ${tr('段')}`.trim()}</span>
        <span className={styles.status} data-failed={hasFailed || undefined} role="status">
          {uploadText(segments, isFinishing, tr)}
        </span>
        {hasFailed && (
          <Button size="small" aria-label={tr('重试上传失败的分段')} onClick={meeting.retryFailed}>
            {tr('重试')}
          </Button>
        )}
      </p>
      <p className={styles.hint} role={trouble ? 'alert' : undefined}>
        {trouble || tr('录音时请保持 App 在前台')}
      </p>
      <div className={styles.actions}>
        <Button wide aria-label={tr('取消会议录音')} onClick={onCancel}>
          {tr('取消')}
        </Button>
        <Button
          wide
          kind="primary"
          busy={isFinishing && !hasFailed}
          disabled={isFinishing || segments.length === 0}
          onClick={meeting.finish}
        >
          {tr(isFinishing ? '整理中…' : '结束并整理')}
        </Button>
      </div>
    </fieldset>
  )
}

function uploadText(segments: readonly MeetingSegment[], isFinishing: boolean, tr: Translate) {
  const count = (wanted: MeetingSegment['status']) =>
    segments.filter(({ status }) => status === wanted).length
  // Failures come first: with one segment failed, one uploading and three uploaded, only the
  // failed one is counted.
  if (count('failed') > 0) return counted(count('failed'), tr('段上传失败'))
  if (count('uploading') > 0) return tr(isFinishing ? '正在上传最后一段…' : '上传中…')
  if (count('uploaded') > 0) return `${tr('已传')} ${count('uploaded')} ${tr('段')}`.trim()
  // Reached while the first segment is still recording, as that status is counted nowhere above.
  return ''
}
