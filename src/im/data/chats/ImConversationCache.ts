import type { KeyValueStore } from '#platform/keyValue.ts'
import { type ImConversation, readConversations } from '#shared/im/conversations.ts'
import { parseJson } from '#shared/json.ts'

const prefix = 'tovra.im.convs.'
const mostRows = 60

/** The phone's copy of the first conversations, so that the list is there with the first drawing. */
export class ImConversationCache {
  constructor(
    private readonly store: KeyValueStore,
    private readonly me: string,
  ) {}

  read = (): readonly ImConversation[] =>
    (this.me && readConversations(parseJson(this.store.get(prefix + this.me) ?? ''))) || []

  write(rows: readonly ImConversation[]) {
    if (!this.me) return
    // What a computer is doing just now is no news after a start.
    const lasting = rows.slice(0, mostRows).map(({ privateActivity: _, ...row }) => row)
    this.store.set(prefix + this.me, JSON.stringify(lasting))
  }
}

/** Forgets those of everybody. */
export function clearKeptChats(store: KeyValueStore) {
  for (const key of store.keys()) if (key.startsWith(prefix)) store.remove(key)
}
