/*
 * Checks the position of a 208 by 200 menu on a 390 by 844 screen, where the vertical range is 59
 * to 598. The low button gives 744 + 5 = 749, past 598, so the menu goes to 700 - 5 - 200 = 495.
 */
import { expect, test } from 'vitest'
import { placeMenu } from './placeMenu.ts'

const screen = {
  left: 0,
  top: 0,
  width: 390,
  height: 844,
  insets: { top: 47, right: 0, bottom: 34, left: 0 },
}
const menu = { width: 208, height: 200 }
const button = (left: number, top: number) => ({ left, top, right: left + 44, bottom: top + 44 })

test.each([
  ['it hangs from the button, flush with its right side', button(330, 50), { left: 166, top: 99 }],
  ['low on the page it stands above', button(330, 700), { left: 166, top: 495 }],
  ['at the left it keeps clear of the edge', button(0, 50), { left: 12, top: 99 }],
])('%s', (_, anchor, place) => expect(placeMenu(anchor, menu, screen)).toEqual(place))

test('a menu as high as the screen starts below the status bar', () => {
  expect(placeMenu(button(20, 400), { width: 208, height: 760 }, screen).top).toBe(59)
})

// The shorter view lowers the limit to 400 - 0 - 12 - 200 = 188, and 384 + 5 = 389 is past it, so
// the top becomes 340 - 5 - 200 = 135.
test('with the keyboard open it stands above that', () => {
  const view = { ...screen, height: 400, insets: { ...screen.insets, bottom: 0 } }
  expect(placeMenu(button(330, 340), menu, view).top).toBe(135)
})
