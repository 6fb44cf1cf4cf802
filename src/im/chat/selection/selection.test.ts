/*
 * Checks the rules of MessageSelection and the deletion loop with fixed rows and plain functions
 * in place of a chat and a relay. The selection tests follow the seqs, the anchor and the signal
 * through a series of calls, so the order of the calls within a test matters.
 */
import { expect, test } from 'vitest'
import type { ImMessage } from '#shared/im/messages.ts'
import { MessageSelection } from '../message/MessageSelection.ts'
import { deleteMessagesForMe } from './deleteMessages.ts'

/**
 * The system and revoked rows are there to be passed over by a range.
 */
const rows = [
  [10, 'text'],
  [11, 'system'],
  [12, 'file'],
  [13, 'revoked'],
  [14, 'text'],
  [15, 'text'],
].map(([seq, type]) => ({ seq, type, id: `m${seq}`, sender: 'lin', body: '', at: 0 }) as ImMessage)

const chosen = (selection: MessageSelection) => [...(selection.snapshot().seqs ?? [])]

test('a range goes from the first choice to where the reader is, in either direction', () => {
  const selection = new MessageSelection()
  selection.begin(14)
  expect(selection.extendTo(10, rows)).toBe(3)
  expect(chosen(selection).sort()).toEqual([10, 12, 14])
  selection.toggle(12)
  // The count covers the range 14 to 15 with its anchor, though only 15 is new. The earlier 10
  // stays chosen, and 12 stays off.
  expect(selection.extendTo(15, rows)).toBe(2)
  expect(chosen(selection).sort()).toEqual([10, 14, 15])
  // Seq 11 is a system message and gives no range, although 12 and 14 lie on the way.
  expect(selection.extendTo(11, rows)).toBe(0)
})

test('what is withdrawn or gone is no longer chosen, and the range begins at what is left', () => {
  const selection = new MessageSelection()
  selection.begin(10)
  selection.toggle(14)
  // Drops row 10, which was the anchor, so the anchor has to move to 14.
  selection.keepAmong(rows.slice(1))
  expect(selection.snapshot()).toMatchObject({ seqs: new Set([14]), anchor: 14 })
  selection.toggle(14)
  // An empty set differs from undefined: choosing goes on, and the next toggle sets a new anchor.
  expect(selection.snapshot()).toMatchObject({ seqs: new Set(), anchor: undefined })
  selection.toggle(12)
  expect(selection.snapshot().anchor).toBe(12)
})

test('nothing is chosen anew while messages are being deleted', () => {
  const selection = new MessageSelection()
  selection.begin(10)
  selection.beginDeletion(1)
  selection.toggle(12)
  expect(chosen(selection)).toEqual([10])
})

test('messages are deleted one by one, the oldest first; failures are kept apart', async () => {
  const order: number[] = []
  const progress: number[] = []
  const remove = async (seq: number) => {
    order.push(seq)
    if (seq === 20) throw new Error('offline')
    return seq === 12 ? 'refused' : undefined
  }
  // The second 12 is dropped, and 30 is still tried after 20 has thrown. Progress reaches 3
  // because failures are counted.
  const result = await deleteMessagesForMe(
    [30, 12, 20, 12],
    remove,
    () => true,
    (n) => progress.push(n),
  )
  expect(order).toEqual([12, 20, 30])
  expect(progress).toEqual([1, 2, 3])
  expect(result).toEqual({ deleted: [30], failed: [12, 20], errors: ['refused', 'offline'] })
})

test('what was begun for one selection has ended when the next one begins', () => {
  const selection = new MessageSelection()
  selection.begin(10)
  // Taken before the end, as a deletion does, to show that the old signal stays aborted after a
  // new begin.
  const { over } = selection
  expect(over.aborted).toBe(false)
  selection.end()
  selection.begin(12)
  expect([over.aborted, selection.over.aborted]).toEqual([true, false])
})

test('a change of chat leaves the rest alone', async () => {
  // The loop asks before and after each message. The first call sees 1 and allows message 1, the
  // second sees 0 and holds back progress, the third sees -1 and stops before message 2.
  let left = 1
  const result = await deleteMessagesForMe(
    [1, 2, 3],
    async () => undefined,
    () => left-- > 0,
  )
  expect(result).toEqual({ deleted: [1], failed: [2, 3], errors: [] })
})
