import type { Asker } from '#relay/http/SignedIn.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { type GroupMemberHits, parseGroupMemberHits } from '#shared/names/matchGroup.ts'
import { isSearchableQuery, normalizeImSearchQuery } from '#shared/names/query.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { Surroundings } from '../surroundings.ts'

export const searchPauseMs = 300

/** A chat in which something was said that answers the search. */
export interface ChatHit {
  conv: string
  /** How many messages do. */
  count: number
  latest: { seq: number; at: number; body: string; agent: boolean }
}

export interface ImSearchView {
  /** As typed. */
  text: string
  /** As it is searched for; empty when it is no search. */
  query: string
  /** Nothing while the relay is asked. */
  chats: { rows: readonly ChatHit[]; more: boolean; hasFailed: boolean } | undefined
  /** In which groups somebody is called so. */
  groups: { hits: ReadonlyMap<string, GroupMemberHits>; more: boolean } | undefined
}

function readChatHit(value: unknown): ChatHit | undefined {
  const conv = isRecord(value) && filledText(value.conv)
  if (!conv || !isRecord(value.latest) || !isSeq(value.latest.seq)) return undefined
  const { agent, at, body, seq } = value.latest
  const latest = { seq, at: finiteNumber(at) ?? 0, body: filledText(body) ?? '', agent: Boolean(agent) }
  return { conv, count: Math.max(1, Math.trunc(finiteNumber(value.count) ?? 1)), latest }
}

const noChats = { rows: [], more: false, hasFailed: false }

/** Searches everything that was said, and everybody who is in a group. */
export class ImSearch extends Store<ImSearchView> {
  #cancel = () => {}

  constructor(private readonly parts: { signIn: Asker; surroundings: Pick<Surroundings, 'clock'> }) {
    super({ text: '', query: '', chats: noChats, groups: undefined })
  }

  /** Half a word of an input method isn't searched for yet. */
  write = (text: string) => this.change({ text })

  runImSearch = (text: string) => {
    const query = isSearchableQuery(text) ? normalizeImSearchQuery(text) : ''
    if (query === this.snapshot().query) return this.change({ text })
    this.#cancel()
    this.change({ text, query, chats: query ? undefined : noChats, groups: undefined })
    if (!query) return
    this.#cancel = this.parts.surroundings.clock.after(searchPauseMs, () => {
      void this.#searchMembers(query)
      void this.#searchChats(query)
    })
  }

  /** Once more, after a failure or a while. What was found stays until the answer. */
  askAgain = () => {
    const { chats, query } = this.snapshot()
    if (!query || !chats) return undefined
    if (chats.hasFailed)
      this.change({ chats: chats.rows.length > 0 ? { ...chats, hasFailed: false } : undefined })
    return Promise.all([this.#searchMembers(query), this.#searchChats(query)])
  }

  #ask = async (by: 'conv' | 'group', query: string) => {
    const reply = await this.parts.signIn.ask(
      'GET',
      `/app/im/search?${new URLSearchParams({ by, q: query })}`,
    )
    return { ok: reply?.ok, isWanted: query === this.snapshot().query }
  }

  async #searchMembers(query: string) {
    const { isWanted, ok } = await this.#ask('group', query)
    if (isWanted && ok)
      this.change({ groups: { hits: parseGroupMemberHits(ok) ?? new Map(), more: ok.more === true } })
  }

  async #searchChats(query: string) {
    const { isWanted, ok } = await this.#ask('conv', query)
    if (!isWanted) return
    const { chats = noChats } = this.snapshot()
    this.change({
      chats: Array.isArray(ok?.convs)
        ? { rows: readRows(ok.convs, readChatHit), more: ok.more === true, hasFailed: false }
        : { ...chats, hasFailed: true },
    })
  }
}
