import type { MessageEdits } from '#agent/render/message/own/messageEdits.ts'
import { resentText } from '#agent/render/message/own/resentText.ts'
import { tr } from '#i18n/locale.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { errorMessage, isHostReplyError, isUnknownMethodError } from '#relay/errors.ts'
import { parseQueueDrainState } from '#shared/hosts/queueDrain.ts'
import { isRecord } from '#shared/records.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { RunStore } from '../run/RunStore.ts'
import { UnheardOrders } from '../session/UnheardOrders.ts'
import type { HostHistory } from '../sync/HostHistory.ts'
import type { HostQueue } from './HostQueue.ts'
import { type LocalQueue, leavesByItself } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'
import { inputOfEntry } from './userInput.ts'

const noteMs = 5000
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
    const { hostQueue, pending, notices } = this.parts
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
  }

  /**
   * Takes a message that this phone sent back from the computer while it is rewritten, for the queue there wouldn't pass
   * over it. One that has left meanwhile is rewritten where it stands.
   */
  async keepHere(id: string) {
    const returning = this.parts.pending.inTurn(id, () => this.#takeBack(id))
    this.#returning.set(id, returning)
    await returning
    this.#returning.delete(id)
  }

  async #takeBack(id: string) {
    const { history, run, localQueue, hostQueue, pending, news } = this.parts
    const find = () => pending.snapshot().items.find((message) => message.id === id)
    const waiting = find()
    if (!waiting) return
    const isCancelled = await hostQueue.cancel(id).then(
      () => true,
      () => false,
    )
    let arrival = isCancelled ? await history.holds(waiting) : undefined
    // The turn that runs may be the message's own: only its end tells.
    while (isCancelled && arrival === undefined && run.running) {
      await this.#runEnds()
      arrival = await history.holds(waiting)
    }
    const sent = find()
    if (arrival === false && sent) {
      // What the computer held back isn't let go by a correction.
      if (hostQueue.snapshot().drain?.drainPaused) localQueue.hold()
      localQueue.addFirst(id, inputOfEntry(sent))
      pending.take(id)
      pending.retire(id)
    }
    news.hostQueueChanged()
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
    const { edits } = this.parts
    const { text } = edits.get(id) ?? {}
    if (text === undefined) return
    edits.keep(id, { text, state: 'sent' })
    await this.#returning.get(id)
    // Its way back may have broken off.
    if (!this.#find(id)?.isHere) await this.keepHere(id)
    if (await this.#rewrite(id, text)) edits.drop(id)
    else edits.keep(id, { text })
  }

  async #rewrite(id: string, draft: string) {
    const { localQueue, hostQueue, pending, notices, news } = this.parts
    const entry = this.#find(id)
    if (!entry) return false
    const text = resentText(entry.text, draft, false)
    if (entry.isHere) {
      localQueue.rewrite(id, text)
      return true
    }
    try {
      await hostQueue.rewrite(id, text)
    } catch (error) {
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
