/*
 * Checks which file names pass for those of previews and which replies are marked as previews.
 */
import { expect, test } from 'vitest'
import { isPreviewFileName, isPreviewReply } from './mediaPreviews.ts'

/**
 * 40 hex digits, the shortest run that the pattern takes; `slice(1)` leaves 39, which fail.
 */
const hash = 'a1'.repeat(20)

test.each([
  [`C:\\media\\${hash}.PNG`, true],
  [`/media/${hash}.png/`, true],
  [`${hash.slice(1)}.png`, false],
  [`${'a'.repeat(65)}.png`, false],
  ['123e4567-e89b-12d3-a456-426614174000.webp', true],
  [`${hash}.p`, false],
  ['photo.png', false],
])('%s is the name of a preview: %s', (path, is) => expect(isPreviewFileName(path)).toBe(is))

test('only a true mark makes a reply a preview', () => {
  expect([{ preview: true }, { preview: 1 }, null].map(isPreviewReply)).toEqual([true, false, false])
})
