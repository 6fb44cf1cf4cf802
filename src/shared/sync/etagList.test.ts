/*
 * Feeds replies of each accepted shape, and several that don't fit, into a store that starts with
 * three rows under tag "e1". What comes back and what the next request carries show whether rows
 * and tag moved together.
 */
import { beforeEach, expect, test } from 'vitest'
import { EtagListStore } from './etagList.ts'

const row = (id: string, createdAt?: number) => ({ id, createdAt })
let store: EtagListStore

beforeEach(() => {
  store = new EtagListStore()
  // "b" and "c" share a time, and the sort is stable, so they keep their order: b, c, a.
  store.apply({ etag: 'e1', items: [row('a', 1), row('b', 2), row('c', 2)] })
})

const ids = (reply: unknown) => store.apply(reply)?.map(({ id }) => id)

test('a list is kept newest first and asked for by its tag', () => {
  expect(ids({ etag: 'e1', unchanged: true })).toEqual(['b', 'c', 'a'])
  expect(store.request()).toEqual({ delta: { etag: 'e1' } })
})

test('changes are merged', () => {
  // Row "a" is replaced and rises to time 3, "c" goes, and "d" without a time counts as 0 and
  // comes last.
  const change = { etag: 'e2', base: 'e1', remove: ['c'], upsert: [row('a', 3), row('d')] }
  expect(ids(change)).toEqual(['a', 'b', 'd'])
  // The base no longer matches the second time, but the tag is the one already held, so the
  // current rows come back unchanged.
  expect(ids(change)).toEqual(['a', 'b', 'd'])
  expect(store.request()).toEqual({ delta: { etag: 'e2' } })
})

test('a plain list replaces it as it comes', () => {
  expect(ids([row('x', 1), row('y', 2)])).toEqual(['x', 'y'])
  expect(store.request()).toEqual({ delta: {} })
})

test.each([
  null,
  { items: [] },
  { etag: '', items: [] },
  { etag: 'e9', unchanged: true },
  { etag: 'e9', base: 'e8', remove: [], upsert: [] },
  { etag: 'e2', base: 'e1', upsert: [] },
  [null],
])('%j changes nothing', (reply) => {
  expect(store.apply(reply)).toBeUndefined()
  // An "unchanged" for "e1" is answered only if that tag is still held, so this checks tag and
  // rows at once.
  expect(ids({ etag: 'e1', unchanged: true })).toEqual(['b', 'c', 'a'])
})

test('a reset forgets all', () => {
  store.reset()
  expect(store.request()).toEqual({ delta: {} })
  expect(store.apply({ etag: 'e1', unchanged: true })).toBeUndefined()
})
