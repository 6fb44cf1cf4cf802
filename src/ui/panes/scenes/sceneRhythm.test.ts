/*
 * Runs a `SceneRhythm` on a clock moved by hand, so that plays can be checked to the millisecond.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { SceneRhythm } from './sceneRhythm.ts'

function scene() {
  const clock = new ManualClock()
  const start = clock.now()
  const plays: number[] = []
  // The rhythm reads `allowed` through a callback, so a test can change it midway.
  const it = { allowed: true, playing: false, clock, plays }
  const rhythm = new SceneRhythm(
    clock,
    () => it.allowed,
    (playing) => {
      it.playing = playing
      if (playing) plays.push(clock.now() - start)
    },
  )
  rhythm.restart()
  return { it, rhythm, clock, plays }
}

test('plays soon after it is shown, then after each rest', async () => {
  const { it, rhythm, clock, plays } = scene()
  await clock.advance(180)
  expect(plays).toEqual([180])

  // The input comes at 2000 and sets a timer for 10,000. The move at 7000 leaves that timer alone,
  // but when it fires only 3000 have passed in rest, so it waits 5000 more.
  await clock.advance(1820)
  rhythm.input()
  expect(it.playing).toBe(false)

  await clock.advance(5000)
  rhythm.moved()
  await clock.advance(7999)
  expect(plays).toEqual([180])
  await clock.advance(1)
  expect(plays).toEqual([180, 15_000])
})

test('rests without timers while it may not play', async () => {
  const { it, rhythm, clock, plays } = scene()
  // The first timer is already set; when due, it must stop without setting another.
  it.allowed = false
  await clock.advance(180)
  expect([plays, clock.pending]).toEqual([[], 0])

  it.allowed = true
  rhythm.restart()
  await clock.advance(180)
  expect(plays).toHaveLength(1)
  rhythm.stop()
  expect([it.playing, clock.pending]).toEqual([false, 0])
})
