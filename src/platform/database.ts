import { type IDBPDatabase, type OpenDBCallbacks, openDB } from 'idb'

/**
 * An indexed database that opens on first use and again after the browser closed it. An older page that
 * is still open gives way to a newer version.
 */
export function lazyDatabase<Schema>(
  name: string,
  version: number,
  upgrade: NonNullable<OpenDBCallbacks<Schema>['upgrade']>,
): () => Promise<IDBPDatabase<Schema>> {
  let opened: Promise<IDBPDatabase<Schema>> | undefined
  const forget = () => {
    opened = undefined
  }
  return () => {
    opened ??= openDB<Schema>(name, version, {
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
}
