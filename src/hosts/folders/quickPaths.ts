/*
 * Keeps a list of folder paths for each computer as JSON in a key-value store; without a computer
 * id, reading gives an empty list and writing does nothing.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'

export const quickPathsMax = 30

const keyOf = (computerId: string) => `tovra.paths.host.${encodeURIComponent(computerId)}`

/** The user's favourite folders on a computer, newest first. */
export function readQuickPaths(computerId: string, store: KeyValueStore = keyValue): readonly string[] {
  const stored = computerId ? parseJson(store.get(keyOf(computerId)) ?? '') : undefined
  return Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
}

export function writeQuickPaths(
  computerId: string,
  paths: readonly string[],
  store: KeyValueStore = keyValue,
) {
  // Cuts from the end, so the thirty paths at the front stay.
  if (computerId) store.set(keyOf(computerId), JSON.stringify(paths.slice(0, quickPathsMax)))
}
