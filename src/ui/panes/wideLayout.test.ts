/*
 * Feeds series of window readings through `nextLayout` and checks whether the last state has room
 * for two columns.
 */
import { expect, test } from 'vitest'
import { firstLayout, isWide, type LayoutReading, nextLayout } from './wideLayout.ts'

const sized = (width: number, height: number, more: Partial<LayoutReading> = {}): LayoutReading => ({
  width,
  height,
  orientation: '0',
  fieldFocused: false,
  ...more,
})
const typing = { fieldFocused: true }

// After 700 a focused 400 keeps the height at 700, and so does an unfocused 450 that follows,
// because the state is still held. Without focus 400 counts as it is, below the required 500.
test.each<[string, LayoutReading[], boolean]>([
  ['639 px are one column', [sized(639, 800)], false],
  ['640 x 500 are two', [sized(640, 500)], true],
  ['499 px of height are too low', [sized(900, 499)], false],
  ['a keyboard over a focused field changes nothing', [sized(1000, 700), sized(1000, 400, typing)], true],
  [
    'nor does the field losing focus before the keyboard has gone',
    [sized(1000, 700), sized(1000, 400, typing), sized(1000, 450)],
    true,
  ],
  ['a window made lower is lower', [sized(1000, 700), sized(1000, 400)], false],
  [
    'once the keyboard has gone the window can be made lower',
    [sized(1000, 700), sized(1000, 400, typing), sized(1000, 700), sized(1000, 400)],
    false,
  ],
  [
    'a turned screen is judged anew, even while typing',
    [sized(1000, 700), sized(1000, 400, { ...typing, orientation: '90' })],
    false,
  ],
])('%s', (_, readings, wide) => {
  // Each reading is judged against the state before it, so their order matters.
  expect(isWide(readings.reduce(nextLayout, firstLayout))).toBe(wide)
})
