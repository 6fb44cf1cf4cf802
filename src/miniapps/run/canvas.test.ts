import { expect, test } from 'vitest'
import { fitCanvasToStage, measuredStage, miniAppCanvasSize, scaleCanvasToStage } from './canvas.ts'

test.each([
  ['upright', { shortSide: 360, longSide: 640 }, 'portrait', { width: 360, height: 640 }],
  ['lying', { shortSide: 360, longSide: 640 }, 'landscape', { width: 640, height: 360 }],
  ['too small', { shortSide: 239, longSide: 640 }, 'portrait', undefined],
  ['too large', { shortSide: 360, longSide: 2049 }, 'portrait', undefined],
  ['swapped', { shortSide: 640, longSide: 360 }, 'portrait', undefined],
  ['unknown', undefined, 'portrait', undefined],
] as const)('a canvas that is %s', (_, canvas, orientation, size) => {
  expect(miniAppCanvasSize(canvas, orientation)).toEqual(size)
})

test('a page keeps its width, takes the stage’s shape and is scaled to fill it', () => {
  const stage = { width: 390, height: 792 }
  const fitted = fitCanvasToStage({ width: 360, height: 640 }, stage)
  expect(fitted).toEqual({ width: 360, height: 731 })
  expect(scaleCanvasToStage(fitted, stage)).toBeCloseTo(390 / 360, 2)
})

test.each([
  ['a bar comes', 60, [[390, 740]], 792],
  ['the window gets shorter', 60, [[390, 700]], 700],
  [
    'the window gets shorter by and by',
    60,
    [
      [390, 750],
      [390, 700],
      [390, 650],
    ],
    650,
  ],
  [
    'the window grows again',
    60,
    [
      [390, 600],
      [390, 640],
    ],
    640,
  ],
  ['a window without bars gets a little shorter', 0, [[390, 750]], 750],
  ['the phone is turned', 60, [[844, 740]], 740],
  ['a bar goes', 60, [[390, 820]], 820],
])('when %s the stage is as high as it should be', (_, barHeight, sizes, height) => {
  let stage = measuredStage(undefined, { width: 390, height: 792 }, barHeight)
  for (const [width = 0, height = 0] of sizes) stage = measuredStage(stage, { width, height }, barHeight)
  expect(stage.height).toBe(height)
})
