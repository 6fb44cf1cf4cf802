import { ChangeJournal, nameOf } from './changeJournal.ts'
import { type Clock, inTime, systemClock } from './clock.ts'

/**
 * The page's small, synchronous store of texts. A browser may refuse it (private mode, full disk):
 * reading then finds nothing and writing answers false.
 */
export interface KeyValueStore {
  get(key: string): string | undefined
  set(key: string, value: string): boolean
  remove(key: string): void
  keys(): string[]
  /** Calls back with the key that another window of the app has changed, without one when it was emptied. */
  watch?(listener: (key: string | undefined) => void): () => void
}

/** So begin the keys of what the relay has as well, and tells again. */
export const copyPrefix = 'tovra.im.aux.'
/** So begin the keys of the list of chats, which changes with each message. */
export const chatListPrefix = 'tovra.im.convs.'

/** When the store was last changed, kept in itself: it lacks what the journal has from later on. */
const changedKey = 'tovra.changedAt'
const patienceMs = 2000

/** Nobody misses it if it gets lost, but what was removed has to stay away. */
const isFetchedAgain = (key: string) => key.startsWith(copyPrefix) || key.startsWith(chatListPrefix)

/**
 * Browsers write their store to disk about once a minute; an app that is killed before finds it as it was. So what only
 * the phone has goes into a journal as well, and `putBack` takes from there what the store has lost.
 */
export function keyValueOver(storage: () => Storage, journal: Pick<ChangeJournal, 'add' | 'since'>) {
  let changedAt = 0
  const attempt = <T>(action: (storage: Storage) => T, otherwise: T) => {
    try {
      return action(storage())
    } catch {
      return otherwise
    }
  }
  const lastChange = () => attempt((store) => Number(store.getItem(changedKey)) || 0, 0)
  // Comes after the change itself: the store may go to disk between the two.
  const noteChange = (key: string, value?: string) => {
    changedAt = Math.max(Date.now(), changedAt + 1, lastChange() + 1)
    attempt((store) => store.setItem(changedKey, String(changedAt)), undefined)
    journal.add({ name: nameOf(key), ...(value !== undefined && { entry: { key, value } }), at: changedAt })
  }
  const write = (key: string, value: string) =>
    attempt((store) => {
      if (store.getItem(key) === value) return true
      store.setItem(key, value)
      if (!isFetchedAgain(key)) noteChange(key, value)
      return true
    }, false)
  const remove = (key: string) =>
    attempt((store) => {
      if (store.getItem(key) === null) return
      store.removeItem(key)
      noteChange(key)
    }, undefined)
  const keys = () =>
    attempt((store) => Array.from({ length: store.length }, (_, i) => store.key(i) ?? ''), []).filter(
      (key) => key !== changedKey,
    )
  const dropCopies = () => {
    const copies = keys().filter((key) => key.startsWith(copyPrefix))
    for (const key of copies) remove(key)
    return copies.length > 0
  }
  const keyValue: KeyValueStore = {
    get: (key) => attempt((store) => store.getItem(key) ?? undefined, undefined),
    // In a full store copies give way to what only the phone has.
    set: (key, value) =>
      write(key, value) || (!key.startsWith(copyPrefix) && dropCopies() && write(key, value)),
    remove,
    keys,
  }
  return {
    keyValue,
    /** Answers whether anything was lost that is there by now, be it thanks to another window. */
    async putBack(clock: Clock = systemClock) {
      const before = lastChange()
      const changes = await inTime(clock, patienceMs, journal.since(before), []).catch(() => [])
      // Another window may have changed the store meanwhile, which has all of it then.
      const known = lastChange()
      for (const { name, entry, at } of changes) {
        // The clock may have been set back: what is done from now on is later all the same.
        changedAt = Math.max(changedAt, at)
        if (at <= known) continue
        if (entry) keyValue.set(entry.key, entry.value)
        else for (const key of keys()) if (nameOf(key) === name) remove(key)
      }
      return changes.length > 0 && lastChange() > before
    },
  }
}

const stored = keyValueOver(() => localStorage, new ChangeJournal())
export const keyValue: KeyValueStore = { ...stored.keyValue, watch: watchKeyValue }
/**
 * The app starts with this. No module waits for it at its top: WebKit would hand out whatever imports that one before it
 * has run, as soon as two ask for it at once.
 */
export const putBackKeyValue = () => stored.putBack()

/** Calls back for each change that another window of the app makes; a cleared store gives no key. */
export function watchKeyValue(onChange: (key: string | undefined, value: string | undefined) => void) {
  const listener = (event: StorageEvent) => {
    if (event.storageArea === localStorage && event.key !== changedKey)
      onChange(event.key ?? undefined, event.newValue ?? undefined)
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
