/*
 * Remembers for each account the keys of the last recipients, as a JSON list in the key-value
 * store. After a send `noteForwardedTo` merges the new keys with the stored ones; a sheet reads
 * them and looks them up among the present targets.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import type { RecipientTarget } from './recipients.ts'

const prefix = 'tovra.im.forward.recent'
/**
 * Limits both what is stored and what is shown.
 */
const mostRecents = 5

/** Where the phone keeps to whom an account has forwarded last. */
export const forwardRecentsKey = (account: string) => `${prefix}:${account}`

/**
 * A missing entry or a list with one item that is no string gives an empty list: `[1]` is dropped
 * whole.
 */
export function readForwardRecents(account: string, store: KeyValueStore = keyValue): readonly string[] {
  const keys = parseJson(store.get(forwardRecentsKey(account)) ?? '')
  return Array.isArray(keys) && keys.every((key) => typeof key === 'string') ? keys : []
}

/** The newest first. */
const pushForwardRecents = (stored: readonly string[], used: readonly string[], limit = mostRecents) =>
  [...new Set([...used, ...stored])].slice(0, limit)

export function noteForwardedTo(account: string, used: readonly string[], store: KeyValueStore = keyValue) {
  // Without this an empty run would rewrite the entry for nothing.
  if (used.length === 0) return
  const keys = pushForwardRecents(readForwardRecents(account, store), used)
  store.set(forwardRecentsKey(account), JSON.stringify(keys))
}

/** Those that can still be sent to. */
export const recentForwardItems = (
  stored: readonly string[],
  targets: ReadonlyMap<string, RecipientTarget>,
  limit = mostRecents,
) =>
  stored
    .flatMap((key) => targets.get(key) ?? [])
    .filter(({ disabled }) => !disabled)
    .slice(0, limit)

/**
 * Matches by the prefix without an account, so the entries of all accounts go.
 */
export function forgetForwardRecents() {
  for (const key of keyValue.keys()) if (key.startsWith(prefix)) keyValue.remove(key)
}
