/*
 * Checks the arithmetic of zoom.ts on bare numbers: edges, the give beyond them, throws and
 * zooming around a point. fly() feeds flingStep its own position and speed until it reports done.
 */
import { expect, test } from 'vitest'
import { flingStep, panBounds, pullAt, rubberBand, zoomAroundPoint } from './zoom.ts'

test('a picture can be moved until its edge meets the edge of the view', () => {
  // Across, (800 - 400) / 2 is 200; down, 600 px fit into 800, so nothing can move.
  expect(panBounds(400, 300, 400, 800, 2)).toEqual({ minX: -200, maxX: 200, minY: 0, maxY: 0 })
})

test('100 px beyond the edge of 400 show as some 48, and a finger finds its way back from there', () => {
  const shown = rubberBand(300, -200, 200, 400) - 200
  expect(shown).toBeCloseTo(48.35, 1)
  // Values beyond, on and within the edges: pullAt has to undo rubberBand, or a grabbed picture
  // would jump.
  for (const pulled of [-900, -201, 0, 200, 200.5, 480]) {
    expect(pullAt(rubberBand(pulled, -200, 200, 400), -200, 200, 400)).toBeCloseTo(pulled, 6)
  }
})

/** Lets it fly at 60 frames a second. */
function fly(pos: number, v: number, min: number, max: number) {
  let now = { pos, v, done: false }
  let furthest = pos
  // The cap ends a throw that would never rest.
  for (let frame = 0; frame < 600 && !now.done; frame++) {
    now = flingStep(now.pos, now.v, 16, min, max)
    furthest = Math.max(furthest, now.pos)
  }
  return { ...now, furthest }
}

test('a thrown picture comes to rest; past its edge it turns back to it', () => {
  const free = fly(0, 1, -1000, 1000)
  expect(free).toMatchObject({ v: 0, done: true })
  expect(free.pos).toBeGreaterThan(200)
  expect(fly(0, 3, -100, 100)).toEqual({ pos: 100, v: 0, done: true, furthest: 124 })
  expect(fly(-180, 2, -100, 100).pos).toBe(-100)
})

test('what lies under the fingers stays there', () => {
  const { x, y } = zoomAroundPoint(10, -20, 1.5, 80, 40, 3)
  // The spot of the picture under the finger, in its own px: (80 - 10) / 1.5 is 46.7 before and
  // (80 + 60) / 3 after.
  const under = (at: { x: number; y: number }, scale: number) => [(80 - at.x) / scale, (40 - at.y) / scale]
  expect(under({ x, y }, 3)).toEqual(under({ x: 10, y: -20 }, 1.5))
})
