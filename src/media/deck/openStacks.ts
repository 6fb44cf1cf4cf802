/*
 * Keeps, per account, a JSON list of batch ids in a key-value store. Each change reads the list,
 * rewrites it whole and returns the new set, so the caller needn't read again.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'

const most = 500
const keyOf = (account: string) => `tovra.im.stackOpen.${account}`

/** The batches of pictures that somebody has unfolded in chats; they stay so. */
export function readOpenStacks(account: string, store: KeyValueStore = keyValue): ReadonlySet<string> {
  const batches = parseJson(store.get(keyOf(account)) ?? '')
  return new Set(Array.isArray(batches) ? batches.filter((id) => typeof id === 'string') : [])
}

export function setStackOpen(
  account: string,
  batch: string,
  open: boolean,
  store: KeyValueStore = keyValue,
): ReadonlySet<string> {
  // Taking the batch out first prevents duplicates and moves one that is opened again to the end.
  // The front is therefore the oldest, and slice drops from there once there are more than 500.
  const others = [...readOpenStacks(account, store)].filter((id) => id !== batch)
  const batches = open ? [...others, batch].slice(-most) : others
  store.set(keyOf(account), JSON.stringify(batches))
  return new Set(batches)
}
