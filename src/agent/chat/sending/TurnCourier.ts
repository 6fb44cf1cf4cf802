import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { PendingUserMessage } from '../model.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { HostHistory } from '../sync/HostHistory.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'
import { deliverPendingMessage } from './deliverPending.ts'
import type { Preparation } from './enclosures/Preparation.ts'
import type { LocalQueue } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'
import type { TurnRunner } from './TurnRunner.ts'
import { inputOfEntry } from './userInput.ts'

const storageMs = 1500
const silenceMs = 5000

interface TurnCourierParts {
  binding: ConversationBinding
  run: Pick<RunStore, 'running'>
  pending: PendingInsertStore
  localQueue: LocalQueue
  transcript: TranscriptStore
  history: Pick<HostHistory, 'holds'>
  turns: Pick<TurnRunner, 'isBeginning'>
  preparation: Pick<Preparation, 'prepare'>
  notices: ConversationNotices
  clock: Clock
  isOpen: () => boolean
  news: {
    /** The computer has messages that it didn't have before. */
    historyDue(): void
    hostQueueChanged(): void
    /** A message waits on this phone for a turn of its own. */
    queueDue(): void
  }
}

/** Brings messages to the computer, one after the other in the order in which they were sent. */
export class TurnCourier {
  constructor(private readonly parts: TurnCourierParts) {}

  /**
   * Brings every message of which the computer hasn't said anything; with `asksAgain` it is asked about the others as
   * well. False when some have to be tried again later.
   */
  async redeliverPending({ asksAgain = false } = {}): Promise<boolean> {
    const { pending, turns, clock, isOpen, news } = this.parts
    // What the storage doesn't give back in time is on its way in memory.
    await within(pending.load(), storageMs, clock)
    const tried = new Set<string>()
    const next = () => {
      if (!isOpen() || turns.isBeginning) return undefined
      const isNew = ({ id }: PendingUserMessage) => !tried.has(id)
      return pending.unconfirmed.find(isNew) ?? (asksAgain ? pending.undelivered.find(isNew) : undefined)
    }
    let isDone = true
    for (let entry = next(); entry && isDone; entry = next()) {
      tried.add(entry.id)
      isDone = await this.#bring(entry)
    }
    if (tried.size > 0 && isOpen()) {
      news.hostQueueChanged()
      news.historyDue()
    }
    // A message that nobody could try has to wait for something else to change.
    return isDone && (tried.size > 0 || pending.unconfirmed.length === 0)
  }

  /** False when the message has to be tried again later, and those after it with it. */
  async #bring(entry: PendingUserMessage) {
    const { binding, run, pending, localQueue, transcript, preparation, clock, isOpen } = this.parts
    // After a stop nothing begins by itself. Only a turn tells the computer which folder a new session has, and takes the
    // sound of what was said along.
    const needsTurn =
      localQueue.snapshot().held ||
      (binding.isNew && !transcript.currentWindowRecord) ||
      (entry.audio !== undefined && !run.running)
    const isRetry = entry.wasTried === true
    const tried: PendingUserMessage = { ...entry, wasTried: true }
    if (!isRetry) void pending.update(tried)
    const stopWaiting = clock.after(silenceMs, () => binding.checkLink())
    const delivered = await deliverPendingMessage(binding, tried, {
      checkFirst: isRetry,
      stillCurrent: isOpen,
      needsTurn,
      prepare: (message) => preparation.prepare(message.id, message, isOpen),
    }).finally(stopWaiting)
    if (delivered === 'not now') return false
    if (delivered === 'unanswerable') return this.#handBack(tried)
    if (delivered === 'needs a turn') this.#queue(tried)
    else if (!delivered) pending.retire(entry.id)
    else if (delivered.audio && delivered.state === 'rejected') this.#tryAsTurn(delivered)
    else if (delivered !== tried) void pending.update(delivered)
    return true
  }

  /** Nobody but the user can tell whether the message is still wanted, unless the history has it. */
  async #handBack(entry: PendingUserMessage) {
    const { history, pending, localQueue } = this.parts
    const hasArrived = await history.holds(entry.id)
    if (hasArrived === undefined) return false
    if (hasArrived) pending.retire(entry.id)
    else {
      this.#queue(entry)
      localQueue.hold()
    }
    return true
  }

  /** What was recorded can't return to the composer, so it waits for a turn of its own. */
  #tryAsTurn(entry: PendingUserMessage) {
    if (entry.reason) this.parts.notices.screen(tr(entry.reason))
    this.#queue(entry)
  }

  #queue(entry: PendingUserMessage) {
    const { pending, localQueue, news } = this.parts
    localQueue.add(entry.id, inputOfEntry(entry), { isDue: true })
    pending.retire(entry.id)
    news.queueDue()
  }
}
