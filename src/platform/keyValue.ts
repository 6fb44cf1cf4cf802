/**
 * The page's small, synchronous store of texts. A browser may refuse it (private mode, full disk):
 * reading then finds nothing and writing answers false.
 */
export interface KeyValueStore {
  get(key: string): string | undefined
  set(key: string, value: string): boolean
  remove(key: string): void
  keys(): string[]
}

function keyValueOver(storage: () => Storage): KeyValueStore {
  const attempt = <T>(action: (storage: Storage) => T, otherwise: T) => {
    try {
      return action(storage())
    } catch {
      return otherwise
    }
  }
  return {
    get: (key) => attempt((store) => store.getItem(key) ?? undefined, undefined),
    set: (key, value) =>
      attempt((store) => {
        store.setItem(key, value)
        return true
      }, false),
    remove: (key) => attempt((store) => store.removeItem(key), undefined),
    keys: () => attempt((store) => Array.from({ length: store.length }, (_, i) => store.key(i) ?? ''), []),
  }
}

export const keyValue = keyValueOver(() => localStorage)

/** Calls back for each change that another window of the app makes; a cleared store gives no key. */
export function watchKeyValue(onChange: (key: string | undefined, value: string | undefined) => void) {
  const listener = (event: StorageEvent) => {
    if (event.storageArea === localStorage) onChange(event.key ?? undefined, event.newValue ?? undefined)
  }
  window.addEventListener('storage', listener)
  return () => window.removeEventListener('storage', listener)
}

/** The store in memory, for tests. */
export function memoryKeyValue(initial: Record<string, string> = {}): KeyValueStore {
  const rows = new Map(Object.entries(initial))
  return {
    get: (key) => rows.get(key),
    set: (key, value) => {
      rows.set(key, value)
      return true
    },
    remove: (key) => void rows.delete(key),
    keys: () => [...rows.keys()],
  }
}
