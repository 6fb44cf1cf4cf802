import { copyPrefix, type KeyValueStore, keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { parseJson } from '../json.ts'

/** What the messaging screens show of an account before the relay has answered. */
export type ImAuxKey =
  | 'friends'
  | 'bots'
  | 'remarks'
  | 'nicknames'
  | 'blocked'
  | 'orgDir'
  | 'colleagues'
  | 'colleagueStandings'
  | 'assistantProfiles'
  | 'contact-cover-previews'
  | 'me'
  | 'balance'
  | 'subAccounts'
  | 'referral'
  | `agentLive:${string}`
  | `groupReceipts:${string}`
  | `profile:${string}`
  | `moments:${string}`

/** The value as it was stored; its reader says what it is worth. */
export function readImAux(account: string, key: ImAuxKey, store: KeyValueStore = keyValue): unknown {
  return account ? parseJson(store.get(`${copyPrefix}${account}:${key}`) ?? '') : undefined
}

export function writeImAux(account: string, key: ImAuxKey, value: unknown, store: KeyValueStore = keyValue) {
  if (account) store.set(`${copyPrefix}${account}:${key}`, JSON.stringify(value))
}

/** Calls back when another window of the app has stored one of these anew. */
export const watchImAux = (account: string, keys: readonly ImAuxKey[], onChange: () => void) =>
  watchKeyValue((changed, value) => {
    if (value !== undefined && keys.some((key) => changed === `${copyPrefix}${account}:${key}`)) onChange()
  })

/** Forgets it for every account. */
export function clearImAux() {
  for (const key of keyValue.keys()) if (key.startsWith(copyPrefix)) keyValue.remove(key)
}
