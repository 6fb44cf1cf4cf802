import { tr } from '#i18n/locale.ts'
import { errorMessage, isUnconfirmed } from '#relay/errors.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { SyncedRow } from '#shared/sync/listSync.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { syncSessionsList } from '#shared/sync/syncSessionsList.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { coalesceRefresh } from '../../chat/transcript/fences.ts'
import { within } from '../../chat/waits.ts'
import { sessionsDeltaGate } from '../../mirror/sessionsDeltaGate.ts'
import { makeSessionTailFetcher, prefetchSessionTails } from '../../mirror/sessionTails.ts'
import { readSessionRow, type SessionListRow } from '../rows/sessionListRow.ts'
import type { CodeHost } from './CodeHost.ts'

export const sessionListPageSize = 200
const copyReadMs = 180
const longestId = 256
const restMs = 500

interface View {
  /** Nothing until the phone's copy or the computer has told them. */
  rows?: readonly SessionListRow[]
  /** The computer has older ones. */
  hasMore: boolean
  isLoadingMore: boolean
  error?: SessionsError
  /** What the computer is being told, shown already. */
  edits: ReadonlyMap<string, RowEdit>
}

/** What the computer didn't do, and why. */
type SessionsError = { task: 'load'; reason: string } | { task: 'delete'; session: string; reason: string }

export type RowEdit = Pick<SessionListRow, 'pinnedAt'> | Pick<SessionListRow, 'title'>

type Rows = readonly SyncedRow[]

/** The lists as they were last shown, so that they are there at once. */
const codeSessionListCache = new Map<string, { rows: Rows; hasMore: boolean }>()

export const forgetSessionLists = () => codeSessionListCache.clear()

/** What the rows were read as: the same row isn't read or drawn again. */
const readRow = new WeakMap<SyncedRow, SessionListRow | 'none'>()

/** The coding sessions of a computer, newest first, as far as they are loaded. */
export class HostSessions extends Store<View> {
  readonly #cacheKey: string
  /** As the computer sent them: it is told their hashes. */
  #rows: Rows | undefined
  readonly #reload = new Reload(() => this.#inOrder(() => this.#load()))
  readonly #inOrder = oneAfterAnother()
  /** Grows with each change from here: what was asked for before it is out of date. */
  #changes = 0
  #isInSight = false
  #cancelTails = () => {}

  constructor(private readonly host: CodeHost) {
    super({ hasMore: false, isLoadingMore: false, edits: new Map() })
    this.#cacheKey = JSON.stringify(host.mirrorScope)
    const cached = codeSessionListCache.get(this.#cacheKey)
    if (cached) this.#show(cached.rows, cached.hasMore)
  }

  protected override whileHeard() {
    const { ctl, device, clock } = this.host
    const refresh = coalesceRefresh(this.reload, clock)
    const stops = [
      refresh.dispose,
      () => this.#cancelTails(),
      this.host.onReached(refresh.schedule),
      ctl.watchHost(device, {
        sessions: ({ world = 'code' }) => void (world === 'code' && refresh.schedule()),
      }),
    ]
    this.#isInSight = true
    void this.reload()
    return () => {
      this.#isInSight = false
      for (const stop of stops) stop()
    }
  }

  /** Settles when the newest answer is there. */
  reload = () => this.#reload.refresh()

  /** Reads the list for somebody who asks for it, and has read what went wrong. */
  retry = () => {
    this.change({ error: undefined })
    return this.reload()
  }

  /** Loads the next page of older sessions. */
  loadOlder = async () => {
    const { hasMore, isLoadingMore } = this.snapshot()
    if (!hasMore || isLoadingMore) return
    this.change({ isLoadingMore: true, error: undefined })
    await this.#inOrder(() => this.#loadPage())
    this.change({ isLoadingMore: false })
  }

  /** Shows a change of a session while the computer is told; it stays when the computer agrees. */
  async edit(id: string, edit: RowEdit, telling: Promise<unknown>) {
    const setEdits = (change: (edits: Map<string, RowEdit>) => unknown) => {
      const edits = new Map(this.snapshot().edits)
      change(edits)
      this.change({ edits })
    }
    setEdits((edits) => edits.set(id, edit))
    try {
      await telling
      this.#replace((row) => (row.id === id ? [{ ...row, ...edit }] : [row]))
    } finally {
      setEdits((edits) => edits.get(id) === edit && edits.delete(id))
      void this.reload()
    }
  }

  /** Takes a session out once the computer has deleted it. */
  async delete({ id, title }: Pick<SessionListRow, 'id' | 'title'>) {
    const tell = lateWord(title.trim() || tr('未命名对话'))
    const listed = this.snapshot().rows?.find((row) => row.id === id)
    this.change({ error: undefined })
    try {
      this.host.checkReach()
      await this.host.command('sessions.delete', { id })
    } catch (error) {
      if (listed && isUnconfirmed(error) && (await this.#hasLeft(listed))) return
      const reason = errorMessage(error)
      if (this.#isInSight) this.change({ error: { task: 'delete', session: id, reason } })
      else tell(tr('删除失败:') + tr(reason))
      throw error
    }
    this.#replace((row) => (row.id === id ? [] : [row]))
    void this.reload()
  }

  /** Whether the computer's list, read anew, is without a session that it had. */
  async #hasLeft({ id, updatedAt }: SessionListRow) {
    await this.reload()
    const { rows = [], hasMore } = this.snapshot()
    if (rows.some((row) => row.id === id)) return false
    return !hasMore || rows.some((row) => row.updatedAt < updatedAt)
  }

  async #load() {
    const { ctl, mirror, clock } = this.host
    const isSame = sameSignIn(ctl)
    const changes = this.#changes
    const isWanted = () => isSame() && changes === this.#changes
    const generation = mirror.nextListGeneration()
    if (!this.#rows) {
      const copy = mirror.readList().then(readRows, () => undefined)
      const showCopy = (rows: Rows | undefined) => {
        if (rows && !this.#rows && isWanted()) this.#show(rows, rows.length >= sessionListPageSize)
      }
      showCopy(await within(copy, copyReadMs, clock))
      // One that took longer still counts until the computer has answered.
      void copy.then(showCopy)
    }
    const held = this.#rows
    const count = held?.length ?? 0
    // Only an answer that could have been longer tells that the list is still complete.
    const isComplete = count >= sessionListPageSize && !this.snapshot().hasMore
    const limit = isComplete ? count + sessionListPageSize : Math.max(count, sessionListPageSize)
    try {
      this.host.checkReach()
      const rows = await syncSessionsList(held, async (more) => {
        const reply = await this.host.command('sessions.list', { limit, ...more })
        return readRows(reply) ?? reply
      })
      if (!isWanted()) return
      this.#show(rows, rows.length >= limit)
      this.#loaded(held)
      this.#writeCopy(generation)
      this.#prefetchTails()
    } catch (error) {
      // What the phone has stays without a word: the page says whether the computer is there.
      if (!isWanted()) return
      if (this.#rows) this.#loaded()
      else this.change({ error: loadError(error) })
    }
  }

  /** Why a session wasn't deleted stays until the user goes on, or the session has left the list after all. */
  #loaded(before: Rows = []) {
    const { error } = this.snapshot()
    const isIn = (rows: Rows = []) => error?.task === 'delete' && rows.some(({ id }) => id === error.session)
    if (error?.task === 'load' || (isIn(before) && !isIn(this.#rows))) this.change({ error: undefined })
  }

  async #loadPage(): Promise<void> {
    const { ctl, mirror } = this.host
    const isSame = sameSignIn(ctl)
    const changes = this.#changes
    const generation = mirror.nextListGeneration()
    const before = this.snapshot().rows?.at(-1)?.updatedAt
    const limit = sessionListPageSize
    try {
      const page = readRows(await this.host.command('sessions.list', { limit, before }))
      if (!page) throw new Error('Invalid sessions.list response')
      if (!isSame()) return
      if (changes !== this.#changes) return this.#loadPage()
      const held = new Set(this.#rows?.map(({ id }) => id))
      const older = page.filter(({ id }) => !held.has(id))
      this.#show([...(this.#rows ?? []), ...older], older.length > 0 && page.length >= limit)
      this.#writeCopy(generation)
    } catch (error) {
      if (isSame()) this.change({ error: loadError(error) })
    }
  }

  #replace(change: (row: SyncedRow) => SyncedRow[]) {
    this.#changes++
    if (!this.#rows) return
    const generation = this.host.mirror.nextListGeneration()
    this.#show(this.#rows.flatMap(change), this.snapshot().hasMore)
    this.#writeCopy(generation)
  }

  #show(rows: Rows, hasMore: boolean) {
    codeSessionListCache.set(this.#cacheKey, { rows, hasMore })
    this.host.begun.forget(rows.map(({ id }) => id))
    const isSame = rows === this.#rows
    this.#rows = rows
    this.change({ hasMore, ...(!isSame && { rows: rows.flatMap((row) => rowOf(row) ?? []) }) })
  }

  /** Has the newest conversations ready for the tap, once the list has come to rest. */
  #prefetchTails() {
    const { computer, ctl, device, clock, mirror, mirrorScope } = this.host
    const fetchTail = makeSessionTailFetcher(computer, () => sessionsDeltaGate(ctl, device))
    this.#cancelTails()
    this.#cancelTails = clock.after(restMs, () => {
      const rows = this.snapshot().rows ?? []
      this.#cancelTails = prefetchSessionTails(mirrorScope, rows, { fetchTail, mirror }).cancel
    })
  }

  #writeCopy(generation: number) {
    this.host.mirror.writeList(this.#rows ?? [], generation).catch(() => {})
  }
}

function rowOf(row: SyncedRow) {
  const known = readRow.get(row) ?? readSessionRow(row) ?? 'none'
  readRow.set(row, known)
  return known === 'none' ? undefined : known
}

const loadError = (error: unknown) => ({ task: 'load' as const, reason: errorMessage(error) })

/** What isn't a row is left out of the list, and so is one that comes twice. */
function readRows(list: unknown): Rows | undefined {
  if (!Array.isArray(list)) return undefined
  const byId = new Map<string, SyncedRow>()
  for (const row of list) {
    const id = isRecord(row) && typeof row.id === 'string' ? row.id : ''
    if (id && id.length <= longestId && !byId.has(id)) byId.set(id, row)
  }
  return [...byId.values()]
}
