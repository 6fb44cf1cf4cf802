/*
 * Keeps each account's list of scopes under one key of the key-value storage and reads it afresh
 * on every call, with no copy in memory.
 */
import { keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'

export const unsentNotebooksKey = (account: string) => `tovra.notebook.unsent.${JSON.stringify([account])}`

/** Which notebooks of an account hold something that their relay hasn't got. */
export function unsentNotebooks(account: string) {
  const key = unsentNotebooksKey(account)
  const scopes = () => {
    const kept = parseJson(keyValue.get(key) ?? '')
    // Anything but an array counts as an empty list.
    return Array.isArray(kept) ? kept.filter((scope): scope is string => typeof scope === 'string') : []
  }
  return {
    scopes,
    note(scope: string, isUnsent: boolean) {
      const kept = scopes()
      // Noting the same state again writes nothing, so no scope gets listed twice.
      if (kept.includes(scope) === isUnsent) return
      const next = isUnsent ? [...kept, scope] : kept.filter((other) => other !== scope)
      if (next.length > 0) keyValue.set(key, JSON.stringify(next))
      else keyValue.remove(key)
    },
  }
}
