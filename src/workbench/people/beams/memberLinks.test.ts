/*
 * Checks where beams run and how they are timed from boxes given as plain numbers, so no page has
 * to be laid out. Each row of the table changes one card or the view around it and compares the
 * ids and ends that come back. The last test looks at timing alone.
 */
import { expect, test } from 'vitest'
import { beamTiming, computeMemberLinks, type Measured } from './memberLinks.ts'

const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})
/**
 * The middles lie at 30, 90 and 150, and the right edge at 280 is where beams begin.
 */
const rows = ['a', 'b', 'c'].map((saver, at) => ({ saver, box: box(0, 60 * at, 280, 60) }))
const card = { id: 'r1', savers: ['a'], target: box(300, 100, 500, 200) }

const measured = (changes: Partial<Measured['cards'][number]> = {}, view: Partial<Measured> = {}) => ({
  viewWidth: 900,
  viewportWidth: 900,
  list: box(0, 0, 280, 700),
  rows,
  cards: [{ ...card, top: 50, bottom: 700, ...changes }],
  ...view,
})
const endsOf = (...given: Parameters<typeof measured>) =>
  computeMemberLinks(measured(...given)).map(({ id, x1, x2, y1, y2 }) => [id, x1, y1, x2, y2])

// The tall card is aimed at 100 + 54 = 154, and three workers end 14 apart around it: 140, 154,
// 168. A top of 292 leaves just 8 of a card that ends at 300, which is too little.
test.each<[string, Parameters<typeof measured>, unknown[]]>([
  ['aims at the upper part of a tall card', [], [['r1', 280, 30, 300, 154]]],
  ['aims at the middle of a low one', [{ target: box(300, 100, 500, 60) }], [['r1', 280, 30, 300, 130]]],
  [
    'ends side by side for several',
    [{ savers: ['a', 'gone', 'b', 'c'] }],
    [
      ['r1:a', 280, 30, 300, 140],
      ['r1:b', 280, 90, 300, 154],
      ['r1:c', 280, 150, 300, 168],
    ],
  ],
  ['ends at a document', [{ target: box(340, 150, 400, 400) }], [['r1', 280, 30, 340, 204]]],
  ['leaves a document that is scrolled away', [{ target: box(340, -400, 400, 450) }], []],
  ['stays below a header', [{ top: 200 }], [['r1', 280, 30, 300, 226]]],
  ['leaves a card that has slipped under it', [{ top: 292 }], []],
  ['leaves a member who is scrolled away', [{}, { list: box(0, 31, 280, 700) }], []],
  ['has no room on a narrow screen', [{}, { viewWidth: 599 }], []],
  ['has room from 600 on', [{}, { viewWidth: 600 }], [['r1', 280, 30, 300, 154]]],
])('a beam %s', (_, given, ends) => expect(endsOf(...given)).toEqual(ends))

test('long beams take longer, and they don’t run in step', () => {
  const link = (x2: number) => ({ id: '', saver: '', d: '', x1: 0, y1: 0, x2, y2: 0 })
  expect([0, 520, 900].map((x2) => beamTiming(link(x2), 0).period)).toEqual(['1.85', '2.45', '2.45'])
  const delays = [0, 1, 2, 3, 4, 5, 6].map((at) => Number(beamTiming(link(0), at).delay))
  // The sixth beam starts at 0 again, because delays repeat after five.
  expect(delays).toEqual([0, 0.18, 0.36, 0.54, 0.72, 0, 0.18])
})
