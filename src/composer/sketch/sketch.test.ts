/*
 * Checks the parts of the sketch that need no screen: changing formats, the limits and steps of
 * the history, breaking lines, and placing and sizing text. Widths come from the estimating
 * measure instead of a real font, so the expected numbers are the same on any machine. They follow
 * from an empty sketch of 1280 by 720.
 */
import { describe, expect, test } from 'vitest'
import { SketchHistory } from './document/SketchHistory.ts'
import {
  emptySketch,
  replaceSketchShape,
  resizeSketch,
  type SketchDocument,
  type SketchShape,
  type SketchText,
} from './document/sketchDocument.ts'
import { breakSketchLines } from './text/breakSketchLines.ts'
import {
  formatPx,
  estimateSketchTextWidth as measure,
  sketchSizeToSlider,
  sketchSliderToSize,
} from './text/sketchFont.ts'
import { fitSketchFontSize, placeSketchText } from './text/sketchLayout.ts'

const text = (more: Partial<SketchText> = {}): SketchText => ({
  kind: 'text',
  color: '#111111',
  x: 40,
  y: 40,
  text: '店',
  size: 100,
  ...more,
})
const pen = (count: number): SketchShape => ({
  kind: 'pen',
  color: '#111111',
  width: 4,
  points: Array.from({ length: count }, () => ({ x: 300.1, y: 7 })),
})

// Fitting 1280 by 720 into 720 by 1280 scales by 0.5625 and leaves 437.5 above, so y = 2 becomes
// 1.125 + 437.5 = 438.625. Coming back must give the very same numbers, which scaling again
// couldn't: it would shrink the shapes once more.
test('a drawing comes back unchanged from another format, unless it was changed there', () => {
  const shapes: SketchShape[] = [
    pen(2),
    text(),
    { kind: 'rect', color: 'red', width: 3, x: 1, y: 2, x2: 3, y2: 4 },
  ]
  const drawn: SketchDocument = { ...emptySketch, shapes }
  const portrait = resizeSketch(drawn, { width: 720, height: 1280 })
  expect(portrait.shapes[2]).toMatchObject({ x: 0.5625, y: 438.625, width: 1.6875 })
  const back = resizeSketch(resizeSketch(portrait, { width: 1024, height: 1024 }), emptySketch)
  expect(back.shapes).toEqual(shapes)

  // Without a new shape, the one at this index is removed and the rectangle moves up to 1. After
  // that change the portrait is what counts, so its width is scaled twice.
  const edited = replaceSketchShape(portrait, 0)
  expect(resizeSketch(edited, emptySketch).shapes[1]).toMatchObject({ width: 3 * 0.5625 ** 2 })
})

// Each case is one over its limit: 300 shapes, 6000 points, 2000 letters. The history first takes
// a sketch with exactly 6000 points, and that one must still be current after the refusal.
test.each([
  ['shapes', { ...emptySketch, shapes: Array.from({ length: 301 }, () => pen(1)) }],
  ['points', { ...emptySketch, shapes: [pen(6001)] }],
  ['letters', { ...emptySketch, shapes: [text({ text: 'a'.repeat(2001) })] }],
])('a sketch with too many %s is refused, and nothing is lost', (_, doc) => {
  const history = new SketchHistory()
  history.commit({ ...emptySketch, shapes: [pen(6000)] })
  expect(() => history.commit(doc)).toThrow('画布内容已达上限，请先保存图片')
  expect(history.current.shapes).toHaveLength(1)
})

// The width serves as a mark for each step. The refused commit leaves 399 current, so one undo
// leads to 398, and committing there works because a step has become free.
test('there are 400 steps; going on from an earlier one drops those after it', () => {
  const history = new SketchHistory()
  for (let step = 0; step < 400; step++) history.commit({ ...emptySketch, width: step })
  expect(() => history.commit(emptySketch)).toThrow()
  history.undo()
  expect([history.current.width, history.canRedo]).toEqual([398, true])
  history.commit(emptySketch)
  expect(history.canRedo).toBe(false)
})

// At 10px, four Latin letters fit into 22 and three Chinese ones into 30. A space stays where the
// line has room for it, as in 'hello ', and is dropped where it hasn't, as after 'abcd'.
describe('lines', () => {
  const lines = (words: string, width: number) => breakSketchLines(words, '10px', width, measure)
  test.each([
    ['words move on as a whole', 'hello world', 40, ['hello ', 'world']],
    ['unless they are wider than the line', 'abcdefgh', 22, ['abcd', 'efgh']],
    ['also after other words', 'a abcdefgh', 22, ['a ', 'abcd', 'efgh']],
    ['Chinese breaks anywhere', '咖啡豆的报价', 30, ['咖啡豆', '的报价']],
    ['a space at the end of a line goes', 'abcd efgh', 22, ['abcd', 'efgh']],
    ['letters wider than the line stand alone', '咖啡', 1, ['咖', '啡']],
    ['an empty line stays', '', 30, ['']],
  ])('%s', (_, words, width, broken) => expect(lines(words, width)).toEqual(broken))
})

// At the bottom a line of size 100 takes 125 and 40 stay free: 720 - 40 - 125 = 555. To the right
// there is room for twice the letter size: 1280 - 40 - 200 = 1040, and 440 for size 400.
test.each([
  ['stays off the edges', text(), { x: 1270, y: 710 }, { x: 1040, y: 555 }],
  ['stays where it fits', text(), { x: 200, y: 300 }, { x: 200, y: 300 }],
  [
    'begins at the top when nothing fits',
    text({ size: 400, text: '一二三四五六' }),
    { x: 900, y: 700 },
    { x: 440, y: 40 },
  ],
])('a text %s', (_, shape, point, place) =>
  expect(placeSketchText(shape, point, emptySketch, measure)).toEqual(place),
)

// Three lines at 170 take 637.5 and end at 677.5, within 680; at 171 they would end at 681.25. A
// single line stops at the largest size, 400. A text that is already too low keeps its size and
// doesn't shrink.
test('a text grows until it reaches the bottom of the paper', () => {
  expect(fitSketchFontSize(text({ text: '一\n二\n三' }), emptySketch, measure)).toBe(170)
  expect(fitSketchFontSize(text(), emptySketch, measure)).toBe(400)
  const tooLarge = text({ y: 700 })
  expect(fitSketchFontSize(tooLarge, emptySketch, measure)).toBe(100)
})

// From 8 to 400 is a factor of 50, so the middle is 8 × √50, about 56.6, rounded to 57.
test('the slider goes from 8 to 400 px by equal factors', () => {
  expect([0, 500, 1000].map(sketchSliderToSize)).toEqual([8, 57, 400])
  expect([8, 48, 400].map(sketchSizeToSlider)).toEqual([0, 458, 1000])
  expect([4, 9.5, 27.3].map(formatPx)).toEqual(['4 px', '9.5 px', '27 px'])
})
