/*
 * Takes one cache through writes whose outcome hangs on the order the earlier steps left, with one
 * letter of the key as the bucket.
 */
import { expect, test } from 'vitest'
import { ByteBudgetLru } from './ByteBudgetLru.ts'

test('what was used last stays within the budget of its bucket', () => {
  const removed: string[] = []
  const cache = new ByteBudgetLru<string>({
    sizeOf: (text) => text.length,
    bucketOf: (key) => key[0]!,
    budgetBytes: 6,
    onRemove: (text) => removed.push(text),
  })
  cache.set('a1', 'aaa')
  cache.set('b1', 'bbbbbb')
  cache.set('a2', 'AAA')
  cache.get('a1')
  // Bucket a reaches 7 of 6 bytes; b1 is passed over, and a2 goes because the read put a1 behind
  // it.
  cache.set('a3', 'x')
  expect(cache.keys()).toEqual(['b1', 'a1', 'a3'])
  cache.set('a4', 'larger than all')
  expect(cache.keys()).toEqual(['b1', 'a4'])
  cache.set('a5', 'y')
  expect(cache.keys()).toEqual(['b1', 'a5'])
  expect([cache.bucketBytes('a'), cache.bucketBytes('b')]).toEqual([1, 6])
  expect(removed).toEqual(['AAA', 'aaa', 'x', 'larger than all'])
})
