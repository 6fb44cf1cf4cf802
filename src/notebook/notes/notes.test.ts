import { expect, test } from 'vitest'
import { workTime } from '#shared/testWorkTime.ts'
import { everydayTexts, markedTexts } from '#shared/text/gallery/everydayTexts.ts'
import { noteDateLabel, noteListGroup } from './dates.ts'
import { folderPaths, movePageToFolder, noteInboxTag, tagCounts } from './folders.ts'
import { backlinksOf, findNoteByTitle, noteAttachmentIds, noteOutline, parseAttachmentRef } from './links.ts'
import { type NotebookNote, type NotebookPage, newNotebookPage } from './note.ts'
import { firstNoteImage, markdownLinePlainText, noteExcerpt, noteTitle, noteWordCount } from './texts.ts'

const noteOf = (id: string, page: Partial<NotebookPage>, more: Partial<NotebookNote> = {}): NotebookNote => ({
  id,
  version: 1,
  updated: 1,
  mutation: null,
  content: { document: { page: { ...newNotebookPage(), ...page }, history: [] } },
  ...more,
})
const locked = noteOf('locked', {}, { content: { cipher: { salt: '', iv: '', data: '' } } })

test.each([
  ['[[a(b)|x]]', '[x](#nb:a%28b%29)', ['a(b)']],
  ['[[ 会议 ]] and [[b|[c]]', '[会议](#nb:%E4%BC%9A%E8%AE%AE) and [\\[c](#nb:b)', ['会议', 'b']],
  ['`[[x]]` \\[[x]] [[ ]] [[x|]]', undefined, []],
  ['``a ` [[x]]', '``a ` [x](#nb:x)', ['x']],
  ['    [[x]]', undefined, []],
  ['```js x\n[[x]]\n``\n~~~\n````\n[[y]]', '```js x\n[[x]]\n``\n~~~\n````\n[y](#nb:y)', ['y']],
])('links to notes are found outside of code: %s', (markdown, plain = markdown, targets) => {
  expect(noteOutline(markdown)).toMatchObject({ markdown: plain, targets })
})

test('headings are those of the text, a closing run of marks left out', () => {
  const { headingItems } = noteOutline('# One\n  ### C# and more ##\n#no\n    # code\n## ##')
  expect(headingItems).toEqual([
    { level: 1, text: 'One' },
    { level: 3, text: 'C# and more' },
    { level: 2, text: '' },
  ])
})

test.each([
  ['- [x] **Buy** [[Shop|milk]]', 'Buy milk'],
  ['> see ![plan](x.png) and ![](y.png)', 'see [plan] and'],
  ['## `a_b` [site](https://example.org) <U>now</u>', 'a_b site now'],
  ['密码**** **注意** 60cm*40cm', '密码**** 注意 60cm*40cm'],
])('a line reads as people see it: %s', (line, text) => expect(markdownLinePlainText(line)).toBe(text))

test.each([...everydayTexts.map((text) => [text, text] as const), ...markedTexts])(
  'lists say what was written: %j',
  (markdown, read) => {
    const [title, ...others] = read.split('\n')
    const shown = [noteTitle({ title: '', markdown }, ''), noteExcerpt(markdown)]
    expect(shown.map((text) => text.replaceAll('$$', ''))).toEqual([title, others.join(' ')])
  },
)

test.each([
  ['', '\n# Hello **world**\nmore', 'Hello world', 'more'],
  ['', '```js\nlet a\n```\n---\nb', 'let a', 'b'],
  [' Plan ', '---\none\ntwo', 'Plan', 'one two'],
  ['', '', 'Untitled', ''],
  ['', `${'1'.repeat(61)}\n${'2'.repeat(161)}`, `${'1'.repeat(60)}…`, `${'2'.repeat(160)}…`],
])('title and excerpt never say the same: %j %j', (title, markdown, shown, excerpt) => {
  expect([noteTitle({ title, markdown }, 'Untitled'), noteExcerpt(markdown, title)]).toEqual([shown, excerpt])
})

test.each([
  ['你好 world', 3],
  ['```js\nlet a\n``` ![x y](z) [two words](u) [[a b|c]]', 5],
  ['- [ ] ', 2],
  ['**  ', 0],
])('words: %j', (markdown, words) => expect(noteWordCount(markdown)).toBe(words))

test('pictures of a text', () => {
  const markdown =
    '```\n![](nb-att://no)\n```\n`![](nb-att://no)` ![a](nb-att://a-1) ![b](nb-att://b b) ![](nb-att://a-1)'
  expect(noteAttachmentIds(markdown)).toEqual(['a-1'])
  expect(firstNoteImage('![a](b c) ![d](e)')).toBe('e')
  expect(['nb-att:// a ', 'nb-att://a/b', 'https://a'].map(parseAttachmentRef)).toEqual(['a', null, null])
})

test.each([
  ['[[a', 'targets'],
  ['![', 'pictures'],
  ['`', 'code'],
  ['[x](', 'links'],
  ['# ', 'marks'],
  [' ', 'blanks'],
])('a text made to be slow is read at once: %j', (piece) => {
  const markdown = `${piece.repeat(100_000 / piece.length)}x`
  const start = workTime()
  noteOutline(markdown)
  noteAttachmentIds(`${markdown}nb-att://`)
  noteWordCount(markdown)
  markdownLinePlainText(markdown)
  firstNoteImage(markdown)
  expect(workTime() - start).toBeLessThan(1000)
})

test('a title leads to the one plain note that has it', () => {
  const notes = [
    noteOf('a', { title: ' Plan ' }),
    noteOf('b', { title: 'Twice' }),
    noteOf('c', { title: 'Twice', markdown: '[[Plan]]' }),
    noteOf('d', { title: 'Gone', markdown: '[[Plan]]' }, { deleted: true }),
    noteOf('e', { markdown: '[[New title]] [[Twice]]' }),
    locked,
  ]
  expect(['Plan', 'Twice', 'Gone'].map((title) => findNoteByTitle(notes, title)?.id)).toEqual([
    'a',
    undefined,
    undefined,
  ])
  expect(backlinksOf(notes, 'a', 'New title').map(({ id }) => id)).toEqual(['c', 'e'])
})

test('folders, inboxes and tags', () => {
  const saved = { ...newNotebookPage('', '', ['来自于网页', 'x', '来自于AI']), pinned: true }
  expect([noteInboxTag(saved), noteInboxTag({ ...saved, folder: 'x' }), noteInboxTag(undefined)]).toEqual([
    '来自于AI',
    undefined,
    undefined,
  ])
  expect(movePageToFolder(saved, ' a / /b/')).toEqual({ ...saved, folder: 'a/b', tags: ['x'] })
  const notes = [noteOf('a', { folder: 'b/c', tags: ['x', ' y'] }), noteOf('b', { tags: ['y'] }), locked]
  expect(folderPaths(notes, ['a'])).toEqual(['a', 'b', 'b/c'])
  expect(tagCounts(notes)).toEqual([
    { tag: 'y', count: 2 },
    { tag: 'x', count: 1 },
  ])
})

test.each([
  ['2026-12-24T12:00:30', '刚刚', 'Just now', 'today'],
  ['2026-12-24T18:05:00', '18:05', '18:05', 'today'],
  ['2026-12-23T23:50:00', '昨天 23:50', 'Yesterday 23:50', 'yesterday'],
  ['2026-12-18T09:00:00', '周五 09:00', 'Fri 09:00', 'week'],
  ['2026-12-17T09:00:00', '12月17日', '12/17', 'earlier'],
  ['2025-12-31T09:00:00', '2025/12/31', '2025/12/31', 'earlier'],
])('%s is told as %s', (time, chinese, english, group) => {
  const now = new Date('2026-12-24T12:01:00').getTime()
  const ms = new Date(time).getTime()
  expect([noteDateLabel(ms, false, now), noteDateLabel(ms, true, now)]).toEqual([chinese, english])
  expect(noteListGroup(noteOf('a', {}, { updated: ms }), now)).toBe(group)
})
