/*
 * Checks the labels for sizes and times at the points where their unit changes, and how left-out
 * parts are addressed and cached. The cache is one Map for the whole module, so its test fills it
 * to the limit first.
 */
import { expect, test } from 'vitest'
import {
  leanBlockCache,
  leanBlockCacheMax,
  leanBlockRef,
  leanCacheKey,
  rememberLeanBlock,
} from './leanBlocks.ts'
import { formatLeanSize, formatThinkingTime } from './sizes.ts'

test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1_048_576, '1.0 MB'],
])('%i bytes are %s', (bytes, size) => expect(formatLeanSize(bytes)).toBe(size))

// 59.6 is rounded to 60 before it is split, which gives 1m 0s and not 60s.
test.each([
  [59.4, '59s'],
  [59.6, '1m 0s'],
  [125, '2m 5s'],
])('%d seconds are %s', (seconds, time) => expect(formatThinkingTime(seconds)).toBe(time))

const part = { type: 'reasoning' as const, text: '', lean: { bytes: 7 } }

test('a part that was left out has an address of its own for each version of its message', () => {
  const ref = leanBlockRef({ id: 'm', wireHash: 'h' }, part, 2)
  expect(ref).toEqual({ messageId: 'm', index: 2, bytes: 7, wireHash: 'h' })
  expect(leanCacheKey('k', ref!)).not.toBe(leanCacheKey('k', { ...ref!, wireHash: 'i' }))
  expect(leanBlockRef({ id: '' }, part, 2)).toBeUndefined()
  expect(leanBlockRef({ id: 'm' }, { type: 'text', text: '' }, 0)).toBeUndefined()
})

test('the oldest fetched part goes first, however often it was looked at', () => {
  for (let n = 0; n < leanBlockCacheMax; n++) rememberLeanBlock(`k${n}`, part)
  leanBlockCache.get('k0')
  // Remembering k1 again moves it to the end without growing the Map, so 'new' pushes out k0,
  // which a mere get didn't move.
  rememberLeanBlock('k1', part)
  rememberLeanBlock('new', part)
  expect(leanBlockCache.has('k0')).toBe(false)
  expect(leanBlockCache.has('k1')).toBe(true)
  expect(leanBlockCache.size).toBe(leanBlockCacheMax)
})
