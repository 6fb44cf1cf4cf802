import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { HttpAuth } from '#relay/link.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { parseJson } from '#shared/json.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { type CloudListName, readCloudList } from './cloudList.ts'

interface Names {
  account: string
  username: string
}

/** Whose lists they are, and of which relay; nothing while either isn't known. */
export function cloudListScope(ctl: Names & { httpAuth(): HttpAuth | null }) {
  const base = withoutEnding(ctl.httpAuth()?.base ?? '', '/')
  const names = [ctl.account.trim(), normalizeAccount(ctl.username)]
  return base && names.some(Boolean) ? JSON.stringify([base, ...names]) : undefined
}

const keysOf = (name: CloudListName) => `tovra.cache.${name}.list.v2.`

export const cloudListCacheKey = (name: CloudListName, scope: string) =>
  keysOf(name) + encodeURIComponent(scope)

/** The lists as they were the last time; nothing unless they can be read. */
export const readCachedCloudList = (name: CloudListName, scope: string | undefined, store: KeyValueStore) =>
  scope === undefined
    ? undefined
    : readCloudList(name, parseJson(store.get(cloudListCacheKey(name, scope)) ?? ''))

/** Deletes the copies of an account, of whichever relay. */
export function forgetCloudLists({ username }: Names, store: KeyValueStore = keyValue) {
  const end = encodeURIComponent(`,${JSON.stringify(normalizeAccount(username))}]`)
  for (const key of store.keys())
    if ((key.startsWith(keysOf('docs')) || key.startsWith(keysOf('tables'))) && key.endsWith(end))
      store.remove(key)
}
