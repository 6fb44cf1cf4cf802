import { errorMessage } from '#relay/errors.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { CodeHost } from '../list/CodeHost.ts'
import { type RowEdit, sessionListPageSize } from '../list/HostSessions.ts'
import { readSessionRow, type SessionListRow } from '../rows/sessionListRow.ts'
import { matchingSessions } from './matching.ts'

const pauseMs = 300
const sessionListMax = 600

/** How far the computer has searched its history for one text. */
interface HostSearchState {
  query: string
  /** "legacy": the computer is too old to search. */
  state: 'pending' | 'done' | 'offline' | 'legacy'
  /** What it has found. */
  rows: readonly SessionListRow[]
  /** It may have found older ones. */
  hasMore: boolean
}

interface View {
  search?: HostSearchState
  isLoadingMore: boolean
  /** Why older ones didn't come. */
  error?: string
}

/** Lets the computer search all of its sessions, those that aren't loaded too. */
export class HistorySearch extends Store<View> {
  /** Grows with each change of a session: what was asked for before it is out of date. */
  #changes = 0
  /** Ends what is under way. */
  #stop = () => {}

  constructor(private readonly host: CodeHost) {
    super({ isLoadingMore: false })
  }

  protected override whileHeard() {
    const stop = this.host.onReached(this.retry)
    const state = this.snapshot().search?.state
    if (state === 'pending' || state === 'offline') this.retry()
    return () => {
      stop()
      this.#stop()
    }
  }

  /** Searches for the text once nothing more is typed for a moment; an empty one ends the search. */
  begin(query: string) {
    if (query !== (this.snapshot().search?.query ?? '')) this.#begin(query)
  }

  #begin(query: string) {
    this.#stop()
    const known = this.#searchFor(query)
    const isKnown = known?.state === 'done'
    this.change({ isLoadingMore: false, error: undefined })
    if (!query) return this.change({ search: undefined })
    if (!isKnown) this.change({ search: { query, state: 'pending', rows: [], hasMore: false } })

    const limit = Math.min(sessionListMax, Math.max(sessionListPageSize, isKnown ? known.rows.length : 0))
    const turn = new AbortController()
    const cancel = this.host.clock.after(pauseMs, () => void this.#search(query, limit, turn.signal))
    this.#stop = () => {
      cancel()
      turn.abort()
    }
  }

  /** Searches for the same once more. */
  retry = () => {
    const { search } = this.snapshot()
    if (search) this.#begin(search.query)
  }

  /** Brings those that are older than what is shown. */
  loadMore = async (before: number) => {
    const { search, isLoadingMore } = this.snapshot()
    if (isLoadingMore || search?.state !== 'done' || !search.hasMore) return
    const { query } = search
    this.change({ isLoadingMore: true, error: undefined })
    try {
      const page = await this.#ask(query, sessionListPageSize, before)
      const now = this.#searchFor(query)
      if (page?.queryApplied && now?.state === 'done') {
        const known = new Set(now.rows.map(({ id }) => id))
        const older = matchingSessions(page.rows, query).filter(({ id }) => !known.has(id))
        const goesOn = older.length > 0 || page.rows.some(({ updatedAt }) => updatedAt < before)
        const hasMore = goesOn && page.count >= sessionListPageSize
        this.change({ search: { ...now, rows: [...now.rows, ...older], hasMore } })
      }
    } catch (error) {
      if (this.#searchFor(query)) this.change({ error: errorMessage(error) })
    }
    this.change({ isLoadingMore: false })
  }

  /** A session was changed on the computer, or deleted there. */
  patch(id: string, edit: RowEdit | 'deleted') {
    this.#changes++
    const { search } = this.snapshot()
    if (!search) return
    const rows = search.rows.flatMap((row) => {
      if (row.id !== id) return row
      return edit === 'deleted' ? [] : { ...row, ...edit }
    })
    this.change({ search: { ...search, rows } })
  }

  #searchFor(query: string) {
    const { search } = this.snapshot()
    return search?.query === query ? search : undefined
  }

  /** Asks once more when a session was changed meanwhile. */
  async #ask(query: string, limit: number, before?: number): Promise<ReturnType<typeof readSearchReply>> {
    const changes = this.#changes
    const params = { limit, ...(before !== undefined && { before }), query }
    const reply = readSearchReply(await this.host.command('sessions.list', params))
    return changes === this.#changes ? reply : this.#ask(query, limit, before)
  }

  async #search(query: string, limit: number, signal: AbortSignal) {
    const isSame = sameSignIn(this.host.ctl)
    const reply = await this.#ask(query, limit).catch(() => undefined)
    if (signal.aborted || !isSame()) return
    const { rows = [], count = 0, queryApplied } = reply ?? {}
    const state = !reply ? 'offline' : queryApplied ? 'done' : 'legacy'
    // A complete answer outlives a later failure.
    if (state !== 'done' && this.#searchFor(query)?.state === 'done') return
    const found = state === 'done' ? { rows, hasMore: count >= limit } : { rows: [], hasMore: false }
    this.change({ search: { query, state, ...found } })
  }
}

/** An older computer sends its plain list, whatever is searched for. */
function readSearchReply(reply: unknown) {
  const isAnswer = isRecord(reply) && reply.queryApplied === true
  const sessions = isAnswer ? reply.sessions : reply
  if (!Array.isArray(sessions)) return undefined
  const rows = sessions.flatMap((row) => readSessionRow(row) ?? [])
  return { rows, count: sessions.length, queryApplied: isAnswer }
}
