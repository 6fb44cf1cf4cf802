import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

export const mirrorDatabaseName = 'tovra_mobile_mirror'

/** Characters of the longest text that is kept. */
export const mirrorRecordCap = 4 * 1024 * 1024

export type MirrorKind =
  /** The sessions of a computer. */
  | 'list'
  /** A session without its messages. */
  | 'session'
  /** Up to 40 messages of a session. */
  | 'session_chunk'
  /** The turn that was under way. */
  | 'live'

/** Keeps texts under a kind and an id. A text of an older revision never replaces a newer one, except for chunks. */
export interface MirrorBackend {
  head(kind: MirrorKind, id: string): Promise<{ revision: number } | undefined>
  /** A payload longer than `max` is left out. */
  getGuarded(kind: MirrorKind, id: string, max: number): Promise<MirrorEntry | undefined>
  put(kind: MirrorKind, id: string, revision: number, payload: string): Promise<void>
  remove(kind: MirrorKind, id: string): Promise<void>
  removeByPrefix(kind: MirrorKind, prefix: string): Promise<void>
  /** Forgets the turn under way; with a run's id only if it is that one. */
  clearLive(sessionId: string, runId?: string): Promise<void>
  /** Removes everything of all scopes whose key begins so. */
  removeScopes(prefix: string): Promise<void>
}

export interface MirrorEntry {
  revision: number
  payload?: string
}

export function liveRunIdOf(payload: string): string | undefined {
  const record = parseJson(payload)
  return isRecord(record) && typeof record.runId === 'string' ? record.runId : undefined
}
