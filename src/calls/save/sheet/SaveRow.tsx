/*
 * Draws one call of the sheet from the texts that saveTexts derives from its entry, and offers
 * what can be done when its saving has stopped. Buttons appear only for failed or paused calls
 * that aren't being given up; Choices picks which ones, and asks before a recording is discarded.
 */
import { useTr } from '#i18n/locale.ts'
import { assistantNameText } from '#shared/hosts/sessionColleague.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import type { CallSaveView } from '../callSaveOutcome.ts'
import { callSaveUploadPercent } from '../callSaveState.ts'
import { translateSaveReason } from '../saveReasons.ts'
import styles from './SaveList.module.css'
import {
  cleanUpText,
  hintOf,
  isUploading,
  lengthText,
  saveStateOf,
  stateText,
  untoldError,
} from './saveTexts.ts'

/**
 * Nothing is awaited: what an order leads to shows in the next entry.
 */
export interface SaveActions {
  retry(callId: string): void
  abandon(callId: string): void
}

/** One call: whose it is, how far its saving has come, and what can be done about it. */
export function SaveRow({ entry, ...actions }: SaveActions & { entry: CallSaveView }) {
  const tr = useTr()
  // Also names the progress bar for screen readers.
  const text = stateText(entry, tr)
  const hint = hintOf(entry, tr)
  // Left out when the state text has told it already, as with a failure whose last error is the
  // same.
  const error = untoldError(entry)
  return (
    <li className={styles.row} data-state={saveStateOf(entry)} data-phase={entry.phase}>
      <div className={styles.head}>
        <b>{assistantNameText(entry.peerName, tr)}</b>
        <small>{lengthText(entry, tr)}</small>
      </div>
      <p className={styles.state}>{text}</p>
      {isUploading(entry) && <progress max={100} value={callSaveUploadPercent(entry)} aria-label={text} />}
      {hint && <p className={styles.hint}>{hint}</p>}
      {error && <p className={styles.hint}>{translateSaveReason(error, tr)}</p>}
      {!entry.abandoning && (entry.phase === 'failed' || entry.phase === 'paused') && (
        <div ref={ignoreEarlyTaps} className={styles.actions}>
          <Choices entry={entry} {...actions} />
        </div>
      )}
    </li>
  )
}

function Choices({ entry, retry, abandon }: SaveActions & { entry: CallSaveView }) {
  const tr = useTr()
  const confirm = useConfirm()
  const { abandonNoteWritten, abandonRequested, callId } = entry
  const discard = async () => {
    // Whoever has agreed once isn't asked again when giving up is retried; the question comes only
    // before the first time.
    const isSure =
      abandonRequested ||
      (await confirm({
        message: tr('录音只在这台手机上，放弃后无法找回。确定放弃？'),
        confirmText: tr('放弃录音'),
        danger: true,
      }))
    if (isSure) abandon(callId)
  }
  // When only the file on the phone is left to delete, retry does that, and there is nothing to
  // give up: one button is enough.
  const cleanUp = cleanUpText(entry, tr)
  if (cleanUp) {
    return (
      <Button size="small" onClick={() => retry(callId)}>
        {cleanUp}
      </Button>
    )
  }
  // Once the record says that the recording was given up, uploading again is no longer offered,
  // only another try at giving up.
  return (
    <>
      {!abandonNoteWritten && (
        <Button size="small" onClick={() => retry(callId)}>
          {tr('重试')}
        </Button>
      )}
      <span className={styles.quiet}>
        <Button kind="text" size="small" onClick={() => void discard()}>
          {abandonRequested ? tr('再试一次放弃') : tr('放弃录音')}
        </Button>
      </span>
    </>
  )
}
