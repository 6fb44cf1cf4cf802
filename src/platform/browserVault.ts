/*
 * Keeps credentials as AES-GCM rows in one object store, and the key that seals them in another
 * store of the same database. `load` decrypts what it can into a plain record, while `set`
 * encrypts a value and replaces its row. Both share one key promise, so the key is looked up or
 * made once per page unless that fails.
 */
import type { DBSchema } from 'idb'
import type { CredentialVault } from './credentialStore.ts'
import { patientDatabase } from './database.ts'

interface Sealed {
  iv: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

interface VaultSchema extends DBSchema {
  keys: { key: string; value: CryptoKey }
  credentials: { key: string; value: Sealed }
}

const database = patientDatabase<VaultSchema>('tovra_credentials', 1, (db) => {
  db.createObjectStore('keys')
  db.createObjectStore('credentials')
})

let sealing: Promise<CryptoKey> | undefined

/** The browser's key for credentials: it can't be read out, not even by the page. */
function sealingKey() {
  // A failure empties the slot, so that the next call tries again instead of getting the same
  // rejection.
  sealing ??= storedKey().catch((error: unknown) => {
    sealing = undefined
    throw error
  })
  return sealing
}

async function storedKey() {
  const db = await database()
  const stored = await db.get('keys', 'seal')
  if (stored instanceof CryptoKey) return stored
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ])
  // The key is made before this transaction opens, because IndexedDB ends a transaction that is
  // idle while other work is awaited. The second look settles a race between two windows: the key
  // stored first wins, or rows sealed with the other one could never be opened.
  const tx = db.transaction('keys', 'readwrite')
  const other = await tx.store.get('seal')
  const key = other instanceof CryptoKey ? other : made
  if (key === made) await tx.store.put(made, 'seal')
  await tx.done
  return key
}

async function opened(key: CryptoKey, { iv, data }: Sealed) {
  try {
    return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, data))
  } catch {
    // Decryption throws for a wrong key or altered data. Such a row counts as absent, so the other
    // credentials still load.
    return undefined
  }
}

/** Credentials in a plain browser: encrypted rows of an indexed database. */
export const browserVault: CredentialVault = {
  async load() {
    const db = await database()
    const names = await db.getAllKeys('credentials')
    const sealed = sealingKey()
    // Nobody waits for the key here, so its failure is swallowed rather than left as an unhandled
    // rejection.
    if (!names.length) {
      // Made ahead, so that the first secret is safe at once.
      sealed.catch(() => {})
      return {}
    }
    const key = await sealed
    const rows = await Promise.all(
      names.map(async (name) => {
        // The row may have been removed since the names were listed; it is then left out of the
        // result.
        const row = await db.get('credentials', name)
        return [name, row && (await opened(key, row))] as const
      }),
    )
    return Object.fromEntries(rows.filter((row): row is readonly [string, string] => row[1] !== undefined))
  },
  async set(name, value) {
    // Each write needs a new nonce, since AES-GCM loses its protection when one repeats under the
    // same key.
    const iv = crypto.getRandomValues(new Uint8Array(12))
    const key = await sealingKey()
    const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(value))
    await (await database()).put('credentials', { iv, data }, name)
  },
  async remove(name) {
    await (await database()).delete('credentials', name)
  },
}
