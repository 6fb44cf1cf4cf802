/*
 * Checks the arithmetic that gives a page its drawn size, keeps a measured stage steady and lays
 * the page on it. The numbers run through the functions in the order of their results: a fitted
 * size goes on to placeOnStage, and each measured stage is the input of the next measurement.
 */
import { expect, test } from 'vitest'
import { fitCanvasToStage, measuredStage, miniAppCanvasSize, placeOnStage } from './canvas.ts'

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

const [upright, lying] = [
  { width: 360, height: 640 },
  { width: 640, height: 360 },
]

// A third number is the tallest height seen at this width; without it the stage counts as its own
// tallest. A keyboard leaves 390 by 300, and 390 is below 792, so the page is still cut to shape:
// 360 * 300 / 390 gives 277. In the window of 1280 by 720 the scale is 720 / 640 = 1.125, the page
// 405 wide, and half of the 875 left over rounds to 438.
test.each([
  ['fills a phone', upright, [390, 792], { width: 360, height: 731 }, '0px 0px'],
  ['fills what a keyboard leaves of it', upright, [390, 300, 792], { width: 360, height: 277 }, '0px 0px'],
  ['stands whole in the middle of a wide window', upright, [1280, 720], upright, '438px 0px'],
  ['fills that if it lies', lying, [1280, 640], { width: 640, height: 320 }, '0px 0px'],
])('a page %s', (_, canvas, [width = 0, height = 0, tallest = height], fitted, translate) => {
  const stage = { width, height, tallest }
  expect(fitCanvasToStage(canvas, stage)).toEqual(fitted)
  expect(placeOnStage(fitted, stage).translate).toBe(translate)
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
  // Each row starts at 390 by 792 and feeds every result back in. By and by, 750 is 42 short of
  // 792 and stays 792, but 700 and 650 are still compared with 792, not with the last height, and
  // so they count.
  let stage = measuredStage(undefined, { width: 390, height: 792 }, barHeight)
  for (const [width = 0, height = 0] of sizes) stage = measuredStage(stage, { width, height }, barHeight)
  expect(stage.height).toBe(height)
})
