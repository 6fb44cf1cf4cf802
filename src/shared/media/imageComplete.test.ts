/*
 * Feeds hand-made bytes to the check for cut-off pictures. The answer has three values: true,
 * false, and undefined where the bytes can't settle it. Most cases are tiny files, whole or
 * shortened, that lead into one branch per format.
 */
import { expect, test } from 'vitest'
import { isImageComplete } from './imageComplete.ts'

const text = (value: string) => [...value].map((character) => character.charCodeAt(0))
/**
 * The length of 2 counts only its own two bytes, so the picture data begins at the 1 that follows.
 */
const scan = [0xff, 0xda, 0, 2, 1, 2, 3]
const wholePng = [0x89, ...text('PNG'), 1, 0x49, 0x45, 0x4e, 0x44, 0xae, 0x42, 0x60, 0x82]
/** Of one frame, in whose bytes the sign for the end occurs as well. */
const wholeGif = [
  ...[...text('GIF89a'), 1, 0, 1, 0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255],
  ...[0x21, 0xf9, 4, 0, 0, 0, 0, 0, 0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x3b, 1, 0, 0x3b],
]
/**
 * The size excludes the first 8 bytes: 8 fits a length of 16, but 9 would need 17.
 */
const riff = (size: number, length: number) => [...text('RIFF'), size, 0, 0, 0, ...Array(length - 8).fill(1)]

// The end sign inside the JPEG's thumbnail segment doesn't count, because the search starts behind
// the segments. The HEIC named a.jpg gives undefined because its bytes are checked before the
// name.
test.each<[string, number[], string, boolean | undefined]>([
  ['nothing', [], 'a.png', false],
  ['a whole JPEG', [0xff, 0xd8, 0xff, 0xff, 0xe0, 0, 3, 9, ...scan, 0xff, 0xd9, 0, 0], '', true],
  ['a JPEG with a thumbnail, cut off', [0xff, 0xd8, 0xff, 0xe1, 0, 4, 0xff, 0xd9, ...scan], '', false],
  ['a JPEG cut in a segment', [0xff, 0xd8, 0xff, 0xe1, 0], '', false],
  ['a broken JPEG', [0xff, 0xd8, 1, 2, 3], '', undefined],
  ['something else named so', [1, 2], 'a.JPG', undefined],
  ['a whole PNG', wholePng, '', true],
  ['a PNG with more behind its end', [...wholePng, 0, 1], '', true],
  ['a PNG cut off', [0x89, ...text('PNG'), 1, 0x49, 0x45, 0x4e, 0x44], '', false],
  ['a whole GIF', wholeGif, '', true],
  ['a GIF with more behind its end', [...wholeGif, 0, 13, 10], '', true],
  ['a GIF cut off', wholeGif.slice(0, -2), '', false],
  ['a whole WebP', riff(8, 16), '', true],
  ['a WebP cut off', riff(9, 16), '', false],
  ['a HEIC', [0, 0, 0, 1, ...text('ftypheic')], 'a.jpg', undefined],
  ['anything else', [1], '', undefined],
])('%s', (_, bytes, name, complete) => expect(isImageComplete(new Uint8Array(bytes), name)).toBe(complete))
