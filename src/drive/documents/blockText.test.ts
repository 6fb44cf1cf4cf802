/*
 * Checks how a new plain text is worked into a block or a list, while what lies beside the change
 * keeps its looks, links and inner lists. Small builders make the nodes; tables of cases then
 * rewrite one, compare the resulting content and read texts back. Two plain tests cover which
 * blocks can be written in and how read-only content becomes lines.
 */
import { expect, test } from 'vitest'
import { everydayTexts } from '#shared/text/gallery/everydayTexts.ts'
import { blockText, isWritable, withBlockText } from './blockText.ts'
import type { CloudDocBlock } from './cloudDoc.ts'
import { listText, withListText } from './listText.ts'
import { type RichTextNode, readableText } from './richText.ts'

const bold = { marks: [{ type: 'bold' }] }
const link = { marks: [{ type: 'link', attrs: { href: 'https://a.example' } }] }
const text = (words: string, look: object = {}): RichTextNode => ({ type: 'text', text: words, ...look })
const paragraph = (...content: RichTextNode[]): RichTextNode => ({ type: 'paragraph', content })
const br: RichTextNode = { type: 'hardBreak' }

/**
 * The kind has to match the content's type, for `withBlockText` and `blockText` choose their way
 * by the kind alone.
 */
const block = (content: RichTextNode): CloudDocBlock => ({ id: 'b', kind: content.type, content })
const written = (content: RichTextNode, words: string) => withBlockText(block(content), words).content

// Where two paragraphs of a quotation become one, they lie at 0–1, 2–3 and 4–5 in '甲\n乙\n丙', and
// the change takes away 1 to 2. It touches the first two, whose contents are joined; there the
// change runs from 1 to 1 + 2 - 2 = 1, so no letter goes and 乙 stays bold.
test.each<[string, RichTextNode, string, RichTextNode]>([
  [
    'a letter in bold text',
    paragraph(text('看'), text('清旦', bold), text('，'), text('这里', link), br, text('完')),
    '看清单，这里\n完',
    paragraph(text('看'), text('清单', bold), text('，'), text('这里', link), br, text('完')),
  ],
  [
    'a link does not grow at its end',
    paragraph(text('这里', link)),
    '这里。',
    paragraph(text('这里', link), text('。')),
  ],
  [
    'over several looks, the first stays',
    paragraph(text('一'), text('二', bold), text('三', link), text('四')),
    '一X四',
    paragraph(text('一X'), text('四')),
  ],
  ['a break is taken away', paragraph(text('甲'), br, text('乙')), '甲乙', paragraph(text('甲'), text('乙'))],
  [
    'a break comes',
    paragraph(text('甲乙', bold)),
    '甲\n乙',
    paragraph(text('甲', bold), br, text('乙', bold)),
  ],
  [
    'a heading keeps its level',
    { type: 'heading', attrs: { level: 2 }, content: [text('旧')] },
    '新',
    { type: 'heading', attrs: { level: 2 }, content: [text('新')] },
  ],
  [
    'breaks of code are letters',
    { type: 'codeBlock' },
    'a\nb',
    { type: 'codeBlock', content: [text('a\nb')] },
  ],
  [
    'one paragraph of a quotation',
    {
      type: 'blockquote',
      content: [paragraph(text('甲')), paragraph(text('乙', bold)), paragraph(text('丙'))],
    },
    '甲\n乙!\n丙',
    {
      type: 'blockquote',
      content: [paragraph(text('甲')), paragraph(text('乙!', bold)), paragraph(text('丙'))],
    },
  ],
  [
    'two paragraphs of a quotation become one',
    {
      type: 'blockquote',
      content: [paragraph(text('甲')), paragraph(text('乙', bold)), paragraph(text('丙'))],
    },
    '甲乙\n丙',
    { type: 'blockquote', content: [paragraph(text('甲'), text('乙', bold)), paragraph(text('丙'))] },
  ],
  [
    'an emptied quotation has an empty paragraph',
    { type: 'blockquote', content: [paragraph(text('甲'))] },
    '',
    { type: 'blockquote', content: [paragraph()] },
  ],
  ['an emoji is changed whole', paragraph(text('好😀')), '好😁', paragraph(text('好😁'))],
])('%s', (_, before, words, after) => {
  expect(written(before, words)).toEqual(after)
  // Reading the expected node back shows that the two halves of a case belong together.
  expect(blockText(block(after))).toBe(words)
})

test.each(everydayTexts)('%j is what it was, in a paragraph, a quotation and a list', (words) => {
  // Neither type has content yet, so the quotation gets a single new paragraph, in which line
  // breaks are breaks and not further paragraphs.
  for (const type of ['paragraph', 'blockquote'])
    expect(blockText(block(written({ type }, words)))).toBe(words)
  expect(listText(withListText({ type: 'orderedList' }, words))).toBe(words)
})

test('what holds more than texts is not written in', () => {
  // The picture is neither text nor break, the quotation holds something other than a paragraph,
  // and a table isn't among the written kinds. The empty paragraph passes, since `every` is true
  // of nothing.
  const contents: RichTextNode[] = [
    paragraph(text('图'), { type: 'image' }),
    { type: 'blockquote', content: [{ type: 'bulletList' }] },
    { type: 'table' },
    paragraph(),
  ]
  expect(contents.map((content) => isWritable(block(content)))).toEqual([false, false, false, true])
})

test('what can only be read keeps its lines', () => {
  const fruit = ['苹果', '梨'].map((words) => ({ type: 'listItem', content: [paragraph(text(words))] }))
  const quote = [paragraph(text('甲'), br, text('乙')), { type: 'bulletList', content: fruit }]
  expect(readableText({ type: 'blockquote', content: quote })).toBe('甲\n乙\n苹果\n梨')
})

const item = (checked: boolean, ...content: RichTextNode[]): RichTextNode => ({
  type: 'taskItem',
  attrs: { checked },
  content,
})
const within: RichTextNode = { type: 'taskList', content: [item(true, paragraph(text('苹果')))] }
const water = item(true, paragraph(text('水', bold)))
const fruit = item(false, paragraph(text('水果')), within)
const tasks: RichTextNode = { type: 'taskList', content: [water, fruit] }

// A new line begins unticked, even below a ticked one. When the line 水果 goes, its inner item 苹果
// moves up into the outer list, still ticked, and isn't lost with it. Even an empty text leaves
// one item.
test.each<[string, string, readonly RichTextNode[]]>([
  ['as it was', '水\n水果', [water, fruit]],
  ['a new line between', '水\n伞\n水果', [water, item(false, paragraph(text('伞'))), fruit]],
  ['one corrected', '水\n水果!', [water, item(false, paragraph(text('水果!')), within)]],
  [
    'one corrected, and a new line before it',
    '水\n伞\n水果!',
    [water, item(false, paragraph(text('伞'))), item(false, paragraph(text('水果!')), within)],
  ],
  ['in another look', '水2\n水果\n\n', [item(true, paragraph(text('水2', bold))), fruit]],
  ['a line with a list in it goes', '水', [water, ...within.content!]],
  ['nothing', '', [item(true, paragraph()), ...within.content!]],
])('the lines of a list: %s', (_, lines, content) => {
  // 苹果 is missing here because only the outer items count as lines.
  expect(listText(tasks)).toBe('水\n水果')
  expect(withListText(tasks, lines).content).toEqual(content)
})
