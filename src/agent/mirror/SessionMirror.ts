import { isNativeApp } from '#platform/native.ts'
import { randomId } from '#platform/randomId.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { parseJson } from '#shared/json.ts'
import { Listeners } from '#shared/Listeners.ts'
import { isRecord } from '#shared/records.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { liveRunIdOf, type MirrorBackend, type MirrorKind, mirrorRecordCap } from './MirrorBackend.ts'
import { redactedRun } from './mailCredentials.ts'
import { readTranscript } from './readTranscript.ts'
import { SqliteMirrorBackend } from './SqliteMirrorBackend.ts'
import { joinSession, type SessionHeader, splitSession } from './sessionChunks.ts'
import type { TranscriptWindow } from './transcriptWindow.ts'
import { WebMirrorBackend } from './WebMirrorBackend.ts'

export interface MirrorScope {
  account: string
  host: string
  world: World
}

/** A turn that was under way when it was last written. */
export interface LiveRecord {
  sessionId: string
  runId: string
  /** How many events of the turn are folded into it. */
  eventSeq: number
  updatedAt: number
  /** Left out when it was too long to keep. */
  live?: LiveRun
  text?: string
}

interface WriteOptions {
  /** The computer counts its changes anew, so that this window is the newest whatever its revision. */
  startsOver?: boolean
}

interface ArchiveTotal {
  generation?: string
  total: number
}

const liveTextTail = 65_536

/** Whoever isn't signed in finds nothing again after a restart. */
const anonymousMirrorAccount = `anonymous-${randomId()}`

export const mirrorScope = (
  account: string | undefined,
  host: string | undefined,
  world: World,
): MirrorScope => ({ account: account || anonymousMirrorAccount, host: host || 'unknown-host', world })

const scopeKey = ({ account, host, world }: MirrorScope) => JSON.stringify([account, host, world])

const backendFor = (key: string, now: () => number) =>
  isNativeApp ? new SqliteMirrorBackend(key, now) : new WebMirrorBackend(key, now)

/**
 * The phone's copy of what the user last saw of one computer's sessions. What is done to a session happens in
 * the order of the calls; a failure is the caller's to ignore.
 */
export class SessionMirror {
  static readonly #mirrorStoreByScope = new Map<string, SessionMirror>()

  static forScope(scope: MirrorScope) {
    const key = scopeKey(scope)
    const mirror = SessionMirror.#mirrorStoreByScope.get(key) ?? new SessionMirror(scope)
    SessionMirror.#mirrorStoreByScope.set(key, mirror)
    return mirror
  }

  /** Hears of every write. */
  readonly mirrorWriteListeners = new Listeners()
  readonly #backend: MirrorBackend
  /** The last task of each session that still has any. */
  readonly #sessionOperations = new Map<string, Promise<unknown>>()
  /** The chunks as they were last written, so that only what changed is written again. */
  readonly #chunkLedger = new Map<string, ReadonlyMap<number, string>>()
  readonly #archiveTotals = new Map<string, ArchiveTotal | undefined>()
  /** What is older than a cut of the transcript is refused. */
  readonly #sessionRevisionFloors = new Map<string, number>()
  /** A cut makes the writes of live turns void that still wait. */
  readonly #liveEpochs = new Map<string, number>()
  #listGeneration: number
  #liveWriteRevision: number

  constructor(
    scope: MirrorScope,
    backend?: MirrorBackend,
    private readonly now: () => number = Date.now,
  ) {
    this.#backend = backend ?? backendFor(scopeKey(scope), now)
    this.#listGeneration = now()
    this.#liveWriteRevision = now() * 1000
  }

  /** Taken before the list is loaded, so that a slow answer never replaces a later one. */
  nextListGeneration = () => ++this.#listGeneration

  async readList(): Promise<unknown[] | undefined> {
    const payload = await this.#readOrRemove('list', 'all')
    const list = payload && parseJson(payload)
    return Array.isArray(list) ? list : undefined
  }

  async writeList(list: readonly unknown[], generation: number) {
    await this.#putOrRemove('list', 'all', generation, JSON.stringify(list))
    this.mirrorWriteListeners.tell()
  }

  async sessionRevision(sessionId: string) {
    return (await this.#backend.head('session', sessionId))?.revision
  }

  readSession = (sessionId: string) =>
    this.#forSession(sessionId, async () => readTranscript(await this.#readSessionNow(sessionId)))

  writeSession = (window: TranscriptWindow, options?: WriteOptions) =>
    this.#forSession(window.id, async () => {
      if (await this.#writeSessionNow(window, options)) this.mirrorWriteListeners.tell()
    })

  /** The transcript shows the whole turn, so its live copy goes. */
  commitSession = (window: TranscriptWindow, runId?: string, options?: WriteOptions) =>
    this.#forSession(window.id, async () => {
      if (!(await this.#writeSessionNow(window, options))) return
      await this.#backend.clearLive(window.id, runId)
      this.mirrorWriteListeners.tell()
    })

  deleteSession = (sessionId: string) =>
    this.#forSession(sessionId, async () => {
      await this.#forgetSession(sessionId)
      this.mirrorWriteListeners.tell()
    })

  /** The computer cut the transcript: nothing older counts any more, nor any live turn but the one named. */
  invalidateSession(sessionId: string, revision: number, keepRunId?: string) {
    this.#sessionRevisionFloors.set(
      sessionId,
      Math.max(revision, this.#sessionRevisionFloors.get(sessionId) ?? 0),
    )
    this.#liveEpochs.set(sessionId, this.#liveEpoch(sessionId) + 1)
    return this.#forSession(sessionId, async () => {
      const stored = await this.sessionRevision(sessionId)
      if (stored !== undefined && stored < revision) await this.#removeSession(sessionId)
      const live = await this.#readOrRemove('live', sessionId)
      const runId = live && liveRunIdOf(live)
      if (live && (!runId || runId !== keepRunId)) await this.#backend.clearLive(sessionId, runId)
      this.mirrorWriteListeners.tell()
    })
  }

  writeLive(record: LiveRecord) {
    const { sessionId } = record
    const epoch = this.#liveEpoch(sessionId)
    const payload = livePayload(record)
    return this.#forSession(sessionId, async () => {
      if (epoch !== this.#liveEpoch(sessionId)) return
      this.#liveWriteRevision = Math.max(this.#liveWriteRevision + 1, this.now() * 1000)
      await this.#putOrRemove('live', sessionId, this.#liveWriteRevision, payload)
      this.mirrorWriteListeners.tell()
    })
  }

  async readLive(sessionId: string): Promise<LiveRecord | undefined> {
    const entry = await this.#backend.getGuarded('live', sessionId, mirrorRecordCap)
    if (!entry) return undefined
    if (entry.payload === undefined) {
      await this.#backend.remove('live', sessionId)
      return undefined
    }
    this.#liveWriteRevision = Math.max(this.#liveWriteRevision, entry.revision)
    return readRecord<LiveRecord>(entry.payload)
  }

  clearLive = (sessionId: string, runId?: string) => this.#backend.clearLive(sessionId, runId)

  #forSession<T>(sessionId: string, task: () => Promise<T>): Promise<T> {
    const result = (this.#sessionOperations.get(sessionId) ?? Promise.resolve()).then(task)
    const settled = result
      .catch(() => {})
      .then(() => {
        if (this.#sessionOperations.get(sessionId) === settled) this.#sessionOperations.delete(sessionId)
      })
    this.#sessionOperations.set(sessionId, settled)
    return result
  }

  #liveEpoch = (sessionId: string) => this.#liveEpochs.get(sessionId) ?? 0

  /** Answers whether the window was new enough. */
  async #writeSessionNow(window: TranscriptWindow, { startsOver = false }: WriteOptions = {}) {
    const { id, revision = 0 } = window
    if (startsOver) await this.#forgetSession(id)
    if (revision < (this.#sessionRevisionFloors.get(id) ?? 0)) return false
    const stored = await this.sessionRevision(id)
    if (stored !== undefined && stored > revision) return false

    const archiveTotal = await this.#archiveTotal(window, stored !== undefined)
    const { archiveTotal: _, ...others } = window
    const { header, chunks } = splitSession({
      ...others,
      ...(archiveTotal !== undefined && { archiveTotal }),
    })
    const texts = chunks.map(([place, messages]) => [place, JSON.stringify(messages)] as const)
    const headerText = JSON.stringify(header)
    if (headerText.length > mirrorRecordCap || (texts.at(-1)?.[1].length ?? 0) > mirrorRecordCap) {
      this.#archiveTotals.delete(id)
      await this.#removeSession(id)
    } else {
      const kept = new Map(texts.filter(([, text]) => text.length <= mirrorRecordCap))
      await this.#writeChunked(id, revision, kept)
      await this.#backend.put('session', id, revision, headerText)
      this.#chunkLedger.set(id, kept)
    }
    return true
  }

  /** Until the header is written too, nothing is known of the chunks, and the next write starts afresh. */
  async #writeChunked(id: string, revision: number, chunks: ReadonlyMap<number, string>) {
    const written = this.#chunkLedger.get(id)
    this.#chunkLedger.delete(id)
    if (!written) await this.#backend.removeByPrefix('session_chunk', `${id}#`)
    for (const [place, text] of chunks) {
      if (written?.get(place) !== text) {
        await this.#backend.put('session_chunk', `${id}#${place}`, revision, text)
      }
    }
    for (const place of written?.keys() ?? []) {
      if (!chunks.has(place)) await this.#backend.remove('session_chunk', `${id}#${place}`)
    }
  }

  /** The window's own total, or the one known before while the transcript is still the same. */
  async #archiveTotal({ id, archiveTotal, storageGeneration }: TranscriptWindow, isStored: boolean) {
    if (isTotal(archiveTotal)) this.#rememberArchive(id, archiveTotal, storageGeneration)
    else if (isStored && !this.#archiveTotals.has(id)) await this.#readHeader(id).catch(() => {})
    const known = this.#archiveTotals.get(id)
    const isRebuilt = known?.generation && storageGeneration && known.generation !== storageGeneration
    if (isRebuilt) this.#archiveTotals.set(id, undefined)
    return isRebuilt ? undefined : known?.total
  }

  #rememberArchive(id: string, total: unknown, generation: string | undefined) {
    const known = isTotal(total) ? { ...(generation && { generation }), total: Math.floor(total) } : undefined
    this.#archiveTotals.set(id, known)
  }

  async #readSessionNow(id: string): Promise<TranscriptWindow | undefined> {
    const header = await this.#readHeader(id)
    if (!header?.chunked) return header
    const { chunkCount, firstChunk } = header as SessionHeader
    const last = await this.#readChunk(id, chunkCount - 1)
    if (last === 'too long') {
      await this.#removeSession(id)
      return undefined
    }
    const before = chunkCount - 2 >= firstChunk ? await this.#readChunk(id, chunkCount - 2) : []
    if (before === 'too long') await this.#backend.remove('session_chunk', `${id}#${chunkCount - 2}`)
    if (!last || !before) return undefined
    return joinSession(header as SessionHeader, last, before === 'too long' ? [] : before)
  }

  async #readHeader(id: string) {
    const entry = await this.#backend.getGuarded('session', id, mirrorRecordCap)
    if (entry && entry.payload === undefined) await this.#removeSession(id)
    const header = entry?.payload === undefined ? undefined : readRecord<TranscriptWindow>(entry.payload)
    if (header) this.#rememberArchive(id, header.archiveTotal, header.storageGeneration)
    return header
  }

  /** Nothing when its text can't be read. */
  async #readChunk(id: string, place: number): Promise<SessionMessage[] | 'too long' | undefined> {
    const entry = await this.#backend.getGuarded('session_chunk', `${id}#${place}`, mirrorRecordCap)
    if (!entry) return []
    if (entry.payload === undefined) return 'too long'
    const messages = parseJson(entry.payload)
    return Array.isArray(messages) ? messages : undefined
  }

  /** Another session under this id counts its changes anew. */
  async #forgetSession(id: string) {
    this.#archiveTotals.delete(id)
    this.#sessionRevisionFloors.delete(id)
    await this.#removeSession(id)
  }

  /** The header goes first, as without it nobody looks for the chunks. */
  async #removeSession(id: string) {
    this.#chunkLedger.delete(id)
    await this.#backend.remove('session', id)
    await this.#backend.removeByPrefix('session_chunk', `${id}#`)
  }

  async #readOrRemove(kind: MirrorKind, id: string) {
    const entry = await this.#backend.getGuarded(kind, id, mirrorRecordCap)
    if (entry && entry.payload === undefined) await this.#backend.remove(kind, id)
    return entry?.payload
  }

  #putOrRemove(kind: MirrorKind, id: string, revision: number, payload: string) {
    return payload.length > mirrorRecordCap
      ? this.#backend.remove(kind, id)
      : this.#backend.put(kind, id, revision, payload)
  }
}

const isTotal = (value: unknown): value is number => Number.isFinite(value) && Number(value) >= 0

function readRecord<T extends object>(payload: string) {
  const record = parseJson(payload)
  return isRecord(record) ? (record as T) : undefined
}

/** Of a turn that is too long stay who it was and the end of its text. */
function livePayload({ live, ...record }: LiveRecord) {
  const payload = JSON.stringify({ ...record, ...(live && { live: redactedRun(live) }) })
  if (payload.length <= mirrorRecordCap) return payload
  const { sessionId, runId, eventSeq, updatedAt, text } = record
  return JSON.stringify({ sessionId, runId, eventSeq, updatedAt, text: text?.slice(-liveTextTail) })
}

/** Calls back after each write into the scope's mirror. */
export const onMirrorWrite = (scope: MirrorScope, listener: () => void) =>
  SessionMirror.forScope(scope).mirrorWriteListeners.add(listener)

/** Forgets every conversation of the account, and those from before an account was known. */
export async function forgetMirrors({ account }: { account: string }) {
  const backend = backendFor('', Date.now)
  const beginnings = [...(account ? [JSON.stringify([account]).slice(0, -1)] : []), '["anonymous-']
  for (const beginning of beginnings) await backend.removeScopes(beginning)
}

/** Opens the database before the first screen needs it. */
export const warmMirror = () =>
  backendFor('__warm__', Date.now)
    .head('session', '__warm__')
    .then(() => {})
    .catch(() => {})
