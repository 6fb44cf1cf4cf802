/*
 * Runs the outbox storage against an in-memory IndexedDB, which this import installs before any
 * storage is created. The storages made here share one database, so the tests use different keys
 * to stay apart. A second storage stands for another window or a restart, and the small store
 * shows what was moved, kept or cleared.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { createOutboxStorage } from './outboxStorage.ts'

test('what an earlier version left in the small store moves over, and never comes back', async () => {
  const small = memoryKeyValue({ a: 'earlier' })
  const outbox = createOutboxStorage(small)
  expect(await outbox.get('a')).toBe('earlier')
  expect(small.keys()).toEqual([])
  await outbox.set('a', 'later')
  // Puts the old copy back by hand, to show that the database wins over it, even after a removal.
  small.set('a', 'old copy')
  expect(await outbox.get('a')).toBe('later')
  await outbox.remove('a')
  small.set('a', 'old copy')
  expect(await createOutboxStorage(small).get('a')).toBeUndefined()
})

test('two windows that change a text at once lose nothing of each other', async () => {
  // Only the first window's small store has the "0"; its first change brings that into the
  // database, where the other window finds it.
  const windows = [createOutboxStorage(memoryKeyValue({ log: '0' })), createOutboxStorage(memoryKeyValue())]
  const add =
    (digit: string) =>
    (log = '') =>
      log + digit
  await windows[0]!.change('log', add('1'))
  // Digits 2 and 4 go through one window, 3 and 5 through the other. Their order isn't fixed, so
  // the result is sorted before it is compared.
  await Promise.all([2, 3, 4, 5].map((digit) => windows[digit % 2]!.change('log', add(`${digit}`))))
  expect([...(await windows[0]!.get('log'))!].sort().join('')).toBe('012345')
  const refuse = () => {
    throw new Error('broken')
  }
  await expect(windows[0]!.change('log', refuse)).rejects.toThrow('broken')
  expect(await windows[1]!.get('log')).toHaveLength(6)
})

test('what belongs to one account goes together, wherever it lies', async () => {
  const small = memoryKeyValue({ 'a.old': '1', other: '2' })
  const outbox = createOutboxStorage(small)
  await outbox.set('a.new', '3')
  await outbox.set('b.new', '4')
  await outbox.removeAll((key) => key.startsWith('a.'))
  expect(small.keys()).toEqual(['other'])
  expect([await outbox.get('a.new'), await outbox.get('b.new')]).toEqual([undefined, '4'])
})

test('on a full phone texts stay all the same, until the database takes them again', async () => {
  const small = memoryKeyValue()
  const outbox = createOutboxStorage(small)
  await outbox.set('full', 'before')
  // Only writing fails; the database can still be read and holds the outdated "before".
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await outbox.change('full', (text) => `${text}, then`)
  await outbox.set('full too', 'here')
  await outbox.remove('full too')
  // A new storage reads here, so the texts must come from the stores and not from memory.
  const read = () => Promise.all(['full', 'full too'].map(createOutboxStorage(small).get))
  expect(await read()).toEqual(['before, then', undefined])
  put.mockRestore()
  await outbox.change('full', (text) => `${text} after`)
  await outbox.set('full too', 'again')
  put.mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await outbox.set('full too', 'late')
  await outbox.removeAll((key) => key === 'full too')
  expect([...(await read()), small.keys()]).toEqual(['before, then after', undefined, []])
})
