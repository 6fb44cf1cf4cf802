/*
 * Checks that receipts leave out the user and members of unknown progress, whatever the case of
 * the names.
 */
import { expect, test } from 'vitest'
import { readReceiptCount, readReceiptMembers } from './readReceipts.ts'

test('counts those who were in the group when the message was sent', () => {
  const members = ['Ann', 'bob', 'cid', 'dan', 'eve'].map((username, i) => ({ username, joinedAt: i * 10 }))
  const reads = [
    { username: 'ann', seq: 9 },
    { username: 'BOB', seq: 5 },
    { username: 'cid', seq: 4 },
    { username: 'dan', seq: 9 },
  ]
  const receipts = readReceiptMembers(members, reads, 'ann')
  expect(receipts.map(({ username }) => username)).toEqual(['bob', 'cid', 'dan'])
  // Bob (10) and cid (20) were there at 20, dan (30) wasn't; cid has read only up to 4.
  expect(readReceiptCount(receipts, { at: 20, seq: 5 })).toEqual({ read: 1, total: 2 })
})
