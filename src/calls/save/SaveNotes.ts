import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { causeText } from './callSaveErrors.ts'
import type { CallSaveNote } from './callSaveOutcome.ts'
import { translateSaveReason, withReason } from './saveReasons.ts'

/** What the user has to know of recordings that are no longer among the calls to save. */
export class SaveNotes {
  #notes: readonly CallSaveNote[] = []

  constructor(
    private readonly notify: CallSaveEffects['notify'],
    private readonly changed: () => void,
  ) {}

  all = () => this.#notes

  dismiss(callId: string) {
    if (!this.#notes.some((note) => note.callId === callId)) return
    this.#notes = this.#notes.filter((note) => note.callId !== callId)
    this.changed()
  }

  /** A recording that belongs to no call can't be deleted. */
  noteOrphan(callId: string, error: unknown) {
    if (this.#notes.some((note) => note.callId === callId)) return
    const reason = causeText(error)
    this.#add({ callId, peerName: '', reason, kind: 'orphan' })
    this.notify(tr('手机上有一份通话录音删不掉'), translateSaveReason(reason, tr), `call-save-${callId}`)
  }

  /** The recording was given up, and the computer's record doesn't say so. */
  noteAbandoned({ callId, peerName, upsertSupported }: CallSaveEntry, reason: string) {
    this.#add({ callId, peerName, reason, kind: upsertSupported ? 'record' : 'transcript' })
    const problem = upsertSupported
      ? tr('电脑上的通话记录没能改成「已放弃」')
      : tr('通话文字没能保存到电脑上')
    const why = fillPlaceholders(tr('{text}（{reason}）'), {
      text: problem,
      reason: translateSaveReason(reason, tr),
    })
    this.notify(tr('通话录音已删除'), withReason(peerName, why, tr), `call-save-${callId}`)
  }

  #add(note: CallSaveNote) {
    this.#notes = [...this.#notes.filter(({ callId }) => callId !== note.callId), note]
    this.changed()
  }
}
