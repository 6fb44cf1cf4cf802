import { closeReplaced, type MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { PendingUserMessage } from '../model.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { Arrival, HostHistory } from '../sync/HostHistory.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'
import { deliverPendingMessage } from './deliverPending.ts'
import type { Preparation } from './enclosures/Preparation.ts'
import type { HostQueue } from './HostQueue.ts'
import type { LocalQueue } from './LocalQueue.ts'
import { hasBegun, type PendingInsertStore } from './PendingInsertStore.ts'
import type { TurnRunner } from './TurnRunner.ts'
import { inputOfEntry, messageOf } from './userInput.ts'

const storageMs = 1500
const silenceMs = 5000
const dayMs = 24 * 3_600_000
/** What has waited for longer may not be wanted any more. A computer may well be off over the weekend. */
const timelyMs = 3 * dayMs

interface TurnCourierParts {
  binding: ConversationBinding
  run: Pick<RunStore, 'running'>
  pending: PendingInsertStore
  localQueue: LocalQueue
  hostQueue: Pick<HostQueue, 'expect'>
  transcript: TranscriptStore
  /** Messages that the user is writing anew. */
  edits: Pick<MessageEdits, 'has' | 'drop'>
  history: Pick<HostHistory, 'holds' | 'mayBeCleared' | 'readStatus' | 'sent'>
  turns: Pick<TurnRunner, 'isBeginning'>
  preparation: Pick<Preparation, 'follow' | 'prepare'>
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
      return pending.unconfirmed.find(isNew) ?? [...pending.undelivered, ...pending.begun].find(isAskedAfter)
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
    const { binding, pending, preparation, clock } = this.parts
    if (pending.isElsewhere(sent.id)) return true
    const stopWaiting = clock.after(silenceMs, () => binding.checkLink())
    const mayBeThere = sent.wasTried || sent.state !== 'unknown'
    let isDone = mayBeThere ? await this.#settle(sent) : undefined
    if (isDone === undefined && this.#hasWaitedFor(timelyMs, sent)) {
      this.#handBack(sent, (later) => this.#hasWaitedFor(dayMs, later))
      isDone = true
    }
    if (isDone === undefined) {
      const latest = (await within(pending.latest(sent), storageMs, clock)) ?? sent
      preparation.follow(sent, latest)
      isDone = await this.#deliver(latest)
    }
    stopWaiting()
    return isDone
  }

  /** A clock that was put right meanwhile says nothing about its age. */
  #hasWaitedFor(ms: number, { at }: PendingUserMessage) {
    return at !== undefined && Math.abs(this.parts.clock.now() - at) > ms
  }

  /** Settles what became of a message that left before; nothing when it has to leave once more. */
  async #settle(sent: PendingUserMessage) {
    const { history, isOpen } = this.parts
    const arrival = await history.holds(sent)
    if (!this.#isDue(sent)) return isOpen()
    if (arrival === undefined) return false
    if (arrival) this.#arrives(sent, arrival)
    else if (hasBegun(sent)) this.#endTurnOf(sent)
    else {
      // What it had and has no more was cancelled on another device, or went with the history.
      const isForUser = sent.state !== 'unknown' || sent.legacy || (await history.mayBeCleared(sent))
      if (isForUser === undefined || !this.#isDue(sent)) return false
      if (!isForUser) return undefined
      this.#handBack(sent)
    }
    return true
  }

  /** Nothing runs any more: what began a turn is in the history, or went with it. */
  settleBegun() {
    for (const message of this.parts.pending.begun) this.#endTurnOf(message)
  }

  /** The turn may have ended before the assistant began it, and left no trace of the message. */
  #endTurnOf(message: PendingUserMessage) {
    const { history, transcript, pending, edits, returns } = this.parts
    const { id, replaces } = message
    if (pending.isElsewhere(id)) return
    const isOldThere = transcript.window.messages.some((other) => other.id === replaces)
    if (isOldThere || !history.sent.isMissingIn(transcript.window, message)) pending.retire(id)
    else if (returns(id)) {
      pending.take(id)
      closeReplaced(edits, message)
    }
  }

  /** By now another window may have taken it over, or the user may have cancelled it or begun to rewrite it. */
  #isDue({ id, state }: PendingUserMessage) {
    const { pending, edits, isOpen } = this.parts
    const isRewritten = state !== 'unknown' && edits.has(id)
    return isOpen() && !pending.isElsewhere(id) && pending.isDue(id) && !isRewritten
  }

  async #deliver(sent: PendingUserMessage) {
    const { binding, run, pending, transcript, preparation, history, clock, isOpen } = this.parts
    const entry = { ...sent, ...transcript.end }
    // Only a turn tells the computer which folder a new session has, and takes the sound of what was said along.
    const isFirst = () => binding.isNew && !transcript.currentWindowRecord
    const needsTurn = () =>
      entry.isStopped === true || this.#isHeld || (!run.running && (entry.audio !== undefined || isFirst()))
    // What runs there isn't followed yet: a recording would come behind all later messages.
    const isUnfollowed = entry.audio && !run.running
    if (isUnfollowed && (await within(history.readStatus(), silenceMs, clock))?.inProgress) return false
    const outcome = await deliverPendingMessage(binding, entry, {
      stillCurrent: () => this.#isDue(sent),
      needsTurn,
      isResting: async () => (await history.readStatus())?.inProgress === false,
      prepare: (message) => preparation.prepare(message.id, message, isOpen),
      leaves: (ready) => void pending.update({ ...ready, wasTried: true }),
    })
    // A turn that can't begin now would leave it to the user.
    if (outcome === 'not now' || (outcome === 'needs a turn' && binding.reach !== 'there')) return false
    // What it carries may have gone ahead, even if the rest failed.
    const latest = pending.snapshot().items.find(({ id }) => id === entry.id) ?? entry
    if (outcome === 'may not leave') return this.parts.returns(entry.id)
    if (outcome === 'needs a turn') this.#giveTurn(latest)
    else if (outcome !== entry) this.#take({ ...outcome, ...inputOfEntry(latest), wasTried: true })
    return true
  }

  /** The message stays in sight until the history shows it. */
  #arrives(sent: PendingUserMessage, { in: place, id }: Arrival) {
    const { pending, transcript, hostQueue, clock } = this.parts
    if (place === 'history')
      void pending.inTurn(sent.id, transcript.nextAnswer).then(() => pending.retire(sent.id))
    else void pending.update({ ...sent, wasTried: true, state: place === 'queue' ? 'queued' : 'sent' })
    if (place === 'queue' && id !== sent.id) hostQueue.expect(sent.id, sent)
    // Its answer comes below it.
    if (place === 'turn' && !transcript.has(sent.id)) {
      const createdAt = sent.at ?? clock.now()
      const message = messageOf(sent.id, sent, createdAt)
      transcript.proposeEarlier({ ...message, createdAt, ...(!sent.audio && { deliveryUnread: true }) })
    }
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

  /** Nobody but the user can tell whether the message is still wanted. What was sent behind it mustn't arrive without it. */
  #handBack(entry: PendingUserMessage, belongs: (later: PendingUserMessage) => boolean = () => true) {
    const { pending, localQueue } = this.parts
    for (const message of [entry, ...this.#behind(entry).filter(belongs)]) {
      localQueue.setAside(message.id, inputOfEntry(message))
      pending.retire(message.id)
    }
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
