import type { KeyValueStore } from '#platform/keyValue.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { MessagingSignIn } from '../../MessagingSignIn.ts'
import type { OutgoingFiles } from '../files/OutgoingFiles.ts'
import { ChatComposer } from './ChatComposer.ts'
import { composerDraftKey, unresolvedPrivateNodeUrl } from './composerDrafts.ts'

interface Parts {
  signIn: MessagingSignIn
  store: KeyValueStore
  files: OutgoingFiles
  notify(text: string): void
  /** The id that a chat has by now. */
  currentId(conv: string): string
  /** The id under which somebody may have written in it before it had that. */
  firstId(conv: string): string
}

/** What the user is writing, by conversation. */
export class Composers {
  readonly #composers = new Map<string, ChatComposer>()

  constructor(private readonly parts: Parts) {
    parts.signIn.onRelayKnown(() => {
      for (const [conv, composer] of this.#composers) composer.move(this.#scopeOf(conv))
    })
  }

  of = (id: string): ChatComposer => {
    const conv = this.parts.currentId(id)
    const known = this.#composers.get(conv)
    if (known) return known
    const composer = this.#open(conv)
    this.#composers.set(conv, composer)
    return composer
  }

  /** The relay has given a new chat an id of its own. */
  renamed(from: string, to: string) {
    const composer = this.#composers.get(from) ?? this.#open(from)
    this.#composers.delete(from)
    if (composer.isEmpty && this.#composers.has(to)) return
    composer.move(this.#scopeOf(to))
    this.#composers.set(to, composer)
  }

  /** Another window has changed what lies on the phone under a key. */
  follow = (key: string | undefined) => {
    for (const composer of this.#composers.values()) if (composer.draftScopeKey === key) composer.follow()
  }

  #open(conv: string) {
    const scope = this.#scopeOf(conv)
    const conversation = this.parts.firstId(conv)
    // An earlier run may have ended before the relay, or the chat's id, was known.
    const earlier = [
      { ...scope, conversation },
      { ...scope, relay: unresolvedPrivateNodeUrl },
    ].filter((one) => !sameJson(one, scope) && this.parts.store.get(composerDraftKey(one) ?? ''))
    const [first = scope, ...others] = [...earlier, scope]
    const composer = new ChatComposer(first, this.parts)
    for (const next of others) composer.move(next)
    return composer
  }

  #scopeOf = (conversation: string) => ({
    account: this.parts.signIn.me,
    relay: this.parts.signIn.ctl.httpAuth()?.base ?? unresolvedPrivateNodeUrl,
    conversation,
  })
}
