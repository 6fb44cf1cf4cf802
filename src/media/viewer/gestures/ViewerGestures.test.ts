/*
 * Plays whole touches through ViewerGestures with real zoom, strip and dismiss objects, and reads
 * the outcome from three TestMovables under the picture, the row of pages and the whole viewer.
 * Two times run apart: `now` only stamps the events and so decides speeds and rests, while the
 * ManualClock fires the long press and the single tap. A glide sets its target at once but counts
 * as running until a test calls arrive(). A thrown photo moves on only in play().
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { DismissDrag } from './DismissDrag.ts'
import { type Column, LongPictureZoom } from './LongPictureZoom.ts'
import { PageStrip, type Pages } from './PageStrip.ts'
import { type NextFrame, PictureZoom } from './PictureZoom.ts'
import { TestMovable } from './testMovable.ts'
import { ViewerGestures } from './ViewerGestures.ts'
import { atRest, type Point } from './zoom.ts'

const stage = { width: 400, height: 800 }

interface Options extends Partial<Omit<Pages, 'turn'>> {
  /** A picture of 400 x 4000 in a column. */
  long?: boolean
}

/** A viewer without a page: a photo that fills the width, the third of five. */
function open({ long = false, ...ends }: Options = {}) {
  const clock = new ManualClock()
  const [picture, row, whole] = [new TestMovable(), new TestMovable(), new TestMovable()]
  // The one frame that is waiting. Taking it back clears it, so a throw that a new finger catches
  // plays no further.
  let frame: ((time: number) => void) | undefined
  const frames: NextFrame = (run) => {
    frame = run
    return () => {
      frame = undefined
    }
  }
  /** Plays what was let go in motion until it rests. */
  const play = () => {
    // release() of the zoom counts from performance.now(), so the frames have to begin there too.
    for (let time = performance.now(); frame; time += 16) {
      const run = frame
      // Cleared before the step runs, because the step itself asks for the following frame; when
      // it asks for none, the loop ends.
      frame = undefined
      run(time)
    }
  }
  const column: Column = { scrollTop: 0, scrolls: true }
  const zoom = long ? new LongPictureZoom(picture, column) : new PictureZoom(picture, undefined, frames)
  zoom.lay(stage, { width: 400, height: long ? 4000 : 300 })
  const strip = new PageStrip(row)
  strip.width = stage.width
  let page = 3
  const turn = vi.fn((step: -1 | 1) => {
    page += step
    strip.show(page)
  })
  strip.show(page)
  strip.pages = { next: true, previous: true, ...ends, turn }
  const dismissed = vi.fn()
  const dismiss = new DismissDrag(whole, { dim: () => {}, alone: () => {}, dismiss: dismissed })
  const gestures = new ViewerGestures(strip, dismiss, clock)
  gestures.show(zoom)

  let now = 0
  /** Fingers go from one point to the next, `ms` apart. */
  const drag = (ways: Point[][], ms = 16) => {
    gestures.start(
      ways.map(([start]) => start!),
      now,
    )
    // Every way needs as many points as the first one, whose length sets the number of moves.
    for (let step = 1; step < ways[0]!.length; step++) {
      now += ms
      gestures.move(
        ways.map((way) => way[step]!),
        now,
      )
    }
  }
  // The wait moves only the event time: more than 100 ms take the speed away, but no timer fires.
  const release = (wait = 0) => {
    now += wait
    gestures.end([], now)
  }
  const tap = (x = 0, y = 0) => {
    drag([[{ x, y }]])
    release(30)
  }
  return {
    clock,
    gestures,
    zoom,
    picture,
    row,
    whole,
    column,
    turn,
    dismissed,
    drag,
    release,
    tap,
    play,
    page: () => page,
  }
}

/** Points from one place to another, in steps as a screen tells them. */
const way = (from: Point, dx: number, dy: number, steps = 10) =>
  Array.from({ length: steps + 1 }, (_, n) => ({
    x: from.x + (dx * n) / steps,
    y: from.y + (dy * n) / steps,
  }))
const middle = { x: 0, y: 0 }

/**
 * Each number is a finger's way from the middle, so pinch(50, 75) takes the distance from 100 to
 * 150.
 */
const pinch = (from: number, to: number) => [
  way({ x: -from, y: 0 }, from - to, 0),
  way({ x: from, y: 0 }, to - from, 0),
]

test('two fingers enlarge, up to six times; what is let go at all but its own size returns to it', () => {
  const { zoom, picture, drag, release } = open()
  drag(pinch(50, 75))
  release()
  expect(picture.at.scale).toBeCloseTo(1.5)
  // From 40 to 360 px is nine times 1.5, which the limit cuts to 6.
  drag(pinch(20, 180))
  expect(zoom.scale).toBe(6)
  release()
  // From 360 to 10 px would leave a sixth, so the floor of 0.6 holds.
  drag(pinch(180, 5))
  expect(zoom.scale).toBe(0.6)
  release()
  expect(picture.at).toBe(atRest)
  // The glide back from 0.6 to 1 is still running and hold() stops it at 0.8. Times 206 / 200 that
  // is 0.824, below the 1.05 beyond which a picture counts as enlarged.
  drag(pinch(100, 103))
  release()
  expect(picture.at).toBe(atRest)
})

test('a double tap enlarges around the finger, as far as the edges allow, and back', () => {
  const { picture, tap } = open()
  tap(100, 40)
  tap(104, 42)
  // Across, 104 - 104 * 2.5 is -156. Down, 300 px become 750, less than the stage's 800, so y
  // stays 0.
  expect(picture.at).toEqual({ scale: 2.5, x: -156, y: 0 })
  picture.arrive()
  tap(0, 0)
  tap(0, 0)
  expect(picture.at).toBe(atRest)
})

test('two taps that are long apart are none, also when a swipe came between them', async () => {
  const { clock, picture, drag, release, tap } = open()
  tap()
  // The start of this swipe takes the first tap out of waiting, and the next start forgets it, so
  // the tap after the swipe has none before it.
  drag([way(middle, 0, -80)])
  release()
  tap()
  // Longer than the 260 ms for which a tap waits for a second one.
  await clock.advance(300)
  tap()
  expect(picture.at).toBe(atRest)
})

test('an enlarged picture follows one finger and gives way at its edge; pages and closing wait', () => {
  const { zoom, picture, row, whole, drag, release, play } = open()
  zoom.zoomTo(2)
  // The zoom ignores drags and throws while it glides, so it has to arrive first.
  picture.arrive()
  // The first of the 11 moves only sets the origin; the other ten bring 10 px each.
  drag([way(middle, 110, 0, 11)])
  expect(picture.at.x).toBe(100)
  release(500)
  drag([way(middle, 220, 330, 11)])
  // From 100 the finger gets to 300, which is 100 px past the edge at 200; the rubber band shows
  // that as about 248.
  expect(picture.at.x).toBeGreaterThan(200)
  expect(picture.at.x).toBeLessThan(270)
  expect([row.at, whole.at]).toEqual([atRest, atRest])
  release()
  play()
  expect(picture.at).toEqual({ scale: 2, x: 200, y: 0 })
})

test('one swipe turns one page, and the next finger takes hold of pages on their way', async () => {
  const { clock, row, turn, drag, release, page } = open()
  drag([way(middle, -100, 0)])
  release()
  expect(turn).not.toHaveBeenCalled()
  // Touching the moving row completes the turn before the glide has arrived.
  drag([[middle]])
  expect(page()).toBe(4)
  expect(row.at.x).toBeGreaterThan(100)
  // However long it rests there, they go on.
  await clock.advance(600)
  // Catching moving pages set the mode to 'page', so the long press did nothing. The finger has
  // not moved either, so no further page is asked for.
  release(300)
  row.arrive()
  expect([page(), row.at.x]).toEqual([4, 0])
})

test('a slow short swipe returns; the last picture moves less than the finger', () => {
  const { row, turn, drag, release } = open({ next: false })
  drag([way(middle, -110, 0, 11)])
  // The swipe is recognised at 20 px, so 90 are followed, and 0.3 of those is 27.
  expect(row.at.x).toBeGreaterThan(-33)
  release()
  row.arrive()
  expect(row.at.x).toBe(0)
  drag([way(middle, 50, 0, 10)], 40)
  // 50 px miss the 60 that a swipe without speed needs.
  release(200)
  row.arrive()
  expect(turn).not.toHaveBeenCalled()
})

test('before the first picture, a swipe asks once for older ones', () => {
  const older = vi.fn()
  const { row, turn, drag, release } = open({ previous: false, older })
  drag([way(middle, 120, 0)])
  release()
  row.arrive()
  expect(older).toHaveBeenCalledTimes(1)
  expect([turn.mock.calls, row.at.x]).toEqual([[], 0])
})

test('pulled down far enough the viewer closes, else the picture comes back', () => {
  const { whole, dismissed, drag, release } = open()
  drag([way(middle, 10, 60)], 40)
  // 60 px are past the 40 from which speed counts, but the rest leaves no speed, and 110 are
  // needed without it.
  release(200)
  expect(whole.at).toBe(atRest)
  whole.arrive()
  drag([way(middle, 10, 130)], 40)
  // The pull is recognised at 13 px, so 117 are followed: 1 - 117 / 320 * 0.4 is about 0.85.
  expect(whole.at.scale).toBeLessThan(0.9)
  release(200)
  // Closing is reported only when the glide out has arrived.
  expect(dismissed).not.toHaveBeenCalled()
  whole.arrive()
  expect(dismissed).toHaveBeenCalledTimes(1)
})

test('a finger that stays still opens the actions; one that moves or leaves does not', async () => {
  const hold = vi.fn()
  const tapped = vi.fn()
  const { gestures, clock, drag, release, tap } = open()
  gestures.presses = { hold, tap: tapped }
  // 11 px are just beyond the 10 within which a finger counts as still, which ends the long press
  // and rules out a tap.
  drag([way(middle, 0, -11)])
  await clock.advance(600)
  release()
  tap()
  await clock.advance(259)
  expect(tapped).not.toHaveBeenCalled()
  await clock.advance(400)
  expect([hold.mock.calls.length, tapped.mock.calls.length]).toEqual([0, 1])
  // Some 5.7 px away still counts as still, so the press fires, and its release is no tap.
  drag([way(middle, 4, 4)])
  await clock.advance(500)
  release()
  await clock.advance(500)
  expect([hold.mock.calls.length, tapped.mock.calls.length]).toEqual([1, 1])
})

test('a long picture scrolls by itself and closes only from its top', () => {
  const { gestures, column, whole, drag, release } = open({ long: true })
  column.scrollTop = 900
  drag([way(middle, 0, 150)])
  // Once a touch scrolls, move() answers before it reads the time, so 999 has no effect.
  expect(gestures.move([{ x: 0, y: 160 }], 999)).toBe(false)
  release()
  expect(whole.at).toBe(atRest)
  // One px from the top still lets the viewer close.
  column.scrollTop = 1
  drag([way(middle, 0, 150)])
  expect(whole.at.y).toBeGreaterThan(100)
})

test('a double tap shows a long picture whole, and a second one the place that was tapped', () => {
  const { column, picture, tap } = open({ long: true })
  column.scrollTop = 1000
  tap()
  tap()
  expect(column.scrolls).toBe(false)
  // The stage's 800 px over the picture's 4000.
  expect(picture.at.scale).toBe(0.2)
  picture.arrive()
  tap(0, 100)
  tap(0, 100)
  picture.arrive()
  expect(column.scrolls).toBe(true)
  // 100 px below the middle of the whole picture are 500 px in its own size, which stay under the finger.
  expect(column.scrollTop).toBe(2000 + 500 - 400 - 100)
  expect(picture.at).toBe(atRest)
})

test('a turned screen keeps what was in view', () => {
  const wide = { width: 800, height: 400 }
  const { zoom, picture } = open()
  zoom.zoomTo(2, { x: -100, y: 0 })
  zoom.lay(wide, { width: 533, height: 400 })
  // The zoom left x at 100. Times 533 / 400 that is 133.25, and the new edge at (1066 - 800) / 2
  // cuts it to 133.
  expect(picture.at.x).toBeCloseTo(133, 0)
  const long = open({ long: true })
  long.column.scrollTop = 1000
  long.zoom.lay(wide, { width: 800, height: 8000 })
  expect(long.column.scrollTop).toBe(2000)
})
