/*
 * Gives a call record's card a line about the saving of its recording. The message id leads to the
 * queue's entry, and noteOf puts the entry's state into words; without a note, the card falls back
 * on the status of the record itself.
 */
import { useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { useStore } from '#ui/useStore.ts'
import { callSaveQueue } from '../CallSaveQueue.ts'
import type { CallSaveView } from '../callSaveOutcome.ts'
import { callSaveUploadPercent } from '../callSaveState.ts'
import { withReason } from '../saveReasons.ts'
import { callSaveSettledText, failureOf, hasAudio, saveStateOf } from './saveTexts.ts'

interface CallRecordSaveNote {
  text: string
  failed: boolean
}

/**
 * What follows is the call's id: call-record-call-0001 belongs to call-0001. Other messages have
 * no entry and so no note.
 */
const recordPrefix = 'call-record-'

/** How saving a call goes, for the card of its record; nothing when the record itself says all. */
export function useCallRecordSaveNote(account: string, messageId: string) {
  const tr = useTr()
  return noteOf(
    useStore({ subscribe: callSaveQueue.subscribe, snapshot: () => entryOf(account, messageId) }),
    tr,
  )
}

/** Whether the card draws its status as a failure; `statusKind` is that of the record. */
export const isCallSaveFailed = (note: CallRecordSaveNote | undefined, statusKind: string | undefined) =>
  note ? note.failed : statusKind === 'failed' || statusKind === 'none'

const entryOf = (account: string, messageId: string) =>
  messageId.startsWith(recordPrefix)
    ? callSaveQueue.find(account, messageId.slice(recordPrefix.length))
    : undefined

/**
 * A call that isn't in the queue, or is done, needs no note.
 */
export function noteOf(entry: CallSaveView | undefined, tr: Translate): CallRecordSaveNote | undefined {
  if (!entry || entry.phase === 'done') return undefined
  switch (saveStateOf(entry)) {
    case 'abandoning':
      return { text: tr('正在放弃录音…'), failed: false }
    case 'abandonPending':
      // Drawn as a failure in both cases, since something is still left to do.
      return {
        text: entry.abandonNoteWritten
          ? tr('已放弃录音，手机上的录音文件稍后再删')
          : tr('已选择放弃录音，联网后把记录改成「已放弃」'),
        failed: true,
      }
    case 'settled':
      return { text: callSaveSettledText(entry, tr), failed: false }
    // This state covers paused calls too, which get a text of their own without the reason.
    case 'failed':
      return {
        text:
          entry.phase === 'failed'
            ? withReason(tr('录音上传失败'), failureOf(entry), tr)
            : tr('录音上传已暂停，回到 App 并联网后继续'),
        failed: true,
      }
    // Without sound there is no upload to report, so the card keeps the record's status.
    case 'active':
      return hasAudio(entry)
        ? { text: `${tr('录音上传')} ${callSaveUploadPercent(entry)}%`, failed: false }
        : undefined
  }
}
