/*
 * Checks that the last extension decides, in upper case too, and that an unlisted or absent one
 * gives undefined.
 */
import { expect, test } from 'vitest'
import { videoMimeTypeOf } from './videoTypes.ts'

test.each([
  ['a.b.MP4', 'video/mp4'],
  ['a.3gpp', 'video/3gpp'],
  ['a.ogv', undefined],
  ['mp4', undefined],
])('%s is %s', (name, type) => expect(videoMimeTypeOf(name)).toBe(type))
