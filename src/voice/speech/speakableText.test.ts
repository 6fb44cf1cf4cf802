/*
 * Pins down what is left of a message when it is read out, and where a long one is cut. Most cases
 * are pairs of a text and its spoken form; the rest check running time, the choice of the cut and
 * the words that stand for an omitted rest.
 */
import { expect, test } from 'vitest'
import { workTime } from '#shared/testWorkTime.ts'
import { cleanTextForSpeech, splitForSpeech } from './speakableText.ts'

// Each row holds a title, a text and its spoken form. In the first, neither "``` y" nor "~~~"
// closes the fence, as a closing line must be a bare run of the opening character; the later
// "~~~~" stays open and swallows "c".
test.each([
  ['code is left out, and what an open fence begins', 'a\r\n```ts\nx\n``` y\n~~~\n```\nb\n~~~~\nc', 'a\nb'],
  [
    'tags, pictures and links leave their words',
    '<b>粗</b> ![图](a.png) [![标](x)](y) 见[这里](z)',
    '粗 图 标 见这里',
  ],
  ['an address ends before Chinese marks', '官网https://a.cn，周末休息', '官网 ，周末休息'],
  ['addresses may stand side by side', 'http://a.cn，https://b.cn。走', '， 。走'],
  ['tables become lists', '| 店 | 人 |\n| --- | :--: |\n| 西 | 5 |', ', 店 , 人 ,\n\n, 西 , 5 ,'],
  ['marks of headings, quotes and lists go', '## 一\n> 二\n- [x] 三\n12) 四', '一\n二\n三\n四'],
  ['a star between digits is no emphasis', '**每天** 2*3cm*4 片，138****8000', '每天 2 3cm 4 片，138 8000'],
  ['pictures can not be read out', '好的👌🏽 ❤️ 1️⃣ →', '好的 1'],
  ['only pictures are nothing to read', '❤️ 👍', ''],
  [
    'nobody hears where a file lies',
    '图好了：\nMEDIA:/tmp/a_b.png\n**MEDIA: /tmp/c.pdf** (2 KB)\n看看',
    '图好了：\n\n看看',
  ],
  ['an open bracket stays', '[a ![b <c', '[a ![b <c'],
])('%s', (_, text, spoken) => expect(cleanTextForSpeech(text)).toBe(spoken))

test('what somebody sends to keep the app busy takes no time', () => {
  const before = workTime()
  // Each piece grows to about 100,000 characters, as repeat rounds a fraction down; the limit
  // below is for all seven together.
  for (const piece of ['<a', '![', '[', '](', '|--', ' \t', 'https://a*b，*'])
    cleanTextForSpeech(piece.repeat(100_000 / piece.length))
  expect(workTime() - before).toBeLessThan(4000)
})

// With a length of 8, marks are sought from index 7 back to 4. This one stands at 4, so the cut
// comes right behind it.
test.each([...'。！？；!?;'])('a piece ends with the sentence that %s ends', (mark) =>
  expect(splitForSpeech(`一二三四${mark}五六七八九`, 8)).toEqual([`一二三四${mark}`, '五六七八九']),
)

test('a sentence that would make a piece short doesn’t end it', () => {
  // The mark at index 1 lies before the second half, so the piece runs to its full 8 characters.
  expect(splitForSpeech('一。二三四五六七八九', 8)).toEqual(['一。二三四五六七', '八九'])
  expect(splitForSpeech('👍')).toEqual([])
})

test('what is too long ends with a word about the rest', () => {
  const pieces = splitForSpeech('字'.repeat(13_000))
  // Three pieces are the most, so 1,000 characters stay unread and the last piece gains the 9
  // characters of the closing words.
  expect(pieces.map(({ length }) => length)).toEqual([4000, 4000, 4009])
  expect(splitForSpeech('甲乙丙。丁戊己、！庚', 4, 2)).toEqual(['甲乙丙。', '丁戊己,后面的内容从略。'])
  expect(splitForSpeech('字'.repeat(12_000)).at(-1)).toHaveLength(4000)
})
