import { deleteDB, type IDBPDatabase, type OpenDBCallbacks, openDB, unwrap } from 'idb'
import { inTime, systemClock } from './clock.ts'
import { followTransaction, followTransactions } from './transactions.ts'

type Callbacks<Schema> = OpenDBCallbacks<Schema> & {
  upgrade: NonNullable<OpenDBCallbacks<Schema>['upgrade']>
}

type Open<Schema> = () => Promise<IDBPDatabase<Schema>>

const openWithinMs = 5000

/**
 * An indexed database that opens on first use, for what somebody waits for: some browsers never answer. Once one has
 * waited for that, nobody else does until it opens after all.
 */
export function lazyDatabase<Schema>(
  name: string,
  version: number,
  upgrade: Callbacks<Schema>['upgrade'],
): Open<Schema> {
  const open = patientDatabase<Schema>(name, version, upgrade)
  let isLate = false
  const settled = () => {
    isLate = false
  }
  return async () => {
    const opening = open()
    opening.then(settled, settled)
    const opened = await inTime(systemClock, isLate ? 0 : openWithinMs, opening, undefined)
    if (opened) return opened
    isLate = true
    throw new Error('Database timed out')
  }
}

/**
 * A database whose opening may take any time. It opens again after the browser closed it, which iPhones do to a sleeping app
 * without a word. An older page that is still open gives way to a newer version.
 */
export function patientDatabase<Schema>(
  name: string,
  version: number,
  upgrade: Callbacks<Schema>['upgrade'],
): Open<Schema> {
  let opened: Promise<IDBPDatabase<Schema>> | undefined
  const forget = () => {
    opened = undefined
  }
  const open = () => {
    opened ??= openDatabase<Schema>(name, version, {
      upgrade,
      terminated: forget,
      blocking(_current, _blocked, event) {
        forget()
        ;(event.target as IDBDatabase).close()
      },
    }).catch((error: unknown) => {
      forget()
      throw error
    })
    return opened
  }
  return async () => {
    const asked = open()
    const database = await asked
    if (isUsable(database)) return database
    if (opened === asked) forget()
    return open()
  }
}

/** Only a transaction shows whether a database has been closed. */
export function isUsable<Schema>(database: IDBPDatabase<Schema>) {
  const [store = ''] = Array.from(unwrap(database).objectStoreNames)
  try {
    unwrap(database).transaction(store, 'readonly')
    return true
  } catch {
    return false
  }
}

/** Opens a database also when a newer app has left it, and makes one anew that lacks a store. */
export async function openDatabase<Schema>(name: string, version: number, given: Callbacks<Schema>) {
  const callbacks: Callbacks<Schema> = {
    ...given,
    upgrade(database, from, to, transaction, event) {
      followTransaction(unwrap(transaction))
      given.upgrade(database, from, to, transaction, event)
    },
  }
  let database = await openDB<Schema>(name, version, callbacks).catch((error: unknown) => {
    if (error instanceof DOMException && error.name === 'VersionError')
      return openDB<Schema>(name, undefined, callbacks)
    throw error
  })
  const there = Array.from(database.objectStoreNames, String)
  if (!storesOf(given.upgrade).every((store) => there.includes(store))) {
    database.close()
    await deleteDB(name)
    database = await openDB<Schema>(name, version, callbacks)
  }
  followTransactions(unwrap(database))
  return database
}

/** The stores that a new database would be given. */
function storesOf<Schema>(upgrade: Callbacks<Schema>['upgrade']) {
  const stores: string[] = []
  const blank = {
    objectStoreNames: { contains: () => false },
    createObjectStore(store: string) {
      stores.push(store)
      return { createIndex() {} }
    },
  }
  const [database, transaction, event] = [blank, {}, {}] as unknown as [
    IDBPDatabase<Schema>,
    Parameters<typeof upgrade>[3],
    Parameters<typeof upgrade>[4],
  ]
  upgrade(database, 0, null, transaction, event)
  return stores
}
