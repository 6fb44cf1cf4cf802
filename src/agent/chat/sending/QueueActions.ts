import { tr } from '#i18n/locale.ts'
import { errorMessage, isUnknownMethodError } from '#relay/errors.ts'
import { parseQueueDrainState } from '#shared/hosts/queueDrain.ts'
import { isRecord } from '#shared/records.ts'
import { rewriteUserText } from '#shared/transcript/userText.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { ConversationNotices } from '../ConversationNotices.ts'
import type { RunStore } from '../run/RunStore.ts'
import type { HostHistory } from '../sync/HostHistory.ts'
import { askAfterMessage } from './deliverPending.ts'
import type { HostQueue } from './HostQueue.ts'
import type { LocalQueue } from './LocalQueue.ts'
import type { PendingInsertStore } from './PendingInsertStore.ts'
import { inputOfEntry } from './userInput.ts'

const noteMs = 5000
const cantResume = '没能让电脑接着排队，请稍后再点一次「继续」'

interface QueueActionParts {
  binding: ConversationBinding
  history: Pick<HostHistory, 'readStatus'>
  run: RunStore
  localQueue: LocalQueue
  hostQueue: HostQueue
  pending: PendingInsertStore
  notices: ConversationNotices
  isOpen: () => boolean
  /** Ends the present turn without holding what waits. */
  stop: () => Promise<void>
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
  #isResuming = false

  constructor(private readonly parts: QueueActionParts) {}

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
    const hasLocal = localQueue.snapshot().entries.length > 0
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

  /** The same for one that waits on the computer. */
  async promote(id: string) {
    const { run, localQueue, hostQueue, stop, news } = this.parts
    localQueue.hold(false)
    await hostQueue.promote(id).catch(() => {})
    if (run.running) await stop()
    news.hostQueueChanged()
  }

  async cancelOnHost(id: string) {
    const { hostQueue, pending, notices, news } = this.parts
    try {
      await hostQueue.cancel(id)
      // Otherwise it would be brought to the computer again.
      pending.retire(id)
    } catch (error) {
      notices.screen(tr(errorMessage(error)), noteMs)
    }
    news.hostQueueChanged()
  }

  /**
   * Takes a message that this phone sent back from the computer while it is rewritten, for the queue there wouldn't pass
   * over it. One that has left meanwhile is rewritten where it stands.
   */
  async keepHere(id: string) {
    const { binding, localQueue, hostQueue, pending, news } = this.parts
    const sent = pending.snapshot().items.find((message) => message.id === id)
    if (!sent) return
    const isCancelled = await hostQueue.cancel(id).then(
      () => true,
      () => false,
    )
    if (isCancelled && (await askAfterMessage(binding, id)) === 'unknown') {
      localQueue.addFirst(id, inputOfEntry(sent))
      pending.retire(id)
    }
    news.hostQueueChanged()
  }

  /** Changes what the user wrote in a waiting message; its quote and attachments stay. False when it can't. */
  async rewrite({ id, isHost, draft }: { id: string; isHost: boolean; draft: string }) {
    const { localQueue, hostQueue, pending, notices, news } = this.parts
    const entries = isHost ? hostQueue.snapshot().items : localQueue.snapshot().entries
    const entry = entries.find((candidate) => candidate.id === id)
    const text = entry && rewriteUserText(entry.text, draft)
    if (text === undefined) return false
    if (!isHost) {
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
}
