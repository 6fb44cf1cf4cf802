/*
 * Runs the credential store against three vaults: the browser's own over an in-memory IndexedDB,
 * one that can't be opened, and one whose answer the test holds back. Writes give the caller
 * nothing to wait for, so a test awaits `flushed` before it judges what came of them. A second
 * store over the same vault plays the next start of the page.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { browserVault } from './browserVault.ts'
import { CredentialStore } from './credentialStore.ts'

const open = async () => {
  const store = new CredentialStore(async () => browserVault)
  await store.load()
  return store
}

test('credentials outlive the page, encrypted', async () => {
  const first = await open()
  first.set('token', 'tök-1')
  first.set('key', 'gone')
  first.set('token', 'tök-2')
  first.remove('key')
  expect(first.get('token')).toBe('tök-2')
  await first.flushed()

  const second = await open()
  expect([second.get('token'), second.get('key')]).toEqual(['tök-2', undefined])

  const request = indexedDB.open('tovra_credentials')
  const db = await new Promise<IDBDatabase>((resolve) => {
    request.onsuccess = () => resolve(request.result)
  })
  const rows = await new Promise<{ data: ArrayBuffer }[]>((resolve) => {
    const all = db.transaction('credentials').objectStore('credentials').getAll()
    all.onsuccess = () => resolve(all.result)
  })
  // Four writes leave one row: the second `token` replaces the first, and `key` is removed again.
  expect(rows).toHaveLength(1)
  expect(Buffer.from(rows[0]!.data).toString()).not.toContain('tök')
})

test('a vault that fails leaves the credentials in memory', async () => {
  // Each write meets the same rejected opening and swallows it, so `flushed` still resolves.
  const store = new CredentialStore(() => Promise.reject(new Error('no vault')))
  await store.load()
  store.set('token', 'a')
  await store.flushed()
  expect(store.get('token')).toBe('a')
})

test('a vault that answers late brings nothing back that has changed since', async () => {
  let answer = (_: Record<string, string>) => {}
  const stored = new Promise<Record<string, string>>((resolve) => {
    answer = resolve
  })
  const load = () => stored
  const store = new CredentialStore(async () => ({ load, set: async () => {}, remove: async () => {} }))
  const loading = store.load()
  await Promise.resolve()
  store.set('token', 'new')
  store.remove('password')
  // `password` has no value in memory, but its removal marked it as changed, so this late answer
  // fills in `key` alone.
  answer({ token: 'old', password: 'old', key: 'kept' })
  await loading
  expect(['token', 'password', 'key'].map(store.get)).toEqual(['new', undefined, 'kept'])
})
