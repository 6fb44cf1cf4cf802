/*
 * Opens databases in the states a device may leave them in: made by another version, lacking a
 * store, closed meanwhile, silent, or holding a spoiled key. A test first lays down such a
 * database and then reaches it through `lazyDatabase` or the vault. All share one in-memory
 * IndexedDB, so each database needs a name of its own.
 */
import 'fake-indexeddb/auto'
import { type IDBPDatabase, openDB } from 'idb'
import { expect, test, vi } from 'vitest'
import { browserVault } from './browserVault.ts'
import { lazyDatabase } from './database.ts'

test.each([
  ['from a newer app', 7, ['rows', 'more'], 'kept'],
  ['without its store', 1, ['other'], undefined],
  ['from a newer app, without its store', 7, ['other'], undefined],
])('a database %s can be used', async (name, version, stores, found) => {
  // Version 7 makes the later opening at 1 fail with a VersionError, and it is then opened as
  // found. Only a missing `rows` has the database deleted and made anew, so `kept` survives in the
  // first case alone.
  const former = await openDB(name, version, {
    upgrade: (database) => stores.forEach((store) => void database.createObjectStore(store)),
  })
  if (stores.includes('rows')) await former.put('rows', 'kept', 'a')
  former.close()

  const open = lazyDatabase(name, 1, (database) => void database.createObjectStore('rows'))
  expect(await (await open()).get('rows', 'a')).toBe(found)
  await (await open()).put('rows', 'new', 'a')
  expect(await (await open()).get('rows', 'a')).toBe('new')
})

test('a database that was closed in the app’s sleep opens again', async () => {
  const open = lazyDatabase('asleep', 1, (database) => void database.createObjectStore('rows'))
  await (await open()).put('rows', 'kept', 'a')
  ;(await open()).close()
  // Both calls get the closed database. The first to notice forgets it; the second finds a newer
  // opening in its place and shares that one.
  const [once, twice] = await Promise.all([open(), open()])
  expect([await once.get('rows', 'a'), twice === once]).toEqual(['kept', true])
})

test('a database that never answers keeps nobody waiting for good, and is used once it does', async () => {
  const upgrade = (database: IDBPDatabase<unknown>) => void database.createObjectStore('rows')
  ;(await openDB('slow', 1, { upgrade })).close()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let answer = () => {}
  const ask = indexedDB.open.bind(indexedDB)
  const silent = vi.spyOn(indexedDB, 'open').mockImplementation((...given) => {
    const request = ask(...given)
    const tell = request.dispatchEvent.bind(request)
    // Keeping the event back leaves the opening pending, neither done nor failed, until `answer`
    // delivers it.
    request.dispatchEvent = (event) => {
      answer = () => void tell(event)
      return true
    }
    return request
  })
  const open = lazyDatabase('slow', 1, upgrade)
  // The first call waits the full 5000 ms; the second is already late and gives up after 0 ms,
  // though both wait for the same opening.
  for (const ms of [5000, 0]) {
    const waiting = expect(open()).rejects.toThrow('timed out')
    await vi.advanceTimersByTimeAsync(ms)
    await waiting
  }
  silent.mockRestore()
  answer()
  vi.useRealTimers()
  expect((await open()).name).toBe('slow')
})

test('a sealing key that is none gives way to a new one', async () => {
  const database = await openDB('tovra_credentials', 1, {
    upgrade: (database) => ['keys', 'credentials'].forEach((store) => void database.createObjectStore(store)),
  })
  // A plain object lies where the key belongs; loading has to come back empty instead of failing.
  await database.put('keys', { spoiled: true }, 'seal')
  await database.put('credentials', { iv: new Uint8Array(12), data: new ArrayBuffer(4) }, 'old')
  database.close()
  expect(await browserVault.load()).toEqual({})
  await browserVault.set('token', 't1')
  expect(await browserVault.load()).toEqual({ token: 't1' })
})
