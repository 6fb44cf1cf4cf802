/*
 * Pins down when one copy of a request replaces another, and how a time out of range is read. The
 * rows vary one pending item of revision 2.
 */
import { expect, test } from 'vitest'
import { isNewerAttentionItem, readAttentionItem } from './attentionItems.ts'

const item = { id: 'q', runId: 'r', world: 'code', kind: 'question', revision: 2, state: 'pending' }

test.each([
  ['a higher revision replaces', item, { ...item, revision: 3 }, true],
  ['an equal one does not', item, item, false],
  ['nor one of another run', item, { ...item, revision: 3, runId: 's' }, false],
  [
    'a settled request may change',
    { ...item, state: 'resolved' },
    { ...item, revision: 3, state: 'cancelled' },
    true,
  ],
  ['but never waits again', { ...item, state: 'resolved' }, { ...item, revision: 3 }, false],
])('%s', (_, current, next, expected) => expect(isNewerAttentionItem(current, next)).toBe(expected))

// 1e20 lies past 8.64e15, the last moment of a Date, -1 lies before 0 and '5' is text, so these
// three read as 0.
test('a time that no calendar has is none', () => {
  expect([5, 1e20, -1, '5'].map((at) => readAttentionItem({ ...item, at })?.at)).toEqual([5, 0, 0, 0])
})
