/*
 * Checks the short texts that stand for messages elsewhere: Markdown in one line, previews in the
 * list of chats and in forwarded records, the words that can be selected, and the lines of an
 * export. Labels pass through a translator, which mostly gives them back unchanged so that the
 * Chinese originals can be compared.
 */
import { expect, test } from 'vitest'
import { workTime } from '../testWorkTime.ts'
import { markdownPreview } from './markdownPreview.ts'
import type { ImMessage } from './messages.ts'
import {
  fileMessagePreview,
  mediaKindLabel,
  messageExportLine,
  messagePreviewText,
  recordItemPreview,
  selectableMessageText,
} from './previews.ts'

const tr = (text: string) => text
/**
 * Any label without an entry comes back as it is.
 */
const english = (text: string) => ({ 位置: 'Location', 成果: 'Results' })[text] ?? text

// A picture without a description is named [图片], one with a description leaves its words. The rule
// under a table's head vanishes as a whole line, then the bars become spaces that are drawn
// together, which gives "名 数 茶 2".
test.each([
  ['words, a link and a picture', '**粗体** [官网](https://a.b/c_(d))\n![](x.png)', '粗体 官网 [图片]'],
  ['a picture with a description', '看 ![猫](cat.png)', '看 猫'],
  ['escaped marks stay, their backslashes go', String.raw`2 \* 3 \* 4`, '2 * 3 * 4'],
  ['code alone', '```js\nconst a = 1\n```', '[代码]'],
  ['code that never ends', '看\n~~~\na\nb', '看 [代码]'],
  ['a table', '| 名 | 数 |\n| --- | :--: |\n| 茶 | 2 |', '名 数 茶 2'],
  ['headings, lists and quotes', '## 题\n> 引\n- 一\n1. 二\n---\n完', '题 引 一 二 完'],
  [
    'stars and tildes that enclose nothing',
    '9:00~~18:00，**3~~5** 天，~~旧价~~ 5*',
    '9:00~~18:00，3~~5 天，旧价 5*',
  ],
  ['a drawn-out word', '嗨~~~今天 9:00~~~10:00', '嗨~~~今天 9:00~~~10:00'],
  ['code as it is written', '`a_b*c*` 和 `\\*`', 'a_b*c* 和 \\*'],
  [
    'words between pieces of code',
    '```\n// 用 `a` 代替\n```\n**再运行：**\n```\nb\n```',
    '[代码] 再运行： [代码]',
  ],
])('Markdown in one line: %s', (_, text, shown) => expect(markdownPreview(text)).toBe(shown))

// Openings that never close are the worst case for patterns that search ahead from each of them:
// "![](" repeated 50,000 times makes 200,000 characters. The limit holds for all pieces together.
test('Markdown from outside is read in no time, whatever it holds', () => {
  const started = workTime()
  for (const piece of ['[', '[](', '![](', ' ', '|--', '`', '- ', '\\[', '***', '*a ', 'a~~b*'])
    markdownPreview(piece.repeat(50_000))
  expect(workTime() - started).toBeLessThan(1000)
})

const place = '```tovra-location\n{"lat":30.25,"lng":120.14,"name":"断桥"}\n```'

// The limit of 120 cuts only the text marked as Markdown, and the "…" comes on top of the 120
// characters. The person's text has 350 and keeps its length and its stars.
test.each([
  ['a text of a person is left alone', '**hi** '.repeat(50), false, 120, '**hi** '.repeat(50)],
  ['a text of an assistant is cut', 'a'.repeat(300), true, 120, `${'a'.repeat(120)}…`],
  ['a place between sentences', `八点见\n${place}\n别迟到`, false, 0, '八点见 [位置] 断桥 别迟到'],
  [
    'a small app between sentences',
    `来一局？\n[四子棋](pemberlo://miniapp/four-in-a-row)\n等你`,
    false,
    0,
    '来一局？ [小程序] 四子棋 等你',
  ],
  ['a forwarded record', '{"record":{"title":" 群聊 ","items":[]}}', false, 0, '[聊天记录] 群聊'],
  ['a record without a title', '{"record":{"items":[]}}', false, 0, '[聊天记录]'],
])('%s', (_, body, isMarkdown, max, shown) => {
  expect(messagePreviewText(body, isMarkdown, tr, max)).toBe(shown)
})

test('a place is named in the language of the reader', () => {
  expect(messagePreviewText(`Here:\n${place}`, false, english)).toBe('Here: [Location] 断桥')
})

/**
 * The fields go into the JSON body, while message adds to or replaces what stands beside it.
 */
const file = (fields: object, message: object = {}) => ({
  type: 'file',
  body: JSON.stringify({ fileId: 'f', ...fields }),
  ...message,
})

// The kind comes from the ending in either case, but voice and sticker outrank it: x.webm with
// voice is no video. In the last row only the quoted media have expired; the list of chats reports
// that, the record still names the file.
test.each([
  [file({ name: 'a.pdf' }), '[文件]', '[a.pdf]'],
  [file({ name: 'A.JPG' }), '[图片]', '[图片]'],
  [file({ name: 'a.MOV' }), '[视频]', '[视频]'],
  [file({ name: 'x.webm', voice: true }), '[语音]', '[语音]'],
  [file({ name: '表情.gif', sticker: { id: 's' } }), '[表情]', '[表情]'],
  [{ type: 'file', body: 'broken' }, '[文件]', '[文件]'],
  [file({ name: 'a.pdf' }, { mediaExpired: true }), '文件已过期', '文件已过期'],
  [file({ name: 'a.pdf' }, { quote: { media: { mediaExpired: true } } }), '文件已过期', '[a.pdf]'],
])('a file in the list of chats and in a record: %j', (message, inList, inRecord) => {
  expect([fileMessagePreview(message, tr), recordItemPreview(message, tr)]).toEqual([inList, inRecord])
})

// The language replaces the general label once its outer spaces are gone. Plain text keeps its
// stars here.
test.each([
  ['code', '{"code":"a","lang":"Markdown "}', '[Markdown]'],
  ['code', '{"code":"a"}', '[代码]'],
  ['location', '{"lat":1,"lng":2}', '[位置]'],
  ['record', '{}', '[聊天记录]'],
  ['text', '**a**', '**a**'],
])('in a record: %s %s', (type, body, shown) => expect(recordItemPreview({ type, body }, tr)).toBe(shown))

// An audio file is called a file, since 语音 is kept for voice messages.
test('kinds of files in words', () => {
  expect((['image', 'voice', 'sticker', 'audio'] as const).map((kind) => mediaKindLabel(kind, tr))).toEqual([
    '图片',
    '语音',
    '表情',
    '文件',
  ])
})

// Text of nothing but whitespace counts as no words, and a code message gives its code without the
// JSON around it.
test('only words can be selected', () => {
  expect(selectableMessageText({ type: 'code', body: '{"code":"a b"}' })).toEqual({ text: 'a b', code: true })
  expect(selectableMessageText({ type: 'text', body: ' \n' })).toBeUndefined()
  expect(selectableMessageText({ type: 'file', body: 'a' })).toBeUndefined()
})

// Degrees are written with five decimals, also when the latitude came as a string. 65,000 ms are
// 65 seconds, so 1:05. Line breaks and indents of a text survive, unlike in the one-line previews,
// and a type that the app doesn't know shows its body.
test.each<[string, string, string]>([
  ['system', 'lin 退出了群聊', '[系统] 林 退出了群聊'],
  ['location', '{"lat":30.25,"lng":120.1,"name":"断桥"}', '[位置] 断桥 · 30.25000, 120.10000'],
  ['location', '{"lat":"30.25","lng":120.1}', '[位置] 30.25000, 120.10000'],
  ['revoked', '', '[已撤回]'],
  ['file', file({ voice: true, durationMs: 65_000 }).body, '[语音 1:05]'],
  ['code', '{"code":"x"}', '[代码 ]\nx'],
  ['text', `八点见\n${place}\n别迟到`, '八点见\n断桥\n别迟到'],
  [
    'text',
    '来一局？\n[四子棋](pemberlo://miniapp/four-in-a-row)\n  1. 等你',
    '来一局？\n[小程序] 四子棋\n  1. 等你',
  ],
  ['hologram', 'text of a newer app', 'text of a newer app'],
])('exported: %s', (type, body, content) => {
  const message: ImMessage = { seq: 1, id: 'a', sender: 'lin', at: 0, type, body }
  // What the brackets at the start hold is left open; only their place before the sender is
  // checked, and the content is compared from the end of the line.
  expect(messageExportLine(message, () => '林', tr)).toMatch(/^\[.+\] 林: /)
  expect(messageExportLine(message, () => '林', tr).endsWith(`林: ${content}`)).toBe(true)
})
