/*
 * Feeds `pixelCount` the hand-made beginnings of picture files and compares the product of width
 * and height.
 */
import { expect, test } from 'vitest'
import { pixelCount } from './pixelCount.ts'

/**
 * A string gives one byte per character, so its characters must not go beyond \xff.
 */
const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(
    parts.flatMap((part) => (typeof part === 'string' ? [...part].map((c) => c.charCodeAt(0)) : part)),
  )

/**
 * 100 x 50, low byte first. The flags 0x80 announce a colour table of 3 * 2 = 6 bytes, here 1 to
 * 6, which must be skipped.
 */
const gifScreen = ['GIF89a', [100, 0, 50, 0, 0x80, 0, 0, 1, 2, 3, 4, 5, 6]] as const

// The first JPEG hides 0xff 0xc0 inside a segment of length 4, which must not be taken for a
// frame. The BMP has the height -10, hence the absolute value.
test.each<[string, Uint8Array, number | undefined]>([
  ['PNG', bytes('\x89PNG\r\n\x1a\n', [0, 0, 0, 13], 'IHDR', [0, 0, 0x4e, 0x20, 0, 0, 0x4e, 0x20]), 4e8],
  [
    'JPEG, behind what describes it',
    bytes([0xff, 0xd8, 0xff, 0xe1, 0, 4, 0xff, 0xc0, 0xff, 0xc2, 0, 17, 8, 1, 0, 2, 0]),
    256 * 512,
  ],
  ['JPEG, cut off', bytes([0xff, 0xd8, 0xff, 0xe1, 9, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11]), undefined],
  ['GIF', bytes(gifScreen[0], [...gifScreen[1]], [0x3b]), 5000],
  [
    'GIF whose first frame is larger',
    bytes(gifScreen[0], [...gifScreen[1]], [0x21, 0xf9, 2, 0, 0, 0, 0x2c, 0, 0, 0, 0, 0, 1, 0, 1]),
    65536,
  ],
  ['BMP, upside down', bytes('BM', Array(12).fill(0), [40, 0, 0, 0, 10, 0, 0, 0, 0xf6, 255, 255, 255]), 100],
  ['WebP', bytes('RIFF....WEBPVP8 ....', [0, 0, 0, 0x9d, 1, 0x2a, 16, 0, 8, 0]), 128],
  ['WebP without loss', bytes('RIFF....WEBPVP8L....', [0x2f, 15, 0xc0, 1, 0]), 128],
  ['WebP with more', bytes('RIFF....WEBPVP8X....', [0, 0, 0, 0, 15, 0, 0, 7, 0, 0, 0]), 128],
  ['AVIF', bytes('....ftypavif....ispe', [0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 2]), 512],
  ['TIFF', bytes('II*\0............'), Number.POSITIVE_INFINITY],
  ['no picture', bytes('Hello, this is a text'), undefined],
])('%s', (_, start, pixels) => expect(pixelCount(start)).toBe(pixels))
