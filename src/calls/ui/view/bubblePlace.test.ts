/*
 * Checks `placeBubble` with plain numbers, so no page has to be laid out.
 */
import { expect, test } from 'vitest'
import { type Bar, placeBubble, type SeenWindow } from './bubblePlace.ts'

const phone = { width: 390, height: 844, seenRight: 390, seenBottom: 844, safeRight: 0 }
const tablet = { ...phone, width: 1024, height: 768, seenRight: 1024, seenBottom: 768 }
/**
 * By default a bar ends at 378, well inside the bubble's column, which starts at 390 - 20 - 100 =
 * 270 on the phone.
 */
const bar = (top: number, right = 378, height = 52): Bar => ({
  top,
  right,
  height,
  bottom: top + height,
  width: 366,
})

// A bar at 768 gives 844 - 768 + 16 = 92. The one at 40 would give 820 and is capped at 844 - 150
// = 694. On the tablet the column starts at 904, so a bar that ends at 380 doesn't count.
test.each<[string, Partial<SeenWindow>, Bar[], { right: number; bottom: number }]>([
  ['near the corner of an empty page', {}, [], { right: 20, bottom: 24 }],
  ['above the composer', {}, [bar(768)], { right: 20, bottom: 92 }],
  ['above the higher one of two bars', {}, [bar(776), bar(700)], { right: 20, bottom: 160 }],
  ['above the keyboard', { seenBottom: 500 }, [], { right: 20, bottom: 360 }],
  [
    'above the composer that stands on the keyboard',
    { seenBottom: 500 },
    [bar(440)],
    { right: 20, bottom: 420 },
  ],
  ['still in the window, however high the composer', {}, [bar(40, 378, 700)], { right: 20, bottom: 694 }],
  ['beside the phone’s rounded edge', { safeRight: 30 }, [], { right: 50, bottom: 24 }],
  ['where a hidden page has its bar', {}, [{ ...bar(768), width: 0 }], { right: 20, bottom: 24 }],
  ['where a bar at the top is none of its business', {}, [bar(20)], { right: 20, bottom: 24 }],
  ['right of a composer in the left column', tablet, [bar(692, 380)], { right: 20, bottom: 24 }],
])('the bubble stands %s', (_, window, bars, place) => {
  expect(placeBubble({ ...phone, ...window }, bars)).toEqual(place)
})
