/*
 * Checks when a chunk of live sound starts and how bytes become samples, also where a chunk ends
 * in the middle of one.
 */
import { expect, test } from 'vitest'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { nextChunkStart } from './nextChunkStart.ts'
import { pcmChunkDecoder } from './pcmDecoder.ts'

test.each([
  ['the first one waits for those behind it', 10, 0, undefined, 10.15],
  ['one that follows in time starts where the last ends', 10, 10.5, undefined, 10.5],
  ['one that follows at the last moment waits again', 10, 10.02, undefined, 10.15],
  ['with a short lead', 10, 9, 0.02, 10.02],
])('a chunk: %s', (_, now, scheduledEnd, lead, start) =>
  expect(nextChunkStart(now, scheduledEnd, lead)).toBeCloseTo(start, 9),
)

test('a sample that is cut in two is heard once its other half is there, unless the rest was dropped', () => {
  const decoder = pcmChunkDecoder()
  const chunk = (...bytes: number[]) => bytesToBase64(Uint8Array.from(bytes))
  // The bytes 0 and 64 make 16384, which divided by 32768 is 0.5. The third byte waits.
  expect([...decoder.decode(chunk(0, 64, 0), 's16')]).toEqual([0.5])
  const floats = new Uint8Array(Float32Array.of(0.25, Number.NaN).buffer)
  expect([...decoder.decode(bytesToBase64(floats))]).toEqual([0.25, 0])
  // The waiting 0 and this 192 make -16384, so -0.5; the floats decoded in between didn't touch
  // it.
  expect([...decoder.decode(chunk(192), 's16')]).toEqual([-0.5])
  decoder.decode(chunk(7), 's16')
  decoder.reset()
  expect([...decoder.decode(chunk(0, 128), 's16')]).toEqual([-1])
})
