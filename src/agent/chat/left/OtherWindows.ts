import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Windows } from '#platform/windows.ts'
import type { ConversationPlace } from '../ConversationBinding.ts'
import { unfinishedAt, unfinishedKey } from './unfinished.ts'

interface Parts {
  storage: KeyValueStore
  account: string
  place: ConversationPlace
  windows: Pick<Windows, 'own' | 'whenClosed'>
  /** Goes on with what was left. */
  takeOver: () => void
}

/** Other windows that show the same conversation: what they leave unfinished there, this one goes on with. */
export class OtherWindows {
  readonly #awaited = new Set<string>()

  constructor(private readonly parts: Parts) {}

  /** Another window has changed what lies on the phone under a key. */
  follow = (key: string | undefined) => {
    if (key === unfinishedKey(this.parts.account)) void this.look()
  }

  async look() {
    const { storage, account, place, windows, takeOver } = this.parts
    const left = unfinishedAt(storage, account, place)
    const { window = '' } = left ?? {}
    if (!left || window === windows.own || this.#awaited.has(window)) return
    this.#awaited.add(window)
    if (window) await windows.whenClosed(window)
    this.#awaited.delete(window)
    takeOver()
  }
}
