/*
 * Feeds chains of made-up readings through `viewportStep`, without a browser, and checks the
 * tracked result. The state that comes out of one step goes into the next, because baselines,
 * remembered heights and the window for putting the page back depend on what came before. One
 * table covers opening, cover and heights, another when the page is scrolled back to the top.
 */
import { expect, test } from 'vitest'
import {
  keyboardStateOf,
  nothingTracked,
  type Reading,
  type Step,
  settle,
  viewportStep,
} from './viewportStep.ts'

type Change = Partial<Omit<Reading, 'viewport'>> & Partial<Reading['viewport']>

/**
 * A window of 390 by 800 px with nothing in front of it. The viewport's fields are taken out so
 * that a change can name them directly.
 */
const reading = ({ width = 390, height = 800, offsetTop = 0, scale = 1, ...more }: Change): Reading => ({
  now: 0,
  innerHeight: 800,
  scrollY: 0,
  fieldFocused: false,
  touchKeyboard: true,
  nativeScroll: false,
  viewport: { width, height, offsetTop, scale },
  ...more,
})

/** Each step changes what the last one read. */
function run(changes: Change[], tracked = nothingTracked()) {
  const steps: Step[] = []
  let current: Change = {}
  for (const change of changes) {
    // Changes add up: a field focused in one step stays focused until a later step says otherwise.
    current = { ...current, ...change }
    steps.push(viewportStep(steps.at(-1)?.next ?? tracked, reading(current)))
  }
  return steps
}

const typing = { fieldFocused: true }
const outcome = (steps: Step[]) => {
  const { next } = steps.at(-1)!
  const { open, liveHeight, rememberedHeight } = keyboardStateOf(next)
  return [open, next.cover, liveHeight, rememberedHeight]
}

// An empty first step records 800 as the baseline, against which a shrinking window is measured.
// At 500 px the keyboard is 300 high, and it is remembered because it lies between 180 and 65 % of
// 800, which is 520. When the window shrinks along with the viewport nothing is covered, so the
// cover is 0 while the live height is still 300.
test.each<[string, Change[], [open: boolean, cover: number, live: number, remembered: number]]>([
  ['a whole window has no keyboard', [typing], [false, 0, 0, 0]],
  ['a viewport lower than the window has one, even without a field', [{ height: 650 }], [true, 150, 150, 0]],
  ['100 px are no keyboard yet', [{}, { ...typing, height: 700 }], [false, 0, 0, 0]],
  ['a settled keyboard is remembered', [{}, { ...typing, height: 500 }], [true, 300, 300, 300]],
  [
    'a window that shrinks with its viewport while typing has one too',
    [{}, { ...typing, height: 500, innerHeight: 500 }],
    [true, 0, 300, 300],
  ],
  [
    'but not where the keyboard stands on a desk',
    [{ touchKeyboard: false }, { ...typing, height: 500, innerHeight: 500 }],
    [false, 0, 0, 0],
  ],
  ['without a field it is a smaller window', [{}, { height: 500, innerHeight: 500 }], [false, 0, 0, 0]],
  ['a shifted page hides less', [{}, { height: 500, offsetTop: 40 }], [true, 260, 260, 260]],
  ['170 px are never remembered', [{}, { ...typing, height: 630 }], [true, 170, 170, 0]],
  ['nor is more than 65 % of the height', [{}, { ...typing, height: 270 }], [true, 530, 530, 0]],
  [
    'while it closes its height is still told',
    [{}, { ...typing, height: 500 }, { height: 720, fieldFocused: false }, { height: 760 }],
    [false, 0, 40, 300],
  ],
  [
    'once it has gone the heights are back',
    [{}, { ...typing, height: 500 }, { height: 800 }, {}],
    [false, 0, 0, 300],
  ],
  [
    'another width remembers its own',
    [{}, { ...typing, height: 500 }, { width: 800, height: 390, innerHeight: 390 }],
    [false, 0, 0, 0],
  ],
  [
    "an iPad's keyboard is what the shell says",
    [{ ...typing, nativeScroll: true, offsetTop: 50, ipad: { overlap: 320, visible: true } }],
    [true, 320, 320, 320],
  ],
  [
    'one that floats covers nothing',
    [{ ...typing, nativeScroll: true, ipad: { overlap: 0, visible: true } }],
    [true, 0, 0, 0],
  ],
])('%s', (_, changes, expected) => expect(outcome(run(changes))).toEqual(expected))

test('a lower keyboard is remembered only once it has stayed', () => {
  // 800 - 540 = 260 is a believable height but less than the remembered 300, hence unsettled;
  // `settle` then stores it.
  const steps = run([{}, { ...typing, height: 500 }, { height: 540 }])
  expect(steps.map(({ unsettled }) => unsettled)).toEqual([false, false, true])
  expect(outcome(steps)).toEqual([true, 260, 260, 300])
  expect(keyboardStateOf(settle(steps.at(-1)!.next)).rememberedHeight).toBe(260)
})

test('the cover moves by two pixels or not at all', () => {
  // Each cover is compared with the one last set, not last measured: 301 is one away from 300 and
  // dropped, 302 is two away and taken. Slow drift therefore still gets through.
  const covers = run([{ height: 500 }, { height: 499 }, { height: 498 }]).map(({ next }) => next.cover)
  expect(covers).toEqual([300, 300, 302])
})

/**
 * The viewport is 300 px lower and shifted by 90, which leaves 210 hidden at the bottom: enough to
 * count as open.
 */
const opened = { ...typing, height: 500, offsetTop: 90 }

// The first correction may come at once, at 0 ms. With one every 40 ms, the sixth falls at 200 ms
// and the try at 240 is refused. A step without a shift after a correction closes the window for
// good, so a new shift at 99 ms is left alone although the pause is over.
test.each<[string, Change[], boolean[]]>([
  ['a page shifted by the opening keyboard goes back', [{}, opened], [false, true]],
  ['but not more often than each 40 ms', [{}, opened, { now: 39 }, { now: 40 }], [false, true, false, true]],
  [
    'and six times at most',
    [{}, opened, ...[1, 2, 3, 4, 5, 6].map((n) => ({ now: n * 40 }))],
    [false, true, true, true, true, true, true, false],
  ],
  [
    'not after a second',
    [{}, { ...opened, offsetTop: 0 }, { offsetTop: 90, now: 1000 }],
    [false, false, false],
  ],
  ['not while zoomed', [{}, { ...opened, scale: 1.2 }], [false, false]],
  [
    'not once it has stood still',
    [{}, opened, { offsetTop: 0 }, { offsetTop: 90, now: 99 }],
    [false, true, false, false],
  ],
  ['not when the shell does it', [{}, { ...opened, nativeScroll: true }], [false, false]],
])('%s', (_, changes, scrolls) => expect(run(changes).map(({ scrollToTop }) => scrollToTop)).toEqual(scrolls))

// Once a correction has been made the offset of 90 is no longer subtracted, so the cover is 300
// and not 210.
test('a page that was put back hides its whole cover', () =>
  expect(run([{}, opened]).at(-1)!.next.cover).toBe(300))
