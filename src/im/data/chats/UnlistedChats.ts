import type { KeyValueStore } from '#platform/keyValue.ts'
import { type ImConversation, readConversations } from '#shared/im/conversations.ts'
import { parseJson } from '#shared/json.ts'
import { clearConversationUnread } from './unread.ts'

const prefix = 'tovra.im.unlisted.'
const mostRows = 200

/**
 * Chats that no list has had yet, or that were deleted from it until somebody writes there. The relay has what was
 * said, but only the phone remembers with whom.
 */
export class UnlistedChats {
  /** The latest first. */
  rows: readonly ImConversation[] = []

  constructor(
    private readonly store: KeyValueStore,
    private readonly me: string,
  ) {
    this.rows = this.#without(new Set())
  }

  /** Another window may have added some. */
  #without(ids: ReadonlySet<string>): readonly ImConversation[] {
    const kept = (this.me && readConversations(parseJson(this.store.get(prefix + this.me) ?? ''))) || []
    const { rows } = this
    const others = kept.filter(({ id }) => !rows.some((row) => row.id === id))
    return [...rows, ...others].filter(({ id }) => !ids.has(id))
  }

  add(...rows: readonly ImConversation[]) {
    if (!rows.length) return
    const ids = new Set(rows.map(({ id }) => id))
    const lasting = rows.map(({ last: _, privateActivity: __, ...row }) => clearConversationUnread(row))
    this.#write([...lasting, ...this.#without(ids)].slice(0, mostRows))
  }

  remove(ids: ReadonlySet<string>) {
    if (this.rows.some(({ id }) => ids.has(id))) this.#write(this.#without(ids))
  }

  #write(rows: readonly ImConversation[]) {
    this.rows = rows
    if (!this.me) return
    if (rows.length) this.store.set(prefix + this.me, JSON.stringify(rows))
    else this.store.remove(prefix + this.me)
  }
}

/** Forgets those of everybody. */
export function clearUnlistedChats(store: KeyValueStore) {
  for (const key of store.keys()) if (key.startsWith(prefix)) store.remove(key)
}
