import { expect, test } from 'vitest'
import { isLightColor, parseCssColor } from './cssColor.ts'

test.each([
  ['#FfF', [255, 255, 255]],
  [' #1a1714 ', [26, 23, 20]],
  ['rgba(300, 2, 10.6, .5)', [255, 2, 11]],
  ['rgb(1 2 3 / 40%)', [1, 2, 3]],
  ['#ffff', undefined],
  ['red', undefined],
  ['rgb(-2, 0, 0)', undefined],
  ['rgb(1.2.3, 0, 0)', undefined],
])('%j is the colour %j', (text, color) => expect(parseCssColor(text)).toEqual(color))

test.each([
  ['#f6f3ef', true],
  ['#1a1714', false],
  ['#b3b3b3', true],
  ['#b2b2b2', false],
  ['red', false],
])('%s takes dark icons: %s', (text, isLight) => expect(isLightColor(text)).toBe(isLight))
