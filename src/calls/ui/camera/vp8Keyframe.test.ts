/*
 * Builds tiny WebP files by hand to check that the key frame is found, and that unfit input
 * throws.
 */
import { expect, test } from 'vitest'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { vp8KeyframeFromWebp } from './vp8Keyframe.ts'

const ascii = (text: string) => [...text].map((letter) => letter.charCodeAt(0))
/**
 * Data of odd length gets a padding byte that the length leaves out: 11 bytes are followed by one
 * zero. Only the lowest length byte is filled, enough for up to 255.
 */
const chunk = (tag: string, data: readonly number[]) => [
  ...ascii(tag),
  ...[data.length, 0, 0, 0],
  ...data,
  ...(data.length % 2 ? [0] : []),
]
const webp = (...chunks: number[][]) =>
  bytesToBase64(new Uint8Array([...ascii('RIFF'), 0, 0, 0, 0, ...ascii('WEBP'), ...chunks.flat()]))

const keyframe = [0x10, 2, 3, 0x9d, 0x01, 0x2a, 16, 0, 16, 0, 7]
const found = bytesToBase64(new Uint8Array(keyframe))

test.each([
  ['is the chunk of a plain picture', webp(chunk('VP8 ', keyframe))],
  ['follows others, also one of an odd length', webp(chunk('VP8X', [1, 2, 3]), chunk('VP8 ', keyframe))],
])('a key frame %s', (_, picture) => expect(vp8KeyframeFromWebp(picture)).toBe(found))

// The cut-off chunk loses its padding and five data bytes while its header still claims 11.
test.each([
  ['a picture without loss', webp(chunk('VP8L', keyframe))],
  ['a frame that builds on another', webp(chunk('VP8 ', [0x11, ...keyframe.slice(1)]))],
  ['a chunk that is cut off', webp([...chunk('VP8 ', keyframe).slice(0, -6)])],
  ['another kind of file', bytesToBase64(new Uint8Array(ascii('GIF89a')))],
  ['nothing', ''],
])('%s has none', (_, picture) => {
  expect(() => vp8KeyframeFromWebp(picture)).toThrow('Invalid VP8 keyframe')
})
