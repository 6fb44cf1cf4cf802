import { applyListSync, knownRows, type SyncedRow } from './listSync.ts'

/** Brings a list up to date for which only the changes are asked; when they don't fit, all of it is read. */
export async function syncSessionsList(
  cached: readonly SyncedRow[] | undefined,
  call: (extra: object) => Promise<unknown>,
): Promise<readonly SyncedRow[]> {
  const known = cached && knownRows(cached)
  const changed = applyListSync(cached, await call(known ? { listSync: known } : {}))
  const list = changed ?? applyListSync(undefined, await call({}))
  if (!list) throw new Error('Invalid sessions.list response')
  return list
}
