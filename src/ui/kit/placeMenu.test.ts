import { expect, test } from 'vitest'
import { placeMenu } from './placeMenu.ts'

const screen = { width: 390, height: 844, insets: { top: 47, right: 0, bottom: 34, left: 0 } }
const menu = { width: 208, height: 200 }
const button = (left: number, top: number) => ({ left, top, right: left + 44, bottom: top + 44 })

test.each([
  ['at the right of a header it hangs from the button, flush right', button(340, 50), { left: 174, top: 98 }],
  ['at the left it is flush left', button(20, 50), { left: 20, top: 98 }],
  ['low on the page it stands above', button(340, 700), { left: 174, top: 496 }],
  ['at the very edge it keeps clear of it', button(0, 50), { left: 8, top: 98 }],
])('%s', (_, anchor, place) => expect(placeMenu(anchor, menu, screen)).toEqual(place))

test('a menu as high as the screen starts below the status bar', () => {
  expect(placeMenu(button(20, 400), { width: 208, height: 760 }, screen).top).toBe(55)
})
