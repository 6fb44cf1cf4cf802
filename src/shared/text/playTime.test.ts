/*
 * Checks both clock forms side by side: 59,500 ms round up to a minute, and negative or infinite
 * lengths become zero.
 */
import { expect, test } from 'vitest'
import { formatMediaDuration, formatPlayTime } from './playTime.ts'

test.each([
  [59_500, '1:00', '1:00'],
  [3_725_000, '62:05', '1:02:05'],
  [-3000, '0:00', '0:00'],
  [Number.POSITIVE_INFINITY, '0:00', '0:00'],
])('%d ms of a sound are %s, of a video %s', (ms, sound, video) => {
  expect([formatPlayTime(ms), formatMediaDuration(ms)]).toEqual([sound, video])
})
