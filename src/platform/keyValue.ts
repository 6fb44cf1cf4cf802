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

/** So begin the keys of what the relay has as well, and tells again. */
export const copyPrefix = 'tovra.im.aux.'

function keyValueOver(storage: () => Storage): KeyValueStore {
  const attempt = <T>(action: (storage: Storage) => T, otherwise: T) => {
    try {
      return action(storage())
    } catch {
      return otherwise
    }
  }
  const write = (key: string, value: string) =>
    attempt((store) => {
      store.setItem(key, value)
      return true
    }, false)
  const remove = (key: string) => attempt((store) => store.removeItem(key), undefined)
  const keys = () =>
    attempt((store) => Array.from({ length: store.length }, (_, i) => store.key(i) ?? ''), [])
  const dropCopies = () => {
    const copies = keys().filter((key) => key.startsWith(copyPrefix))
    for (const key of copies) remove(key)
    return copies.length > 0
  }
  return {
    get: (key) => attempt((store) => store.getItem(key) ?? undefined, undefined),
    // In a full store copies give way to what only the phone has.
    set: (key, value) =>
      write(key, value) || (!key.startsWith(copyPrefix) && dropCopies() && write(key, value)),
    remove,
    keys,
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
