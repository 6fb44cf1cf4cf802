/*
 * Checks how drawer and keyboard change places, by reading the page's `--kb` and its number of
 * animations after each step.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { setKeyboardState } from '#ui/keyboard.ts'
import { placeDrawer } from './placeDrawer.ts'
import { StickerDrawer } from './StickerDrawer.ts'

const rememberedHeight = 336

test('the drawer takes the place of a keyboard without a move, and slides where there was none', () => {
  const page = document.body.appendChild(document.createElement('div'))
  const drawer = new StickerDrawer(new ManualClock(), () => true)
  const end = placeDrawer({ drawer, page, above: () => [page], onResize: () => {} })
  const view = () => [page.style.getPropertyValue('--kb'), page.getAnimations().length]

  // The window is smaller by the keyboard, and grows when that goes.
  setKeyboardState({ open: true, liveHeight: rememberedHeight, rememberedHeight })
  drawer.openStickerDrawer()
  // The keyboard already takes 336 px, as much as the drawer needs, so 0 are left to add.
  expect(view()).toEqual(['0px', 0])
  setKeyboardState({ open: false, liveHeight: 0, rememberedHeight })
  // Nothing is taken any more, so the page itself keeps the 336 px clear.
  expect(view()).toEqual(['336px', 0])

  // Now there is a way to go, from 336 to 0, hence one animation.
  drawer.close()
  expect(view()).toEqual(['', 1])
  end()
  page.remove()
})
