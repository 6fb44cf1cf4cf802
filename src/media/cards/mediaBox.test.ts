/*
 * Checks, on plain values and without drawing, how pictures and videos get their boxes and which
 * state the transfer data of a file leads to.
 */
import { expect, test } from 'vitest'
import { fileTransferState } from './fileTransferState.ts'
import { fitMediaBox, mediaBoxStyle } from './mediaBox.ts'

// The second size fits already and isn't enlarged; a side of 0 counts as unknown, just like a
// missing size.
test.each([
  [
    { width: 4000, height: 3000 },
    { width: 260, height: 195 },
  ],
  [
    { width: 100, height: 50 },
    { width: 100, height: 50 },
  ],
  [{ width: 0, height: 50 }, undefined],
  [undefined, undefined],
])('a picture of %o gets a box of %o', (size, box) => expect(fitMediaBox(size, 260, 300)).toEqual(box))

// 1080 / 1920 is 0.5625, and 200 × 0.5625 = 112.5. The panorama's ratio of 4 is cut to 16 / 9, so
// its width stays 200.
test.each([
  ['upright', { width: 1080, height: 1920 }, 112.5],
  ['a panorama', { width: 4000, height: 1000 }, 200],
  ['of unknown size', undefined, 200],
])('the box of a video: %s', (_, size, width) => {
  const style = mediaBoxStyle(size, 200)
  expect(style.width).toBeCloseTo(width, 6)
  // Width divided by ratio is the height; the small excess allows for floating-point rounding.
  expect(Number(style.width) / Number(style.aspectRatio)).toBeLessThanOrEqual(200.001)
})

test('a file that moves says so, whatever else is known of it', () => {
  const all = { expired: true, downloaded: true }
  expect(fileTransferState({ progress: { kind: 'down' }, ...all })).toBe('downloading')
  // Preparing counts as uploading, because only "down" is told apart.
  expect(fileTransferState({ progress: { kind: 'prep' }, ...all })).toBe('uploading')
  expect([fileTransferState(all), fileTransferState({ downloaded: true }), fileTransferState({})]).toEqual([
    'expired',
    'downloaded',
    'not',
  ])
})
