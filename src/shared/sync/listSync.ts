import { isRecord } from '../records.ts'
import { wireHash } from './wireHash.ts'

/** A row exactly as the computer sent it: its hash is compared. */
export type SyncedRow = Record<string, unknown> & { id: string }

const mostRows = 1024

/** What the phone holds of a list, as a request for its changes says it; nothing when there is no such list. */
export function knownRows(rows: unknown): { known: [id: string, hash: string][] } | undefined {
  if (!isRowList(rows) || rows.length > mostRows) return
  return { known: rows.map((row) => [row.id, wireHash(row)]) }
}

/** The list after a reply to a request for its changes; nothing when the reply doesn't fit. */
export function applyListSync(
  cached: readonly SyncedRow[] | undefined,
  reply: unknown,
): readonly SyncedRow[] | undefined {
  if (Array.isArray(reply)) return isRowList(reply) ? reply : undefined
  const sync = isRecord(reply) && reply.listSync
  if (!isRecord(sync)) return
  const { mode, rows, base, next } = sync
  if (mode === 'reset') return isRowList(rows) ? rows : undefined

  const known = knownRows(cached)?.known
  if (!cached || !known || base !== wireHash(known)) return
  if (mode === 'unchanged') return cached
  if (mode !== 'delta' || !isRowList(rows) || rows.length > mostRows) return

  const byId = new Map([...cached, ...rows].map((row) => [row.id, row]))
  const order = sync.order ?? cached.map((row) => row.id)
  if (!isIdList(order) || order.length > mostRows) return
  const list = order.flatMap((id) => byId.get(id) ?? [])
  if (list.length !== order.length) return
  return wireHash(knownRows(list)?.known) === next ? list : undefined
}

const isIdList = (ids: unknown): ids is string[] =>
  Array.isArray(ids) &&
  ids.every((id) => typeof id === 'string' && id.length >= 1 && id.length <= 256) &&
  new Set(ids).size === ids.length

const isRowList = (rows: unknown): rows is SyncedRow[] =>
  Array.isArray(rows) && rows.every(isRecord) && isIdList(rows.map((row) => row.id))
