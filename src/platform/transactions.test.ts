/*
 * Checks, on an in-memory IndexedDB, that ending a page's transactions frees a store which an
 * endless write keeps locked, and bars later writes.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { lazyDatabase } from './database.ts'
import { endTransactions } from './transactions.ts'

test('a page that is left keeps no other from its database', async () => {
  const database = await lazyDatabase<unknown>('rows', 1, (made) => void made.createObjectStore('rows'))()
  const { done, store } = database.transaction('rows', 'readwrite')
  done.catch(() => {})
  // Each put starts the next once it succeeds, so the transaction never runs out of requests and
  // can't commit by itself.
  const goOn = async (): Promise<unknown> => store.put('half', 'a').then(goOn)
  const unfinished = expect(goOn()).rejects.toThrow()
  const other = indexedDB.open('rows')
  const found = new Promise((resolve) => {
    other.onsuccess = () => {
      const request = other.result.transaction('rows', 'readwrite').objectStore('rows').get('a')
      request.onsuccess = () => resolve(request.result)
    }
  })
  endTransactions()
  // The abort has undone the put of 'half'.
  expect(await found).toBeUndefined()
  await unfinished
  await expect(database.put('rows', 'late', 'a')).rejects.toThrow()
})
