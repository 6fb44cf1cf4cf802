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
  ['a bar comes', { width: 390, height: 740 }, 0, 792],
  ['the window gets shorter', { width: 390, height: 700 }, 0, 700],
  ['the keyboard comes', { width: 390, height: 450 }, 340, 450],
  ['the keyboard grows by a bar', { width: 390, height: 750 }, 300, 750],
  ['the phone is turned', { width: 844, height: 740 }, 0, 740],
  ['a bar goes', { width: 390, height: 820 }, 0, 820],
])('when %s the stage is as high as it should be', (_, measured, keyboard, height) => {
  expect(measuredStage({ width: 390, height: 792 }, measured, keyboard).height).toBe(height)
})
