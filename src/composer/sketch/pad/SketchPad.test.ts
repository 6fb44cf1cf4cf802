/*
 * Drives a pad by fingers and calls alone, without a page, and checks its snapshots. Each test
 * gets a fresh pad with an empty paper of 1280 by 720 and the text tool chosen. Texts are measured
 * by the pad's default estimate, so no canvas is needed.
 */
import { beforeEach, expect, test } from 'vitest'
import { SketchPad } from './SketchPad.ts'

let pad: SketchPad
beforeEach(() => {
  pad = new SketchPad()
  pad.chooseTool('text')
})

const tap = (x: number, y: number) => {
  pad.press(1, { x, y })
  pad.release(1)
}
/**
 * The places after the first arrive in a single move, as when several are gathered between two
 * frames.
 */
const drag = (...points: [x: number, y: number][]) => {
  const [first, ...rest] = points.map(([x, y]) => ({ x, y }))
  pad.press(1, first!)
  pad.move(1, rest)
  pad.release(1)
}
/**
 * Leaves the new text chosen, because ending the typing does so; the next tap on it therefore
 * edits.
 */
const write = (words: string, x = 200, y = 200) => {
  tap(x, y)
  pad.type(words)
  pad.endTyping()
}
const shapes = () => pad.snapshot().document.shapes
const first = () => shapes()[0]

test('a stroke is one step; another finger has no part in it', () => {
  pad.chooseTool('pen')
  pad.press(1, { x: 1, y: 1 })
  pad.press(2, { x: 9, y: 9 })
  pad.move(2, [{ x: 8, y: 8 }])
  pad.move(1, [{ x: 2, y: 2 }])
  pad.cancel(2)
  // Until the finger is lifted, the stroke is no part of the document.
  expect(shapes()).toEqual([])
  pad.release(1)
  expect(first()).toMatchObject({ kind: 'pen', points: [{ x: 1 }, { x: 2 }] })
  pad.undo()
  expect(shapes()).toEqual([])
})

test('what is drawn of a stroke that gets too long stays', () => {
  pad.chooseTool('eraser')
  // Of 7001 places the first 6000 are kept. The pad ends the stroke by itself there, so the
  // release in `drag` finds nothing more to do.
  drag([0, 0], ...Array.from({ length: 7000 }, (_, x): [number, number] => [x, 0]))
  expect(first()).toMatchObject({ kind: 'eraser', width: 16, points: { length: 6000 } })
  expect(pad.snapshot().error).toBe('笔画过长，请分成多笔绘制')
})

test('a first tap on a text chooses it, the next one edits it', () => {
  write('咖啡')
  // A tap on bare paper begins a new text; cancelling that leaves nothing chosen, which the first
  // tap below needs.
  tap(900, 600)
  pad.cancelTyping()
  tap(220, 220)
  expect(pad.snapshot()).toMatchObject({ selected: 0, typing: undefined })
  tap(220, 220)
  expect(pad.snapshot().typing).toMatchObject({ index: 0, value: '咖啡' })
  // An existing text that is emptied is taken out when its typing ends, and the tap that ends it
  // begins no new one.
  pad.type('')
  tap(900, 600)
  expect(pad.snapshot()).toMatchObject({ document: { shapes: [] }, typing: undefined, gesture: undefined })
})

test('a text is dragged no further than the margin', () => {
  write('咖啡')
  // About 4.2 px is less than the 6 that count as a move. The text was already chosen, so this is
  // a tap that opens it, and the typing has to be cancelled.
  drag([210, 210], [213, 213])
  expect(first()).toMatchObject({ x: 200, y: 200 })
  pad.cancelTyping()
  drag([210, 210], [310, -900])
  expect(first()).toMatchObject({ x: 300, y: 40 })
})

test('text that the paper has no room for isn’t taken, and says why', () => {
  tap(200, 600)
  // Text has to end at 680, the height of 720 less the margin of 40, so a second line has no room
  // below 600.
  pad.type('一\n二\n三')
  expect(pad.snapshot()).toMatchObject({
    typing: { value: '一' },
    error: '纸到底了，写不下了；删掉几行或缩小字号',
  })
  pad.chooseSize(8)
  // Each of these takes two UTF-16 units, so 2000 units hold 1000 of them.
  pad.type('😀'.repeat(1500))
  expect(pad.snapshot()).toMatchObject({ typing: { value: '😀'.repeat(1000) }, error: '文字最多 2000 字' })
  expect(pad.endTyping()).toBe(true)
})

test('one way of the slider is one step', () => {
  write('咖啡')
  // Each call replaces the step of the one before, so one undo from 80 leads back to 48.
  for (const size of [60, 70, 80]) pad.chooseSize(size)
  pad.endSlide()
  pad.chooseSize(90)
  expect(first()).toMatchObject({ size: 90 })
  pad.undo()
  expect(first()).toMatchObject({ size: 80 })
  pad.undo()
  expect(first()).toMatchObject({ size: 48 })
})

test('undoing while typing takes the typed text back, and redoing brings it again', () => {
  tap(200, 200)
  pad.type('咖啡')
  // The typed text first becomes a step of its own, which is why redoing can bring it back.
  pad.undo()
  expect(pad.snapshot()).toMatchObject({ typing: undefined, document: { shapes: [] } })
  pad.redo()
  expect(first()).toMatchObject({ text: '咖啡' })
})

test('typed text goes along, and a refused drawing stays for another try', async () => {
  expect(await pad.confirm(async () => {})).toBe(false)
  tap(200, 200)
  pad.type('咖啡')
  const refused = pad.confirm(async () => {
    throw new Error('对话已切换，请重新打开画布')
  })
  // The first hand-over hasn't been awaited yet, so the pad is still busy and turns this one away.
  expect(await pad.confirm(async () => {})).toBe(false)
  expect(await refused).toBe(false)
  expect(pad.snapshot()).toMatchObject({ busy: false, error: '对话已切换，请重新打开画布' })
  const sent: unknown[] = []
  expect(await pad.confirm(async ({ shapes }) => void sent.push(shapes[0]))).toBe(true)
  expect(sent).toMatchObject([{ text: '咖啡' }])
})
