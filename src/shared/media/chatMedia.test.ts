/*
 * Covers the small decisions behind showing media in a chat: which pictures are stacked, how far
 * to page back, what a preview looks like and how high the bars of a recording are. The functions
 * get plain data, and the page loader gets a fake request in place of the relay. The cases are
 * independent of each other and share only the helper for pictures.
 */
import { expect, test } from 'vitest'
import { waveformLevels } from '../voice/waveform.ts'
import { imageStacks } from './imageStacks.ts'
import { loadMediaPage } from './mediaPage.ts'
import { mediaPreviewShape } from './mediaPreviewShape.ts'

const picture = (batchId: string | undefined, sender = 'ann') => ({ isImage: true, batchId, sender })

test('pictures of one batch and one sender lie in a stack', () => {
  const items = [
    picture('a'),
    picture('a'),
    picture('a', 'bob'),
    picture('a', 'bob'),
    picture('b'),
    { ...picture('b'), isImage: false },
    picture(undefined),
    picture('c'),
    picture('c'),
  ]
  // Items 0 and 1 differ from 2 and 3 by sender only, which makes two stacks. The picture at 4
  // stays alone because 5 is no image, 6 has no batch, and batch c is already expanded.
  const { heads, hidden } = imageStacks(items, { forceOpen: false, expanded: new Set(['c']) })
  expect([...heads]).toEqual([
    [0, [0, 1]],
    [2, [2, 3]],
  ])
  expect([...hidden]).toEqual([1, 3])
  expect(imageStacks(items, { forceOpen: true, expanded: new Set() }).heads.size).toBe(0)
})

// The fake page has a message only when asked with 7, so from 9 two empty pages are passed over.
test('pages that the relay has filtered empty are skipped, but not for ever', async () => {
  const asked: number[] = []
  const empty = async (before: number) => {
    asked.push(before)
    return { messages: before === 7 ? [1] : [], hasMore: true, nextBefore: before - 1 }
  }
  expect(await loadMediaPage(9, empty)).toEqual({ messages: [1], hasMore: true, nextBefore: 6 })
  expect(asked).toEqual([9, 8, 7])
  // From 99 no page has anything; a cursor of 91 means the search gave up after eight pages, asked
  // with 99 down to 92.
  expect((await loadMediaPage(99, empty)).nextBefore).toBe(91)
})

// The request was made with 9, so a next cursor of 9 would bring the same page for ever.
test.each([
  [{ messages: [], hasMore: true, nextBefore: 9 }, 'Invalid media cursor'],
  [{ messages: [], hasMore: true, nextBefore: 0 }, 'Invalid media cursor'],
  [{ messages: [] }, 'Invalid media page'],
  [null, 'Invalid media page'],
])('the page %j is refused', async (page, message) => {
  await expect(loadMediaPage(9, async () => page)).rejects.toThrow(message)
})

// The clock stands at 100, and a medium that expires at exactly 100 is already gone. An image
// falls back to its own file as thumbnail, and an unknown kind is drawn as a file.
test.each([
  [
    { kind: 'image', fileId: 'a', name: 'a.png' },
    { shape: 'image', thumbId: 'a', name: 'a.png' },
  ],
  [
    { kind: 'video', fileId: 'a', thumb: 'b' },
    { shape: 'video', thumbId: 'b', name: '', durationMs: 0 },
  ],
  [
    { kind: 'voice', fileId: 'a', durationMs: 5 },
    { shape: 'voice', seed: 'a', name: '', durationMs: 5 },
  ],
  [
    { kind: 'x', fileId: 'a', name: 'b' },
    { shape: 'file', name: 'b' },
  ],
  [{ kind: 'image', fileId: 'a', mediaExpired: true }, undefined],
  [{ kind: 'image', fileId: 'a', mediaExpiresAt: 100 }, undefined],
  [{ kind: 'image' }, undefined],
])('%j is drawn in little', (media, shape) => expect(mediaPreviewShape(media, 100)).toEqual(shape))

test('the loudest part of a recording is the highest bar', () => {
  // Six samples make three pairs. Silence keeps a floor of 0.15, and half the loudest level lands
  // midway between that and 1, at 0.575.
  expect(waveformLevels([0, 0, 1, -1, 0.5, 0.5], 3).map((level) => level.toFixed(3))).toEqual([
    '0.150',
    '1.000',
    '0.575',
  ])
  // More bars than samples still gives the number asked for.
  expect(waveformLevels([0.5, 1, 0], 8)).toHaveLength(8)
  expect(waveformLevels([0, 0], 2)).toEqual([0.15, 0.15])
  expect(waveformLevels([], 2)).toEqual([])
})
