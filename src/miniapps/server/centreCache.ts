import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { type MiniAppListing, readListing } from '../records/listing.ts'

/** The start of one list of the centre, as it was last fetched. */
interface MiniAppCenterCache {
  apps: MiniAppListing[]
  recent: MiniAppListing[]
  suggested: MiniAppListing[]
  /** When it was written. */
  at: number
}

const longest = 128 * 1024

/** `scope` is the account, `key` names the list. */
export const miniAppCenterCacheKey = (scope: string, key: string) => `tovra:miniapp-center:2:${scope}:${key}`

/** What is kept of a list; one without a single row counts only where an empty list is an answer, too. */
export function readMiniAppCenterCache(
  scope: string,
  key: string,
  allowEmpty = false,
  store: KeyValueStore = keyValue,
): MiniAppCenterCache | undefined {
  const kept = scope ? parseJson(store.get(miniAppCenterCacheKey(scope, key)) ?? '') : undefined
  if (!isRecord(kept)) return undefined
  const [apps, recent, suggested] = [kept.apps, kept.recent, kept.suggested].map((rows) =>
    readRows(rows, readListing),
  ) as [MiniAppListing[], MiniAppListing[], MiniAppListing[]]
  const isFilled = apps.length + recent.length + suggested.length > 0
  if (!isFilled && !(allowEmpty && Array.isArray(kept.apps))) return undefined
  return { apps, recent, suggested, at: finiteNumber(kept.at) ?? 0 }
}

/** Keeps a list, or forgets it when it has grown too long. */
export function writeMiniAppCenterCache(
  scope: string,
  key: string,
  lists: Omit<MiniAppCenterCache, 'at'>,
  at: number,
  store: KeyValueStore = keyValue,
) {
  if (!scope) return
  const text = JSON.stringify({ ...lists, at })
  if (text.length > longest) store.remove(miniAppCenterCacheKey(scope, key))
  else store.set(miniAppCenterCacheKey(scope, key), text)
}

/** Drops the lists of whoever signed out: they are fetched again. */
export function forgetMiniAppCenter(
  { account, username }: { account: string; username: string },
  store: KeyValueStore = keyValue,
) {
  const starts = [account, username].flatMap((name) =>
    name ? miniAppCenterCacheKey(name.toLowerCase(), '') : [],
  )
  for (const key of store.keys()) if (starts.some((one) => key.startsWith(one))) store.remove(key)
}
