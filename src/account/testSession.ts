import { memoryKeyValue } from '#platform/keyValue.ts'
import { StoredSession } from './storedSession.ts'

/** A stored sign-in in memory, for tests: `testSession({ 'tovra.user': 'mia' })`. */
export function testSession(entries: Record<string, string> = {}, store = memoryKeyValue(entries)) {
  const secrets = new Map(Object.entries(entries))
  return new StoredSession(store, {
    get: (name) => secrets.get(name),
    set: (name, value) => void secrets.set(name, value),
    remove: (name) => void secrets.delete(name),
  })
}
