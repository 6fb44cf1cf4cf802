import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { causeText } from './callSaveErrors.ts'
import type { CallSaveNote } from './callSaveOutcome.ts'
import { translateSaveReason, withReason } from './saveReasons.ts'

const none: readonly CallSaveNote[] = []

/** What the users of this phone have to know of recordings that are no longer among the calls to save. */
export class SaveNotes {
  readonly #notes = new Map<string, readonly CallSaveNote[]>()

  constructor(
    private readonly notify: CallSaveEffects['notify'],
    private readonly changed: () => void,
  ) {}

  of = (account: string) => this.#notes.get(account) ?? none

  dismiss(callId: string) {
    for (const [account, notes] of this.#notes)
      if (notes.some((note) => note.callId === callId)) {
        this.#notes.set(account, without(notes, callId))
        this.changed()
      }
  }

  forget = (account: string) => this.#notes.delete(account)

  /** A recording that belongs to no call can't be deleted; whoever is signed in hears of it. */
  noteOrphan(account: string, callId: string, error: unknown) {
    if (this.of(account).some((note) => note.callId === callId)) return
    const reason = causeText(error)
    this.#add(account, { callId, peerName: '', reason, kind: 'orphan' })
    this.notify(tr('手机上有一份通话录音删不掉'), translateSaveReason(reason, tr), `call-save-${callId}`)
  }

  /** The recording was given up, and the computer's record doesn't say so. */
  noteAbandoned({ account, callId, peerName, upsertSupported }: CallSaveEntry, reason: string) {
    this.#add(account, { callId, peerName, reason, kind: upsertSupported ? 'record' : 'transcript' })
    const problem = upsertSupported
      ? tr('电脑上的通话记录没能改成「已放弃」')
      : tr('通话文字没能保存到电脑上')
    const why = fillPlaceholders(tr('{text}（{reason}）'), {
      text: problem,
      reason: translateSaveReason(reason, tr),
    })
    this.notify(tr('通话录音已删除'), withReason(peerName, why, tr), `call-save-${callId}`)
  }

  #add(account: string, note: CallSaveNote) {
    this.#notes.set(account, [...without(this.of(account), note.callId), note])
    this.changed()
  }
}

const without = (notes: readonly CallSaveNote[], id: string) => notes.filter(({ callId }) => callId !== id)
