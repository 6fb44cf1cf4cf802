/*
 * Drives NativePlayback with a manual clock and logs each push, flush and idle in order, then
 * checks the soft clipping curve on its own. Idle entries carry the milliseconds since the start.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { NativePlayback } from './NativePlayback.ts'
import { softClip } from './softClip.ts'

function playback(latencySeconds = 0.15) {
  const clock = new ManualClock(10_000)
  const told: string[] = []
  const player = new NativePlayback({
    clock,
    isLouder: true,
    onIdle: () => told.push(`idle ${clock.now() - 10_000}`),
    output: {
      latencySeconds,
      push: (samples) => told.push(`push ${samples.length}`),
      flush: () => told.push('flush'),
      close: () => {},
    },
    mirror: { play: () => {}, flush: () => {} },
  })
  return { clock, told, player, say: (loudness = 0.2) => player.play(new Float32Array(480).fill(loudness)) }
}

test('the phone’s output is reckoned to be heard after its latency, and idle 40 ms behind its end', async () => {
  const { clock, told, player, say } = playback()
  for (let n = 0; n < 5; n++) say()
  // The level is still 0, because the first sound is reckoned to start only 150 ms from now.
  expect([player.isPlaying(), player.level()]).toEqual([true, 0])
  await clock.advance(160)
  expect(player.level()).toBeCloseTo(0.3)
  await clock.advance(1000)
  // Five chunks of 480 samples last 100 ms, so they end at 150 + 100 = 250, and the margin makes
  // 290.
  expect(told.slice(5)).toEqual(['idle 290'])
  expect(player.isPlaying()).toBe(false)
})

test('an interruption ends playing at once and tells so, but only when something was still to be told', async () => {
  const { clock, told, player, say } = playback()
  player.flush()
  say()
  await clock.advance(180)
  // The chunk ended at 170 but idle isn't due before 210, so the flush at 180 reports it.
  expect(player.isPlaying()).toBe(false)
  player.flush()
  await clock.advance(1000)
  expect(told).toEqual(['flush', 'push 480', 'flush', 'idle 180'])
})

test.each([
  [0.2, 0.3],
  [-0.4, -0.6],
  [1, 0.9444],
  [-30, -0.98],
  [Number.NaN, 0],
])('a sample of %s is heard as %s', (sample, heard) => expect(softClip(sample)).toBeCloseTo(heard, 3))
