import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'

/** Removes what earlier builds stored and nobody reads any more; answers with the keys that were there. */
export function clearLegacyLoginKeys(store: KeyValueStore = keyValue): string[] {
  const found = ['tovra.loginRegion', 'tovra.legalConsent'].filter((key) => store.get(key) !== undefined)
  for (const key of found) store.remove(key)
  return found
}
