/*
 * Turns the queue's snapshots for one account into what the chip and the sheet show. While
 * somebody listens, each word from the queue makes it compare the new snapshot with the one
 * before; calls that have left it and whose outcome is saved become short-lived news.
 */
import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import type { CallSaveQueue } from '../CallSaveQueue.ts'
import type { CallSaveNote, CallSaveView } from '../callSaveOutcome.ts'

export interface SavesView {
  /** The ended calls that are being saved, oldest first. */
  entries: readonly CallSaveView[]
  notes: readonly CallSaveNote[]
  /** What has been saved a moment ago. */
  saved?: { peer: string; audio: boolean } | undefined
}

export type WatchedQueue = Pick<CallSaveQueue, 'notes' | 'outcome' | 'snapshot' | 'subscribe'>

const savedShownMs = 3000

/** What there is to tell about the saving of an account's calls. */
export class AccountSaves extends Store<SavesView> {
  #all: readonly CallSaveView[]
  #disarm = () => {}

  constructor(
    private readonly queue: WatchedQueue,
    private readonly account: string,
    private readonly clock: Clock,
  ) {
    // The constructor keeps the unfiltered list, so that a call that leaves while still recording
    // is noticed too.
    const all = queue.snapshot(account)
    super({ entries: ended(all), notes: queue.notes(account) })
    this.#all = all
  }

  /**
   * Looks at once, to catch what changed before anybody listened; the end stops the timer and
   * drops the news.
   */
  protected override whileHeard = () => {
    this.#look()
    const unfollow = this.queue.subscribe(this.#look)
    return () => {
      unfollow()
      this.#disarm()
      this.change({ saved: undefined })
    }
  }

  #look = () => {
    const before = this.#all
    this.#all = this.queue.snapshot(this.account)
    const notes = this.queue.notes(this.account)
    // The same array means the same calls, so only the notes can be new.
    if (this.#all === before) return this.change({ notes })
    const left = before.filter(({ callId }) => !this.#all.some((entry) => entry.callId === callId))
    const saved = left.flatMap(({ callId, peerName }) => {
      const outcome = this.queue.outcome(callId)
      return outcome?.kind === 'saved' ? { peer: peerName, audio: outcome.audio } : []
    })
    const entries = ended(this.#all)
    if (saved.length === 0) return this.change({ entries, notes })
    // If several were saved at once, only the last is told.
    this.change({ entries, notes, saved: saved.at(-1) })
    // Otherwise the timer of earlier news would cut this one short.
    this.#disarm()
    this.#disarm = this.clock.after(savedShownMs, () => this.change({ saved: undefined }))
  }
}

const ended = (entries: readonly CallSaveView[]) => entries.filter(({ phase }) => phase !== 'recording')
