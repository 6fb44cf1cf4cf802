/*
 * Checks that a list of loudness values, whatever its length, is fitted to 64 bars, and that an
 * empty list or a plain string gives undefined.
 */
import { expect, test } from 'vitest'
import { resampleWaveform } from './waveform.ts'

const numbers = (length: number) => Array.from({ length }, (_, i) => i)

test('a recording gets one value for each bar', () => {
  expect(resampleWaveform(numbers(64))).toEqual(numbers(64))
  expect(resampleWaveform(numbers(128).map((value) => value - (value % 2)))).toEqual(
    numbers(64).map((bar) => 2 * bar),
  )
  const few = resampleWaveform(numbers(10))!
  expect([few.length, few.filter((value) => value === 4).length, few.at(-1)]).toEqual([64, 6, 9])
  // Four values cover 16 bars each, so bars 0, 16, 32 and 48 show one apiece.
  expect(resampleWaveform(['x', 300, -5, 7.4])?.filter((_, bar) => bar % 16 === 0)).toEqual([0, 255, 0, 7])
  expect([resampleWaveform([]), resampleWaveform('x')]).toEqual([undefined, undefined])
})
