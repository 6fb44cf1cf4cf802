import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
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
  /** Messages that the user is writing anew. */
  edits: Pick<MessageEdits, 'has'>
  history: Pick<HostHistory, 'holds' | 'mayBeCleared' | 'readStatus'>
  turns: Pick<TurnRunner, 'isBeginning'>
  preparation: Pick<Preparation, 'prepare'>
  notices: ConversationNotices
  clock: Clock
  isOpen: () => boolean
  /** Begins a turn with a message, which stays in its place. */
  begin: (entry: PendingUserMessage) => void
  /** Gives a message that may not leave back to the user; false when nobody is there. */
  returns: (id: string) => boolean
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
    const { pending, edits, turns, clock, isOpen, news } = this.parts
    // What the storage doesn't give back in time is on its way in memory.
    await within(pending.load(), storageMs, clock)
    const tried = new Set<string>()
    const next = () => {
      if (!isOpen() || turns.isBeginning) return undefined
      const isNew = ({ id }: PendingUserMessage) => !tried.has(id)
      // What is being rewritten may have been taken out there: it mustn't leave as it was.
      const isAskedAfter = (entry: PendingUserMessage) => asksAgain && isNew(entry) && !edits.has(entry.id)
      return pending.unconfirmed.find(isNew) ?? pending.undelivered.find(isAskedAfter)
    }
    let isDone = true
    for (let entry = next(); entry && isDone; entry = next()) {
      isDone = await this.#bring(entry)
      tried.add(entry.id)
    }
    if (tried.size > 0 && isOpen()) {
      news.hostQueueChanged()
      news.historyDue()
    }
    // A message that nobody could try has to wait for something else to change.
    return isDone && (tried.size > 0 || pending.unconfirmed.length === 0)
  }

  /** False when the message has to be tried again later, and those after it with it. */
  async #bring(sent: PendingUserMessage) {
    const { binding, run, pending, transcript, edits, preparation, history, clock, isOpen } = this.parts
    if (pending.isElsewhere(sent.id)) return true
    const entry = { ...sent, ...transcript.end }
    // Only a turn tells the computer which folder a new session has, and takes the sound of what was said along.
    const isFirst = () => binding.isNew && !transcript.currentWindowRecord
    const needsTurn = () =>
      entry.isStopped === true || this.#isHeld || (!run.running && (entry.audio !== undefined || isFirst()))
    const isRewritten = () => sent.state !== 'unknown' && edits.has(sent.id)
    const isRetry = entry.wasTried === true
    if (isRetry && entry.audio) {
      // A turn that began with it has it under another id.
      const hasArrived = await history.holds(entry)
      if (hasArrived) this.#retireOnceTold(entry.id)
      if (hasArrived !== false) return hasArrived === true
    }
    // What runs there isn't followed yet: a recording would come behind all later messages.
    const isUnfollowed = entry.audio && !run.running
    if (isUnfollowed && (await within(history.readStatus(), silenceMs, clock))?.inProgress) return false
    const stopWaiting = clock.after(silenceMs, () => binding.checkLink())
    const outcome = await deliverPendingMessage(binding, entry, {
      checkFirst: isRetry,
      mayBeCleared: () => history.mayBeCleared(sent),
      // By then another window may have taken it over, or the user may have cancelled it or begun to rewrite it.
      stillCurrent: () =>
        isOpen() && !pending.isElsewhere(sent.id) && pending.isDue(sent.id) && !isRewritten(),
      needsTurn,
      prepare: (message) => preparation.prepare(message.id, message, isOpen),
      leaves: (ready) => void pending.update({ ...ready, wasTried: true }),
    }).finally(stopWaiting)
    // A turn that can't begin now would leave it to the user.
    if (outcome === 'not now' || (outcome === 'needs a turn' && binding.reach !== 'there')) return false
    // What it carries may have gone ahead, even if the rest failed.
    const latest = pending.snapshot().items.find(({ id }) => id === entry.id) ?? entry
    if (outcome === 'unanswerable') return this.#handBack(latest)
    if (outcome === 'may not leave') return this.parts.returns(entry.id)
    if (outcome === 'needs a turn') this.#giveTurn(latest)
    else if (!outcome) this.#retireOnceTold(entry.id)
    else if (outcome !== entry) this.#take({ ...outcome, ...inputOfEntry(latest), wasTried: true })
    return true
  }

  /** The computer had it already: it stays in sight until the transcript has been read. */
  #retireOnceTold(id: string) {
    const { pending, transcript } = this.parts
    void pending.inTurn(id, transcript.nextAnswer).then(() => pending.retire(id))
  }

  /** After a stop nothing begins by itself. */
  get #isHeld() {
    return this.parts.localQueue.snapshot().held
  }

  /** The computer has said something of the message. */
  #take(message: PendingUserMessage) {
    if (message.audio && message.state === 'rejected') this.#tryAsTurn(message)
    else void this.parts.pending.update(message)
  }

  #giveTurn(entry: PendingUserMessage) {
    const { localQueue, pending } = this.parts
    if (entry.isStopped) {
      localQueue.setAside(entry.id, inputOfEntry(entry))
      pending.retire(entry.id)
    } else if (this.#isHeld) this.#queue(entry)
    else this.parts.begin(entry)
  }

  /** Nobody but the user can tell whether the message is still wanted, unless the history has it. */
  async #handBack(entry: PendingUserMessage) {
    const { history, pending, localQueue } = this.parts
    const hasArrived = await history.holds(entry)
    if (hasArrived === undefined) return false
    // What was sent behind it mustn't arrive without it.
    for (const message of hasArrived ? [entry] : [entry, ...this.#behind(entry)]) {
      if (!hasArrived) localQueue.setAside(message.id, inputOfEntry(message))
      pending.retire(message.id)
    }
    return true
  }

  /** The messages that were waiting for that one to leave. */
  #behind({ id }: PendingUserMessage) {
    const { unconfirmed } = this.parts.pending
    const at = unconfirmed.findIndex((message) => message.id === id)
    const later = at < 0 ? [] : unconfirmed.slice(at + 1)
    const place = later.findIndex(({ wasTried }) => wasTried)
    return place < 0 ? later : later.slice(0, place)
  }

  /** What was recorded can't return to the composer, so it waits for a turn of its own. */
  #tryAsTurn(entry: PendingUserMessage) {
    if (entry.reason) this.parts.notices.screen(tr(entry.reason))
    this.#queue(entry)
  }

  #queue(entry: PendingUserMessage) {
    const { pending, localQueue, news } = this.parts
    localQueue.add(entry.id, inputOfEntry(entry))
    pending.retire(entry.id)
    news.queueDue()
  }
}
