import { type Clock, sleep } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Windows } from '#platform/windows.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf, readRows } from '#shared/records.ts'
import type { ConversationPlace } from '../ConversationBinding.ts'
import { unfinishedAt, unfinishedKey } from './unfinished.ts'

/** Until it is asked again whether another window sleeps. */
const restMs = 10_000

/** So many messages are remembered that changed hands. */
const mostTaken = 100

interface Parts {
  storage: KeyValueStore
  account: string
  place: ConversationPlace
  windows: Pick<Windows, 'isAwake' | 'own' | 'whenClosed'>
  clock: Clock
  /** Goes on with what was left. */
  takeOver: () => void
  /** Nobody brings anything any more. */
  othersAreDone: () => void
}

/**
 * Other windows that show the same conversation: what they leave unfinished there, this one goes on with. Browsers put
 * windows to sleep that nobody looks at, which is as good as leaving.
 */
export class OtherWindows {
  readonly #awaited = new Set<string>()

  constructor(private readonly parts: Parts) {}

  /** Another window has changed what lies on the phone under a key. */
  follow = (key: string | undefined) => {
    if (key === unfinishedKey(this.parts.account)) void this.look()
  }

  async look() {
    const { windows, takeOver, othersAreDone } = this.parts
    const window = this.#unfinished
    if (window === undefined) return othersAreDone()
    if (window === windows.own || this.#awaited.has(window)) return
    if (window) {
      this.#awaited.add(window)
      await this.#end(window)
      this.#awaited.delete(window)
    }
    takeOver()
  }

  /** Whether one of them brings what was written there. */
  async areAtWork() {
    const { windows } = this.parts
    const window = this.#unfinished
    if (!window || window === windows.own) return false
    // One that is closed doesn't answer, so this is quicker.
    return Promise.race([windows.whenClosed(window).then(() => false), windows.isAwake(window)])
  }

  /** From now on this window brings the messages: one that slept finds out before it goes on with them. */
  takeFrom(ids: readonly string[]) {
    if (ids.length === 0) return
    const { storage, windows } = this.parts
    const others = this.#taken.filter(({ id }) => !ids.includes(id))
    const taken = [...others, ...ids.map((id) => ({ id, by: windows.own }))]
    storage.set(this.#takenKey, JSON.stringify(taken.slice(-mostTaken)))
  }

  /** Whether one of them has taken a message over. */
  haveTaken = (id: string) =>
    this.#taken.some((message) => message.id === id && message.by !== this.parts.windows.own)

  get #taken() {
    return readRows(parseJson(this.parts.storage.get(this.#takenKey) ?? ''), (row) => {
      const { id, by } = fieldsOf(row)
      return typeof id === 'string' && typeof by === 'string' ? { id, by } : undefined
    })
  }

  get #takenKey() {
    return `tovra.chat.taken.${encodeURIComponent(this.parts.account)}`
  }

  /** The window that has something unfinished there; empty when it was left. */
  get #unfinished() {
    const { storage, account, place } = this.parts
    const left = unfinishedAt(storage, account, place)
    return left && (left.window ?? '')
  }

  #end(window: string) {
    const { windows, clock } = this.parts
    const sleeps = async () => {
      while (await windows.isAwake(window)) await sleep(restMs, clock)
    }
    return Promise.race([windows.whenClosed(window), sleeps()])
  }
}
