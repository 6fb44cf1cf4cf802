import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { resentText } from '#agent/render/message/own/resentText.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { errorMessage, isHostReplyError, isLinkDownError, isUnknownMethodError } from '#relay/errors.ts'
import { parseQueueDrainState } from '#shared/hosts/queueDrain.ts'
import { isRecord } from '#shared/records.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { PendingUserMessage } from '../model.ts'
import type { RunStore } from '../run/RunStore.ts'
import { UnheardOrders } from '../session/UnheardOrders.ts'
import type { HostHistory } from '../sync/HostHistory.ts'
import type { HostQueue } from './HostQueue.ts'
import { type LocalQueue, leavesByItself } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'
import { inputOfEntry } from './userInput.ts'

const noteMs = 5000
/** Until a computer is asked again that couldn't tell: each question may bring the whole end of the history. */
const restMs = 5000
/** Between two looks whether it is back. */
const lookMs = 500
const cantResume = '没能让电脑接着排队，请稍后再点一次「继续」'

interface QueueActionParts {
  binding: ConversationBinding
  history: Pick<HostHistory, 'holds' | 'readStatus'>
  run: RunStore
  localQueue: LocalQueue
  hostQueue: HostQueue
  pending: PendingInsertStore
  notices: ConversationNotices
  /** Messages that the user is writing anew. */
  edits: MessageEdits
  storage: KeyValueStore
  clock: Clock
  isOpen: () => boolean
  /** Ends the present turn without holding what waits. */
  stop: () => Promise<unknown>
  /** Begins a turn with these words. */
  say: (text: string) => Promise<void>
  news: {
    historyDue(): void
    hostQueueChanged(): void
    /** The messages that wait on this phone may go on. */
    queueDue(): void
  }
}

/** What the user can do with messages that wait, on this phone or on the computer. */
export class QueueActions {
  /** Messages that the user cancelled there. */
  readonly cancels: UnheardOrders
  #isResuming = false
  /** Messages on their way back from the computer. */
  readonly #returning = new Map<string, Promise<void>>()
  /** Those whose corrections this visit is storing. */
  readonly #saving = new Set<string>()

  constructor(private readonly parts: QueueActionParts) {
    const { binding, pending, storage } = parts
    this.cancels = new UnheardOrders(storage, binding.cancelsKey)
    for (const id of this.cancels.unheard) pending.retire(id)
  }

  /** Lets everything go on that waits; when nothing does, the assistant goes on with what it did. */
  async resume() {
    const { run, notices, isOpen } = this.parts
    if (this.#isResuming || run.running || !isOpen()) return
    this.#isResuming = true
    try {
      await this.#resume()
    } catch (error) {
      if (isOpen()) notices.screen(tr(errorMessage(error)), noteMs)
    } finally {
      this.#isResuming = false
    }
  }

  async #resume() {
    const { history, run, localQueue, hostQueue, notices, isOpen, say, news } = this.parts
    const isWanted = () => isOpen() && !run.running
    const hasLocal = localQueue.snapshot().entries.some(leavesByItself)
    const shown = hostQueue.snapshot()
    if (hostQueue.isSupported === false && hasLocal) return this.#drainLocal()
    const listed = await hostQueue.list()
    const items = isRecord(listed) ? listed.items : listed
    if (!Array.isArray(items)) throw new Error(cantResume)
    if (!isWanted()) return
    if (items.length > 0 || parseQueueDrainState(listed)?.heldWakes) {
      if (!(await hostQueue.resume())) throw new Error(cantResume)
      localQueue.hold(false)
      notices.run()
      return news.hostQueueChanged()
    }
    const status = await history.readStatus()
    if (!status) throw new Error(cantResume)
    if (!isWanted()) return
    if (status.inProgress) news.historyDue()
    else if (hasLocal) this.#drainLocal()
    // What was to go on has left meanwhile.
    else if (shown.items.length > 0 || shown.drain?.heldWakes) news.hostQueueChanged()
    else void say(tr('继续'))
  }

  #drainLocal() {
    this.parts.localQueue.hold(false)
    this.parts.news.queueDue()
  }

  /** Stops the present turn for a message that waits on this phone. */
  async runNow(id: string) {
    const { run, localQueue, stop } = this.parts
    localQueue.moveToFront(id)
    localQueue.hold(false)
    if (run.running) await stop()
    else this.#drainLocal()
  }

  /** Stops the present turn for a message that waits on the computer. The answer may come when another turn runs. */
  async promote(id: string) {
    const { run, localQueue, hostQueue, notices, stop, news } = this.parts
    const { running, runId } = run
    try {
      await hostQueue.promote(id)
      localQueue.hold(false)
      if (running && run.running && run.runId === runId) await stop()
    } catch (error) {
      notices.screen(tr(errorMessage(error)), noteMs)
    }
    news.hostQueueChanged()
  }

  async cancelOnHost(id: string) {
    await this.#cancel(id)
    this.parts.news.hostQueueChanged()
  }

  /** Tells the computer what it may not have heard. */
  async cancelAgain() {
    if (this.parts.binding.reach === 'there')
      await Promise.all(this.cancels.unheard.map((id) => this.#cancel(id)))
  }

  /** The computer may be asked after the message in this moment, and would get it again. */
  #cancel = (id: string) => this.parts.pending.inTurn(id, () => this.#tellCancelled(id))

  async #tellCancelled(id: string) {
    const { localQueue, hostQueue, pending, notices } = this.parts
    this.cancels.begin(id)
    pending.take(id)
    try {
      await hostQueue.cancel(id)
      this.cancels.settle(id)
    } catch (error) {
      if (isHostReplyError(error)) {
        this.cancels.settle(id)
        return notices.screen(tr(errorMessage(error)), noteMs)
      }
      this.cancels.fail(id)
      hostQueue.remove(id)
    }
    // Otherwise it would be brought to the computer again.
    pending.retire(id)
    localQueue.remove(id)
  }

  /** Somebody has to go on with what the user has corrected, and what already waits here mustn't leave before that. */
  get isCorrecting() {
    return this.#returning.size > 0 || this.#saved.length > 0
  }

  /** Messages whose corrections were saved in this window, and that still wait as they were. */
  get #saved() {
    const { edits, pending } = this.parts
    return [...edits.all()].flatMap(([id, { state }]) =>
      state === 'saved' && !pending.isTaken(id) ? [id] : [],
    )
  }

  /**
   * Takes a message that this phone sent back from the computer while it is rewritten, for the queue there wouldn't pass
   * over it. What was sent behind it comes along, the last first, so that it never arrives without this one. Those that
   * have left meanwhile stay where they are.
   */
  async keepHere(id: string) {
    const { pending } = this.parts
    const { items } = pending.snapshot()
    const place = items.findIndex((message) => message.id === id)
    // What begins a turn already goes on, and what was stopped waits for the user.
    const leaves = pending.undelivered.filter(({ isStopped }) => !isStopped)
    const comesAlong = (message: PendingUserMessage) =>
      leaves.includes(message) || this.#returning.has(message.id)
    const messages = place < 0 ? [] : [items[place]!, ...items.slice(place + 1).filter(comesAlong)]
    await messages.reduceRight(
      (next, message) => this.#returning.get(message.id) ?? this.#return(message.id, next),
      Promise.resolve(),
    )
  }

  #return(id: string, next: Promise<void>) {
    const { pending, news } = this.parts
    const returning = pending
      .inTurn(id, () => this.#takeBack(id, next))
      .then(() => {
        this.#returning.delete(id)
        news.queueDue()
      })
    this.#returning.set(id, returning)
    return returning
  }

  /** It comes to stand before those that were sent behind it, once they are back. */
  async #takeBack(id: string, next: Promise<void>) {
    const { localQueue, hostQueue, pending, news } = this.parts
    const waiting = this.#sent(id)
    if (!waiting) return
    pending.take(id)
    this.#doubt(id)
    const arrival = await this.#askUntilKnown(waiting)
    await next
    // Another window may have taken it over meanwhile.
    const sent = pending.isElsewhere(id) ? undefined : this.#sent(id)
    if (arrival && sent) void pending.update(waiting)
    if (arrival === false && sent) {
      // What the computer held back isn't let go by a correction.
      if (hostQueue.snapshot().drain?.drainPaused) localQueue.hold()
      localQueue.addFirst(id, inputOfEntry(sent))
      hostQueue.remove(id)
      pending.retire(id)
    }
    news.hostQueueChanged()
  }

  /** A message on its way. Once the conversation was left, whoever has it by then goes on. */
  #sent = (id: string) =>
    this.parts.isOpen() ? this.parts.pending.snapshot().items.find((message) => message.id === id) : undefined

  /** The computer has had the message, and nobody may have it any more. */
  #doubt(id: string) {
    const { edits, pending } = this.parts
    const sent = this.#sent(id)
    if (sent && sent.state !== 'unknown' && !edits.has(id))
      void pending.update({ ...sent, state: 'unknown', wasTried: true })
  }

  /** Takes the message out on the computer, and finds out whether it had left before. Older ones keep it. */
  async #askUntilKnown(waiting: PendingUserMessage) {
    const { binding, history, run, hostQueue, clock, isOpen } = this.parts
    while (isOpen()) {
      const isThere = binding.reach === 'there'
      const error = isThere && (await hostQueue.cancel(waiting.id).catch((error: unknown) => error))
      if (isUnknownMethodError(error)) return undefined
      // It may have been taken out before, and only the answer was lost.
      const isHeard = isThere && !isLinkDownError(error)
      const arrival = isHeard ? await history.holds(waiting) : undefined
      if (arrival !== undefined) return arrival
      // The turn that runs may be the message's own: only its end tells.
      if (isHeard && run.running) await this.#runEnds()
      else await sleep(isHeard ? restMs : lookMs, clock)
    }
    return undefined
  }

  #runEnds() {
    const { run } = this.parts
    return new Promise<void>((resolve) => {
      const unfollow = run.subscribe(() => {
        if (run.running) return
        unfollow()
        resolve()
      })
    })
  }

  /** Changes a waiting message to what the user has written; its quote and attachments stay. What fails stays open. */
  async saveEdit(id: string) {
    const { edits, pending, isOpen } = this.parts
    const { text } = edits.get(id) ?? {}
    if (text === undefined) return
    const saved = { text, state: 'saved' } as const
    pending.take(id)
    this.#saving.add(id)
    edits.keep(id, saved)
    await this.#returning.get(id)
    // Its way back may have broken off.
    if (!this.#find(id)?.isHere) await this.keepHere(id)
    // The user may have opened it again, and whoever has the conversation by then goes on.
    const isWanted = isOpen() && !pending.isTaken(id) && edits.get(id)?.state === 'saved'
    const isSaved = isWanted ? await this.#rewrite(id, text) : undefined
    this.#saving.delete(id)
    if (isSaved) edits.drop(id, saved)
    else if (isSaved === false) edits.keep(id, { text })
  }

  /** Goes on with corrections that were saved without a line, or as the conversation was left. */
  saveAgain() {
    const { binding, pending, isOpen } = this.parts
    if (binding.reach !== 'there' || !pending.isLoaded || !isOpen()) return
    for (const id of this.#saved) if (!this.#saving.has(id)) void this.saveEdit(id)
  }

  /** Nobody else goes on any more with corrections that were saved, so their messages come back to this window. */
  takeOver() {
    const { edits, isOpen } = this.parts
    if (!isOpen()) return
    for (const [id, { state }] of edits.all()) {
      if (state !== 'saved') continue
      void this.keepHere(id)
      void this.saveEdit(id)
    }
  }

  /** The message leaves as it was, or as it was saved before the editor was opened again. */
  cancelEdit(id: string) {
    const { edits } = this.parts
    const { saved } = edits.get(id) ?? {}
    if (saved !== undefined) {
      edits.keep(id, { text: saved })
      return void this.saveEdit(id)
    }
    edits.drop(id)
    this.#doubt(id)
    void this.keepHere(id)
  }

  /** Nothing when nobody knows: the computer can't be asked. */
  async #rewrite(id: string, draft: string) {
    const { binding, localQueue, hostQueue, pending, notices, news } = this.parts
    const entry = this.#find(id)
    if (!entry) return hostQueue.isSupported === undefined || binding.reach !== 'there' ? undefined : false
    const text = resentText(entry.text, draft, false)
    if (entry.isHere) {
      localQueue.rewrite(id, text)
      return true
    }
    try {
      await hostQueue.rewrite(id, text)
    } catch (error) {
      if (isLinkDownError(error)) return undefined
      const isOld = isUnknownMethodError(error)
      notices.screen(tr(isOld ? '电脑端版本过旧，暂不支持编辑排队消息' : errorMessage(error)), noteMs)
      return false
    }
    const sent = pending.snapshot().items.find((message) => message.id === id)
    if (sent) void pending.update({ ...sent, text })
    news.hostQueueChanged()
    return true
  }

  /** Where a message waits, and as what. */
  #find(id: string) {
    const { localQueue, hostQueue } = this.parts
    const isIt = (entry: { id: string }) => entry.id === id
    const here = localQueue.snapshot().entries.find(isIt)
    const waiting = here ?? hostQueue.snapshot().items.find(isIt)
    return waiting && { text: waiting.text, isHere: here !== undefined }
  }
}
