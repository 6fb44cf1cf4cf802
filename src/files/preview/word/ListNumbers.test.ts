/*
 * Checks the numbers that ListNumbers writes into the paragraphs of small made-up texts. textOf
 * wraps the paragraphs with shared lists and styles, write changes them in place, and numbersIn
 * turns the counters back into numbers as a reader would see them.
 */
import { expect, test } from 'vitest'
import { ListNumbers, type WordText } from './ListNumbers.ts'

/**
 * Lists 1, 2 and 3 are of one kind and share its counts, but 3 begins at 7. In "law" the second
 * level has restart 0, so a new chapter doesn't set it back.
 */
const numbering = {
  abstractNumberings: [
    { id: 'clauses', levels: [{ level: 0, paragraphStyle: 'clause' }, { level: 1 }, { level: 2 }] },
    { id: 'law', levels: [{ level: 0 }, { level: 1, restart: 0 }] },
  ],
  numberings: [
    { id: '1', abstractId: 'clauses', overrides: [] },
    { id: '2', abstractId: 'clauses', overrides: [] },
    { id: '3', abstractId: 'clauses', overrides: [{ level: 0, start: 7 }] },
    { id: '4', abstractId: 'law', overrides: [] },
  ],
}
/**
 * "a" and "b" rest on each other, so the search for a number must end by itself.
 */
const styles = [
  { id: 'clause', paragraphProps: { numbering: { id: '1' } } },
  { id: 'centred', basedOn: 'clause' },
  { id: 'a', basedOn: 'b' },
  { id: 'b', basedOn: 'a' },
]
type Paragraph = Omit<WordText['documentPart']['body'], 'type'>

const textOf = (paragraphs: Paragraph[]): WordText => ({
  documentPart: {
    body: { type: 'document', children: paragraphs.map((one) => ({ type: 'paragraph', ...one })) },
  },
  numberingPart: numbering,
  stylesPart: { styles },
})

/** "2.1" for the first paragraph below the second one. */
const numbersIn = ({ documentPart }: WordText) =>
  documentPart.body.children!.map(({ cssStyle, numbering }) => {
    // Names and numbers alternate, so the odd places hold the numbers. The paragraph's own level
    // is stored one too low, because drawing adds one: "2" and "0" at level 1 read "2.1".
    const counts = (cssStyle?.['counter-reset'] ?? '').split(' ').filter((_, at) => at % 2)
    return counts.map((count, at) => Number(count) + Number(at === numbering!.level)).join('.')
  })

const item = (id: string, level = 0): Paragraph => ({ numbering: { id, level } })

test.each<[string, Paragraph[], string[]]>([
  [
    'a list goes on with the numbers of another of its kind',
    [item('1'), item('2'), item('1')],
    ['1', '2', '3'],
  ],
  ['unless it has a beginning of its own', [item('1'), item('3'), item('3')], ['1', '7', '8']],
  [
    'a level is left out',
    [item('1'), item('1', 2), item('1', 2), item('1'), item('1', 2)],
    ['1', '1.1.1', '1.1.2', '2', '2.1.1'],
  ],
  [
    'articles are counted through all chapters',
    [item('4'), item('4', 1), item('4'), item('4', 1)],
    ['1', '1.1', '2', '2.2'],
  ],
  [
    'a style has the numbers of the one that it rests on',
    [{ styleName: 'clause' }, { styleName: 'centred' }],
    ['1', '2'],
  ],
  ['what has no number', [item('0'), { styleName: 'a' }, item('1', 1e9), {}], ['', '', '', '']],
])('%s', (_, paragraphs, numbers) => {
  const text = textOf(paragraphs)
  new ListNumbers().write(text)
  expect(numbersIn(text)).toEqual(numbers)
})

// The beginning at 7 counts once for each ListNumbers, not once for each text.
test('the next piece of a text goes on', () => {
  const numbers = new ListNumbers()
  const texts = [textOf([item('3')]), textOf([item('3')])]
  for (const text of texts) numbers.write(text)
  expect(texts.map(numbersIn)).toEqual([['7'], ['8']])
})
