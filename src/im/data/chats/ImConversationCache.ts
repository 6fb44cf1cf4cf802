import { type KeyValueStore, chatListPrefix as prefix } from '#platform/keyValue.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { type ImConversation, readConversations } from '#shared/im/conversations.ts'
import { parseJson } from '#shared/json.ts'
import type { Surroundings } from '../surroundings.ts'

const mostRows = 60
const restMs = 1000

/** The phone's copy of the first conversations, so that the list is there with the first drawing. */
export class ImConversationCache {
  /** Not written yet. */
  #due: readonly ImConversation[] | undefined
  #restsUntil = Number.NEGATIVE_INFINITY
  #cancelWriting = () => {}

  constructor(
    private readonly signIn: Pick<Asker, 'isCurrent' | 'me'>,
    private readonly surroundings: Pick<Surroundings, 'clock' | 'keyValue'>,
  ) {}

  read(): readonly ImConversation[] {
    const { me } = this.signIn
    return (me && readConversations(parseJson(this.surroundings.keyValue.get(prefix + me) ?? ''))) || []
  }

  /** At once or soon: the list changes with each message, of which there may be many a second. */
  write(rows: readonly ImConversation[]) {
    const { clock } = this.surroundings
    this.#due = rows
    this.#cancelWriting()
    const leftMs = this.#restsUntil - clock.now()
    if (leftMs > 0) this.#cancelWriting = clock.after(leftMs, this.writeDue)
    else this.writeDue()
  }

  writeDue = () => {
    const { isCurrent, me } = this.signIn
    const { clock, keyValue } = this.surroundings
    this.#cancelWriting()
    if (!this.#due || !me || !isCurrent()) return
    // What a computer is doing just now is no news after a start.
    const lasting = this.#due.slice(0, mostRows).map(({ privateActivity: _, ...row }) => row)
    this.#due = undefined
    this.#restsUntil = clock.now() + restMs
    keyValue.set(prefix + me, JSON.stringify(lasting))
  }
}

/** Forgets those of everybody. */
export function clearKeptChats(store: KeyValueStore) {
  for (const key of store.keys()) if (key.startsWith(prefix)) store.remove(key)
}
