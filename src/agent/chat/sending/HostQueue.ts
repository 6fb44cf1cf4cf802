import { isUnknownMethodError } from '#relay/errors.ts'
import {
  newerDrainState,
  parseQueueDrainState,
  parseQueueList,
  type QueueDrainState,
} from '#shared/hosts/queueDrain.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { HostQueueItem, UserInput } from '../model.ts'

export interface HostQueueView {
  items: readonly HostQueueItem[]
  /** Messages that have just left it for a turn, so that the history may not have them yet. */
  begun: readonly HostQueueItem[]
  /** Whether the computer lets the queue go on; none from older computers, or once a run shows that it does. */
  drain?: QueueDrainState
}

interface QueueNews {
  /** What left the queue and wasn't cancelled here, and so runs now. */
  begun: readonly string[]
  /** Messages of this phone that stand in the queue, whatever the computer calls them. */
  listed: readonly string[]
  /** The computer has started anew, and may have lost what waited there. */
  isAnew?: boolean
}

const noNews: QueueNews = { begun: [], listed: [] }

const contentOf = (images: number, text: string) => `${images} ${text}`

/** What waits on the computer for the session's next turn, whichever device sent it. */
export class HostQueue extends Store<HostQueueView> {
  /** Unknown until the computer was asked. */
  isSupported: boolean | undefined
  readonly #cancelled = new Set<string>()
  /** What this phone sent and the computer queued under an id of its own: what it holds, by the id here. */
  readonly #unnamed = new Map<string, string>()
  #request = 0
  #newest: QueueDrainState | undefined
  /** Tells the queue from the one that the computer had before it started anew. */
  #epoch: string | undefined
  /** The state at the time when a run of this phone showed signs of life. */
  #outlived: QueueDrainState | undefined

  constructor(private readonly binding: Pick<ConversationBinding, 'hostCommand' | 'id' | 'world'>) {
    super({ items: [], begun: [] })
  }

  /** Reads the queue. */
  async refresh(isRetired: (id: string) => boolean): Promise<QueueNews> {
    if (this.isSupported === false) return noNews
    const request = ++this.#request
    let reply: unknown
    try {
      reply = await this.list()
    } catch (error) {
      if (isUnknownMethodError(error)) this.isSupported = false
      return noNews
    }
    if (request !== this.#request) return noNews
    this.isSupported = true
    const { items, state } = parseQueueList(reply)
    if (state) this.takeDrainState(state)
    const isAnew = this.#epoch !== undefined && state?.drainEpoch !== this.#epoch
    this.#epoch = state?.drainEpoch
    const { world } = this.binding
    const rows = items
      .flatMap((item) => readQueueItem(item) ?? [])
      .filter(({ id, deliveryWorld }) => !isRetired(id) && (!deliveryWorld || deliveryWorld === world))
    const gone = this.snapshot().items.filter(({ id }) => !rows.some((row) => row.id === id))
    const begun = gone.filter(({ id }) => !this.#cancelled.delete(id) && !isAnew)
    const messages = begun.filter(({ id, bgTaskId }) => !bgTaskId && !isRetired(id))
    // After a stop a message may wait there again.
    const earlier = this.snapshot().begun.filter(({ id }) => !rows.some((row) => row.id === id))
    this.change({ items: rows, begun: [...earlier, ...messages] })
    return { begun: begun.map(({ id }) => id), listed: this.#findUnnamed(rows), isAnew }
  }

  /** The computer queued a message of this phone under an id of its own, so only its content tells which. */
  expect(messageId: string, { text, images = [] }: UserInput) {
    this.#unnamed.set(messageId, contentOf(images.length, text))
  }

  #findUnnamed(rows: readonly HostQueueItem[]) {
    const contents = new Set(rows.map(({ imageCount, text }) => contentOf(imageCount, text)))
    const listed = [...this.#unnamed].flatMap(([id, content]) => (contents.has(content) ? [id] : []))
    for (const id of listed) this.#unnamed.delete(id)
    return listed
  }

  list = () => this.binding.hostCommand('queue.list', { ...this.#place(), withState: true })

  takeDrainState(state: QueueDrainState) {
    this.#newest = newerDrainState(this.#newest, state)
    this.#showDrain()
  }

  /** A run goes on, so what paused the queue before is over. */
  acknowledge() {
    this.#outlived = this.#newest
    this.#showDrain()
  }

  /** The user stopped the run: whatever holds the queue counts again. */
  forgetAcknowledged() {
    this.#outlived = undefined
    this.#showDrain()
  }

  remove(id: string) {
    this.change({ items: this.snapshot().items.filter((item) => item.id !== id) })
    this.letGo([id])
  }

  /** The history has told of messages that left for a turn. */
  letGo(ids: readonly string[]) {
    this.change({ begun: this.snapshot().begun.filter(({ id }) => !ids.includes(id)) })
  }

  /** Takes an item out of the queue before it runs. */
  async cancel(id: string) {
    this.#cancelled.add(id)
    try {
      await this.binding.hostCommand('queue.cancel', this.#one(id))
    } catch (error) {
      this.#cancelled.delete(id)
      throw error
    }
  }

  async rewrite(id: string, text: string) {
    await this.binding.hostCommand('queue.updateText', { ...this.#one(id), text })
    this.change({ items: this.snapshot().items.map((item) => (item.id === id ? { ...item, text } : item)) })
  }

  promote = (id: string) => this.binding.hostCommand('queue.promote', this.#one(id))

  /** Lets the queue go on; nothing when the computer doesn't say that it does. */
  async resume() {
    const state = parseQueueDrainState(await this.binding.hostCommand('queue.resume', this.#place()))
    if (!state || state.drainPaused) return false
    this.takeDrainState(state)
    return true
  }

  #place = () => ({ sessionId: this.binding.id, world: this.binding.world })

  #one = (id: string) => ({ ...this.#place(), id })

  #showDrain() {
    const outlived = this.#outlived
    const newest = this.#newest
    const isOver =
      outlived !== undefined &&
      newest !== undefined &&
      newest.drainEpoch === outlived.drainEpoch &&
      newest.drainVersion <= outlived.drainVersion
    this.change({ drain: isOver ? undefined : newest })
  }
}

export function readQueueItem(value: unknown): HostQueueItem | undefined {
  if (!isRecord(value) || typeof value.id !== 'string') return undefined
  const { id, text, imageCount } = value
  const filledField = (field: string) => {
    const content = value[field]
    return typeof content === 'string' && content ? { [field]: content } : {}
  }
  return {
    id,
    text: typeof text === 'string' ? text : '',
    imageCount: typeof imageCount === 'number' ? imageCount : 0,
    ...filledField('bgTaskId'),
    ...filledField('groupTaskId'),
    ...filledField('groupInboxPreview'),
    ...filledField('deliveryWorld'),
  }
}
