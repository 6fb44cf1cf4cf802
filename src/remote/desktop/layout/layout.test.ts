/*
 * Checks the arithmetic of the layout with plain numbers and no page. `phone` supplies the
 * measures of a standing phone, which the tests alter and give to `arrangeView`, in some cases
 * with a snapshot taken before the keyboard opened. The remaining tests cover how a turn is told
 * from a keyboard, and how the picture follows the pointer while somebody types.
 */
import { expect, test, vi } from 'vitest'
import { followOffset, TypingPicture } from './TypingPicture.ts'
import { arrangeView, type ScreenFacts, takeSnapshot, type ViewMeasures } from './viewLayout.ts'
import { liesNow } from './WindowWatch.ts'

const noInsets = { top: 0, right: 0, bottom: 0, left: 0 }

/**
 * The stage is what the header leaves, 800 - 52 = 748. Changes replace whole members, so whoever
 * passes `window` has to pass all of it.
 */
function phone(changes: Partial<ViewMeasures> = {}, screen: ScreenFacts = {}): ViewMeasures {
  return {
    screen,
    window: {
      width: 400,
      height: 800,
      visual: { height: 800, top: 0 },
      screenHeight: 800,
      insets: noInsets,
      landscape: false,
    },
    full: { width: 400, height: 800 },
    stage: { width: 400, height: 748 },
    headerHeight: 52,
    keyboardOpen: false,
    snapshot: undefined,
    aspect: 2,
    ...changes,
  }
}

const lying = { ...phone().window, width: 800, height: 400, visual: { height: 400, top: 0 }, landscape: true }

// Without a native viewport the full height is the remembered 800: 800 - 300 leaves 500, and 800 -
// 900 is held at 0.
test.each([
  ['leaves the rest', 300, { width: 400, height: 500, top: 0 }],
  ['can be higher than the window', 900, { width: 400, height: 0, top: 0 }],
])('a keyboard that the system reports %s', (_, nativeKeyboardOverlap, visible) => {
  expect(arrangeView(phone({}, { nativeKeyboardOverlap })).visible).toEqual(visible)
})

test('the picture keeps its size while the keyboard comes and goes', () => {
  const before = phone()
  const snapshot = takeSnapshot(before)
  const { video } = arrangeView(before)
  expect(video).toEqual({ width: 400, height: 200 })
  // Only the visual height shrinks, as with a keyboard that lies over the page.
  const lower = { ...before.window, visual: { height: 500, top: 0 } }
  const small = { width: 300, height: 100 }
  // The small stage doesn't count while a snapshot holds: the picture still fits 400 x 748. The
  // keyboard's height is 800 - 500, and the key keeps the snapshot's 800, so it doesn't change as
  // the keyboard slides.
  const open = arrangeView({ ...before, keyboardOpen: true, snapshot, window: lower, stage: small })
  expect(open).toMatchObject({ video, imeHeight: 300, geometryChanged: false, layoutKey: '400/800/0/false' })
  // The panel is shut but 500 is still below the snapshot's 800, so the old stage goes on deciding
  // the size.
  const closing = arrangeView({ ...before, snapshot, window: lower, stage: small })
  expect(closing).toMatchObject({ video, closing: true, imeHeight: 0 })
  expect(arrangeView({ ...before, snapshot })).toMatchObject({ closing: false })
})

test('a phone that is turned while somebody types gets a picture of its new shape', () => {
  const snapshot = takeSnapshot(phone())
  const window = { ...lying, screenHeight: 400, visual: { height: 150, top: 0 } }
  // The snapshot's stage no longer fits. The new height is 800 + 400 - 800 = 400, with no header
  // taken off in landscape, which gives 800 x 400. The keyboard is measured against the window
  // instead: 400 - 150 = 250.
  const turned = arrangeView(
    phone({ window, keyboardOpen: true, snapshot, stage: { width: 800, height: 104 } }),
  )
  expect(turned).toMatchObject({
    geometryChanged: true,
    video: { width: 800, height: 400 },
    imeHeight: 250,
    layoutKey: '800/400/0/true',
  })
})

test('a scene that lies on a standing phone swaps its sides and turns the insets', () => {
  const safeAreaInsets = { top: 40, right: 1, bottom: 30, left: 2 }
  // The window still stands; only the scene lies. Its left side is the phone's top, so the 40
  // moves there.
  expect(arrangeView(phone({}, { displayRotation: 90, safeAreaInsets }))).toMatchObject({
    landscape: true,
    scene: { width: 800, height: 400 },
    insets: { top: 1, right: 30, bottom: 2, left: 40 },
  })
})

// The header starts from 8 at the top and 12 at the sides, and keeps 4 from what covers it: 90 + 4
// = 94 on the left, 400 - 300 + 4 = 104 on the right, 40 + 4 = 44 below. An area that ends at 0
// has no height left after clipping and is dropped.
test.each([
  ['a corner moves it aside', { x: 0, y: 0, width: 90, height: 40 }, { top: 8, left: 94, right: 12 }],
  ['so does the other', { x: 300, y: 0, width: 100, height: 40 }, { top: 8, left: 12, right: 104 }],
  [
    'more than half the screen moves it down',
    { x: 0, y: 0, width: 210, height: 40 },
    { top: 44, left: 12, right: 12 },
  ],
  ['what lies outside does not', { x: 0, y: -40, width: 400, height: 40 }, { top: 8, left: 12, right: 12 }],
])('the header and what covers the screen: %s', (_, area, header) => {
  const layout = arrangeView(phone({}, { immersiveCanvas: true, occlusions: [area] }))
  expect(layout.header).toEqual(header)
})

// The column of 183 stands at (800 - 183) / 2 = 308.5, or at (300 - 183) / 2 = 58.5 when the stage
// above the keys is 300 high. Beside keys, 800 - 500 is added to the margin of 12. Below a broad
// area it goes to 350 + 4 = 354; if that passes the last place, 800 - 183 - 4 = 613, it goes
// above, to 300 - 183 - 4 = 113. A narrow area pushes it left, to 400 - 350 + 4 = 54.
test.each<[string, Partial<ViewMeasures>, ScreenFacts, object]>([
  ['stands in the middle', {}, {}, { top: 308.5, right: 12, width: 52, height: 183, compact: false }],
  [
    'has two columns in a low window',
    { window: { ...lying, visual: { height: 251, top: 0 } } },
    {},
    { top: 79, width: 101, height: 93, compact: true },
  ],
  ['and one from 252 px', { window: { ...lying, visual: { height: 252, top: 0 } } }, {}, { compact: false }],
  [
    'stays above the keys',
    { keyboardOpen: true, stage: { width: 400, height: 300 } },
    {},
    { aboveKeys: true, top: 58.5 },
  ],
  [
    'stands beside keys that are a column',
    { keyboardOpen: true, stage: { width: 500, height: 400 } },
    { displayRotation: 90 },
    { aboveKeys: false, right: 312 },
  ],
  [
    'goes below what is broad',
    {},
    { occlusions: [{ x: 0, y: 300, width: 400, height: 50 }] },
    { top: 354, right: 12 },
  ],
  [
    'or above it when there is no room',
    {},
    { occlusions: [{ x: 0, y: 300, width: 400, height: 400 }] },
    { top: 113 },
  ],
  [
    'and left of what is narrow',
    {},
    { occlusions: [{ x: 350, y: 300, width: 50, height: 50 }] },
    { top: 308.5, right: 54 },
  ],
])('the toolbar %s', (_, changes, screen, toolbar) => {
  expect(arrangeView(phone(changes, screen)).toolbar).toMatchObject(toolbar)
})

// Up to 40 px of new width still pass for a keyboard while somebody types.
test.each([
  ['a keyboard turns nothing', 30, true, false],
  ['a turn does, whoever types', 41, true, true],
  ['any change does while nobody types', 30, false, true],
])('%s', (_, wider, typing, landscape) => {
  const before = { width: 400, landscape: false }
  // Each new width exceeds the height of 300, so a result of false can only come from the earlier
  // look.
  expect(liesNow({ width: 400 + wider, height: 300 }, before, typing)).toBe(landscape)
})

test('the pointer stays in sight until somebody moves the picture; closing puts it back', () => {
  const picture = { cursor: { x: 1, y: 0 }, transform: { scale: 1, x: 5, y: 0 } }
  const show = vi.fn()
  const typing = new TypingPicture(picture, show)
  // Reads the transform anew at each call, because taking over replaces the object.
  const offset = () =>
    followOffset(
      typing.snapshot(),
      picture.transform,
      picture.cursor,
      { width: 400, height: 200 },
      { width: 400, height: 100 },
    )
  expect(offset()).toEqual({ x: 0, y: 0 })
  typing.open()
  // The pointer is at the top edge, so the picture moves down by 0.5 * (200 - 100) = 50. Sideways
  // nothing is cut off, and -0.5 * 0 gives -0.
  expect(offset()).toEqual({ x: -0, y: 50 })
  typing.takeOver(offset())
  // Ignored, since the picture already counts as moved by hand; otherwise the offset would be
  // added twice.
  typing.takeOver({ x: 9, y: 9 })
  expect(show.mock.lastCall).toEqual([{ scale: 1, x: 5, y: 50 }])
  // The 50 is now part of the transform, so following has to stop.
  expect(offset()).toEqual({ x: 0, y: 0 })
  typing.close(false)
  expect(picture.transform).toEqual({ scale: 1, x: 5, y: 0 })
  typing.open()
  picture.transform = { scale: 2, x: 0, y: 0 }
  // After a turn the remembered transform is dropped and the one set meanwhile stays.
  typing.close(true)
  expect(picture.transform).toEqual({ scale: 2, x: 0, y: 0 })
})
