/*
 * Checks the store of unfolded batches against an in-memory key-value store: separate accounts,
 * folding, the limit and unreadable content.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { readOpenStacks, setStackOpen } from './openStacks.ts'

test('an unfolded batch stays so for its account, until it is folded or 500 others came after it', () => {
  const store = memoryKeyValue()
  setStackOpen('me', 'first', true, store)
  setStackOpen('me', 'second', true, store)
  expect([...setStackOpen('me', 'first', false, store)]).toEqual(['second'])
  expect([...readOpenStacks('you', store)]).toEqual([])
  // The second batch is the oldest entry, so the last of these 500 makes it 501 and pushes that
  // one out.
  for (let n = 0; n < 500; n++) setStackOpen('me', `batch ${n}`, true, store)
  expect([readOpenStacks('me', store).size, readOpenStacks('me', store).has('second')]).toEqual([500, false])
})

test('what else stands there counts as nothing', () => {
  const store = memoryKeyValue()
  // Broken JSON, an object and null: none of them is an array.
  for (const kept of ['{', '{"a":1}', 'null']) {
    store.set('tovra.im.stackOpen.me', kept)
    expect(readOpenStacks('me', store).size).toBe(0)
  }
})
