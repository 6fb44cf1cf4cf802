import type { KeyValueStore } from '#platform/keyValue.ts'
import type { OutgoingFiles } from '../files/OutgoingFiles.ts'
import { ChatComposer } from './ChatComposer.ts'

interface Parts {
  account: string
  relay: () => string
  store: KeyValueStore
  files: OutgoingFiles
  notify(text: string): void
}

/** What the user is writing, by conversation. */
export class Composers {
  readonly #composers = new Map<string, ChatComposer>()

  constructor(private readonly parts: Parts) {}

  of = (conv: string): ChatComposer => {
    const known = this.#composers.get(conv)
    if (known) return known
    const composer = new ChatComposer(this.#scopeOf(conv), this.parts)
    this.#composers.set(conv, composer)
    return composer
  }

  /** The relay has given a new chat an id of its own. */
  rename(from: string, to: string) {
    const composer = this.of(from)
    this.#composers.delete(from)
    if (composer.isEmpty && this.#composers.has(to)) return
    composer.move(this.#scopeOf(to))
    this.#composers.set(to, composer)
  }

  /** Another window has changed what lies on the phone under a key. */
  follow = (key: string | undefined) => {
    for (const composer of this.#composers.values()) if (composer.key === key) composer.follow()
  }

  #scopeOf = (conversation: string) => ({
    account: this.parts.account,
    relay: this.parts.relay(),
    conversation,
  })
}
