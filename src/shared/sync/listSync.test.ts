/*
 * Checks how a cached list and a reply become the new list: plain and whole lists are taken over,
 * changes are applied when the hashes before and after agree, and anything else gives undefined.
 * For that case syncSessionsList is tested with scripted replies, since it then asks a second
 * time.
 */
import { expect, test } from 'vitest'
import { applyListSync, knownRows } from './listSync.ts'
import { syncSessionsList } from './syncSessionsList.ts'
import { wireHash } from './wireHash.ts'

const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ id, title: id })) as [Row, Row, Row]
type Row = { id: string; title: string }
const known = (...rows: Row[]) => wireHash(knownRows(rows)?.known)
/**
 * A delta against the cached [a, b] that brings no rows. What is in `more` comes last, so it can
 * replace the base as well as add `order` and `next`.
 */
const delta = (more: object) => ({ listSync: { mode: 'delta', base: known(a, b), rows: [], ...more } })

test.each([
  ['no rows', [], true],
  ['a thousand and 24', Array.from({ length: 1024 }, (_, i) => ({ id: `${i}` })), true],
  ['one more', Array.from({ length: 1025 }, (_, i) => ({ id: `${i}` })), false],
  ['a repeated id', [a, a], false],
  ['an id too long', [{ id: 'x'.repeat(257) }], false],
  ['an empty id', [{ id: '' }], false],
  ['no list', undefined, false],
])('%s can be named: %s', (_, rows, possible) => expect(knownRows(rows) !== undefined).toBe(possible))

test.each<[string, Row[] | undefined, unknown, Row[]]>([
  ['a plain list', undefined, [a, b], [a, b]],
  ['a whole list', [c], { listSync: { mode: 'reset', rows: [a, b] } }, [a, b]],
  ['no change', [a, b], { listSync: { mode: 'unchanged', base: known(a, b) } }, [a, b]],
  ['no change of nothing', [], { listSync: { mode: 'unchanged', base: '1mjsfpb3rfi' } }, []],
  ['a new order', [a, b], delta({ rows: [c], order: ['c', 'a'], next: known(c, a) }), [c, a]],
  [
    'a changed row',
    [a, b],
    delta({ rows: [{ ...b, title: 'B' }], next: known(a, { ...b, title: 'B' }) }),
    [a, { ...b, title: 'B' }],
  ],
])('%s', (_, cached, reply, rows) => expect(applyListSync(cached, reply)).toEqual(rows))

// These are applied to [a, b]. The order ['a', 'x'] finds one row for two ids and is refused,
// although `next` would fit that one row. With ['a', 'c'] all rows are found, but their hash isn't
// the one in `next`.
test.each([
  ['a repeated id', [a, a]],
  ['a row that is none', [null]],
  ['no changes at all', {}],
  ['another basis', delta({ base: known(a), next: known(a, b) })],
  ['a row that nobody has', delta({ order: ['a', 'x'], next: known(a) })],
  ['another outcome', delta({ rows: [c], order: ['a', 'c'], next: known(a, b) })],
  ['an unknown mode', { listSync: { mode: 'patch', base: known(a, b), rows: [] } }],
])('%s doesn’t fit', (_, reply) => expect(applyListSync([a, b], reply)).toBeUndefined())

// The base is the hash of an empty list, so a cached [] would accept it; having no list at all is
// something else.
test('changes need a list to apply to', () =>
  expect(applyListSync(undefined, { listSync: { mode: 'unchanged', base: known() } })).toBeUndefined())

test('changes that don’t fit are followed by the whole list, and a reply of no shape is told', async () => {
  const asked: object[] = []
  const answer =
    (...replies: unknown[]) =>
    async (extra: object) => {
      asked.push(extra)
      return replies.shift()
    }
  const stale = { listSync: { mode: 'unchanged', base: 'another' } }
  expect(await syncSessionsList([a], answer(stale, [a, b]))).toEqual([a, b])
  // The second call carries no `listSync`, which is what asks for the whole list.
  expect(asked).toEqual([{ listSync: knownRows([a]) }, {}])
  await expect(syncSessionsList(undefined, answer(null, null))).rejects.toThrow(
    'Invalid sessions.list response',
  )
})
