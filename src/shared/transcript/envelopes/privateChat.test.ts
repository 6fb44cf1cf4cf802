/*
 * Checks how private chat messages are taken apart: blocks of records, numbered parts, quotes,
 * notes on attachments and lists of files. The parsers are first tested one by one and then
 * together through `parsePrivateImMessage`, which also needs the prefix and a private session.
 * Builders produce the wire texts, so a case changes just the detail it is about. Much of the
 * tables is text that comes close to the format and has to stay plain.
 */
import { describe, expect, test } from 'vitest'
import { parseAttachmentNotes } from '../attachments/attachmentNotes.ts'
import { parseImQuote, splitImParts } from '../forwards/chatParts.ts'
import { parseImRecordBlock } from '../forwards/chatRecords.ts'
import { parsePrivateImMessage } from './privateChat.ts'
import { privateImPrefix } from './privateSession.ts'

const session = 'private-im:7'
const message = (payload: string) => `${privateImPrefix}\n${payload}`
/**
 * Begins with a blank line, so it can be put straight behind the words of a message.
 */
const files = (...lines: string[]) => `\n\n[附件文件 · 用 read_file 读取]\n${lines.join('\n')}`

const text = (body: string) => ({ type: 'text', body })
const record = (items: unknown[], fields: object = {}) => ({
  type: 'record',
  body: '[聊天记录]',
  record: { title: '记录', items },
  ...fields,
})
/**
 * Keeps the JSON on a single line between the two markers, which the format requires; `tail` goes
 * directly behind the end marker.
 */
const block = (messages: unknown, tail = '') =>
  message(`【IM记录 v1】\n${JSON.stringify({ version: 1, messages })}\n【IM记录结束】${tail}`)

describe('a block of chat records', () => {
  test('is read with its tail and its text', () => {
    // The text of a quoting message puts the sender and the quoted words above its own, as
    // expected below.
    const quoting = { ...text('b'), quote: { sender: '李', text: 'q' } }
    expect(parseImRecordBlock(block([record([text('a')]), quoting], '\nrest'), session)).toEqual({
      messages: [record([text('a')]), quoting],
      tail: '\nrest',
      text: '[聊天记录]\n\n李：\nq\n\nb',
    })
  })

  // Wraps one text in as many records as `depth` says, so `nested(8)` has eight levels of records.
  const nested = (depth: number): unknown => (depth ? record([nested(depth - 1)]) : text('deep'))
  // The record itself counts as an item too: 1999 texts make 2000 items, which is the most that is
  // read.
  const many = (count: number) => record(Array.from({ length: count }, () => text('x')))

  // One faulty item rejects the whole block, even deep inside a record. The block also needs at
  // least one record, the known version and JSON on one line, and words behind the end marker have
  // to start on a new line.
  test.each([
    ['eight levels', block([nested(8)]), true],
    ['nine levels', block([nested(9)]), false],
    ['2000 items', block([many(1999)]), true],
    ['2001 items', block([many(2000)]), false],
    ['no record', block([text('a')]), false],
    ['no message', block([]), false],
    ['another version', block([record([])]).replace('"version":1', '"version":2'), false],
    ['two lines of JSON', block([record([])]).replace('{"version"', '{\n"version"'), false],
    ['words right behind the end', block([record([])], 'x'), false],
    ['a record in a text', block([record([]), { ...text('a'), record: { title: '', items: [] } }]), false],
    ['a record without a title', block([{ type: 'record', body: '', record: { items: [] } }]), false],
    ['a time that is none', block([record([{ ...text('a'), at: 'now' }])]), false],
    ['a quote without a sender', block([record([{ ...text('a'), quote: { text: 'q' } }])]), false],
    [
      'a quoted file without an id',
      block([
        record([{ ...text('a'), quote: { sender: '', text: '', media: { kind: 'file', name: 'x' } } }]),
      ]),
      false,
    ],
    ['a million characters and more', block([record([text('x'.repeat(1_000_000))])]), false],
  ])('with %s', (_, given, isRead) => expect(parseImRecordBlock(given, session) !== undefined).toBe(isRead))

  // The same block that is fine in a private session is nothing under another session's id.
  test('belongs to a private session', () =>
    expect(parseImRecordBlock(block([record([])]), 'code-1')).toBeUndefined())
})

const part = (number: number | string, total: number | string, body: string) =>
  `【IM 消息 ${number}/${total}】\n${body}`

describe('a message in parts', () => {
  // Line breaks at the end of a body survive. A heading that goes beyond the stated total, such as
  // 3/3 inside the second of two parts, is part of the body.
  test.each([
    [
      [part(1, 2, 'a'), part(2, 2, 'b\n')],
      ['a', 'b\n'],
    ],
    [
      [part(1, 2, 'a\n'), part(2, 2, `b\n${part(3, 3, 'c')}`)],
      ['a\n', `b\n${part(3, 3, 'c')}`],
    ],
    [
      [part(1, 2, ''), part(2, 2, '')],
      ['', ''],
    ],
  ])('%j', (parts, bodies) => expect(splitImParts(parts.join('\n')).map(({ body }) => body)).toEqual(bodies))

  // The split happens wholly or not at all. A single part, leading zeros, a wrong order, a last
  // heading without its line break, words behind a heading or a missing part each leave one item
  // with the text untouched.
  test.each([
    part(1, 1, 'a'),
    `${part('01', 2, 'a')}\n${part(2, 2, 'b')}`,
    `${part(1, '02', 'a')}\n${part(2, '02', 'b')}`,
    `${part(2, 2, 'a')}\n${part(1, 2, 'b')}`,
    `${part(1, 2, 'a')}\n${part(2, 2, '').trimEnd()}`,
    `【IM 消息 1/2】x\n${part(1, 2, 'a')}\n${part(2, 2, 'b')}`,
    part(1, 3, part(2, 3, '')),
  ])('stays whole: %j', (whole) => expect(splitImParts(whole)).toEqual([{ body: whole }]))
})

describe('a quoting message', () => {
  // The body has two lines, to show that all that follows the second marker belongs to it.
  const quoting = (quote: unknown) => `【IM引用】\n${JSON.stringify(quote)}\n【主人本次消息】\n好\n的`
  const media = { kind: 'image', name: 'a.png', fileId: '1' }
  // There are two forms: JSON between markers, and a short one with the sender and the file in
  // brackets. Unknown keys such as `more` are dropped, and media without an id is dropped while
  // its quote stays. The short form takes either case and Windows line breaks, and "a.png(1.5MiB)"
  // comes out with a space before its size.
  test.each([
    [
      quoting({ sender: '李', text: 'q', media, more: 1 }),
      { quote: { sender: '李', text: 'q', media }, body: '好\n的' },
    ],
    [
      quoting({ sender: '李', text: 'q', media: { ...media, fileId: '' } }),
      { quote: { sender: '李', text: 'q' }, body: '好\n的' },
    ],
    [
      '【引用 李】[FILE]\r\n报告 1.pdf (12 KB)\r\n好',
      {
        quote: { sender: '李', text: '报告 1.pdf (12 KB)', media: { kind: 'file', name: '报告 1.pdf' } },
        body: '好',
      },
    ],
    [
      '【引用 李】 [image] a.png(1.5MiB)\n',
      { quote: { sender: '李', text: 'a.png (1.5MiB)', media: { kind: 'image', name: 'a.png' } }, body: '' },
    ],
  ])('%j', (given, parsed) => expect(parseImQuote(given)).toEqual(parsed))

  // In the short form the file needs an extension, a known unit of size and a name that isn't too
  // long; the last row has 256 characters. A text that fails is returned whole as the body.
  test.each([
    quoting({ sender: '李' }),
    quoting([]),
    quoting({ sender: '李', text: 'q' }).replace('【主人', '【他'),
    '【引用 李】[file] a (12 KB)\n好',
    '【引用 李】[file] a.pdf (12 TB)\n好',
    `【引用 李】[file] ${'a'.repeat(252)}.pdf (12 KB)\n好`,
  ])('is plain text otherwise: %j', (given) => expect(parseImQuote(given)).toEqual({ body: given }))
})

// Notes count only as whole lines at the very end, so a word or even a line break behind them
// leaves the text as it is. The name reaches to the last "」" that fits, which keeps the extra
// bracket in "b」". The sentence about the download is replaced by its `fileId`.
test.each([
  ['a\n(附件「b.txt」已收到)', 'a', [{ text: '(附件「b.txt」已收到)', name: 'b.txt' }]],
  [
    'a\n(附件「b」」太大) 可用 private_attachment 工具按需下载该私聊附件（文件 ID：f1）。\n(附件「c」)',
    'a',
    [
      { text: '(附件「b」」太大)', name: 'b」', fileId: 'f1' },
      { text: '(附件「c」)', name: 'c' },
    ],
  ],
  ['(附件「c」)', '', [{ text: '(附件「c」)', name: 'c' }]],
  ['a\n(附件「c」) x', 'a\n(附件「c」) x', []],
  ['(附件「c」)\n', '(附件「c」)\n', []],
])('the notes under %j', (given, body, notes) => expect(parseAttachmentNotes(given)).toEqual({ body, notes }))

describe('a private message', () => {
  const read = (payload: string) => parsePrivateImMessage(message(payload), session)

  // Both the session and the prefix are required; either one missing is enough to refuse.
  test('is none elsewhere', () => {
    expect(parsePrivateImMessage(message('a'), 'code-1')).toBeUndefined()
    expect(parsePrivateImMessage('a', session)).toBeUndefined()
  })

  test('has its files and notes listed apart', () =>
    expect(
      read(
        `hi\n(附件「b」失败)${files('imfile:1 a.txt')}\n\n[附件视频 · 用 watch_video 看,带上你想知道什么]\nim:2 c.mp4`,
      ),
    ).toEqual({
      items: [{ body: 'hi' }],
      files: ['imfile:1 a.txt'],
      videos: ['im:2 c.mp4'],
      notes: [{ text: '(附件「b」失败)', name: 'b' }],
    }))

  // A path in place of a chat file's reference means that the list isn't taken as one: the heading
  // and the path stay in the body, and `files` is empty.
  test('stays as it is when it names files of the computer', () =>
    expect(read(`hi${files('/etc/passwd')}`)).toEqual({
      items: [{ body: `hi${files('/etc/passwd')}` }],
      files: [],
      videos: [],
      notes: [],
    }))

  test('may hold records and words after them', () => {
    // The body is a placeholder for "a.txt", which the message lists as a file below. That is why
    // the expected item has an empty body, even inside a record.
    const item = { ...text('[附件：a.txt]'), type: 'file', sender: '李', at: 5 }
    const given = block(
      [record([item], { sender: '我', at: 1 })],
      `\n看看\n(附件「z」)${files('imfile:1 a.txt')}`,
    )
    expect(parsePrivateImMessage(given, session)).toEqual({
      items: [record([{ ...item, body: '' }]), { body: '看看' }],
      files: ['imfile:1 a.txt'],
      videos: [],
      notes: [{ text: '(附件「z」)', name: 'z' }],
    })
  })

  // The heading sits within the JSON of the record here, and must not be mistaken for the start of
  // a list, which would cut the block apart.
  test('may speak of the heading of the list in a record', () => {
    const given = block([record([text('[附件文件 · 用 read_file 读取] /x')])])
    expect(parsePrivateImMessage(given, session)?.items[0]?.record?.title).toBe('记录')
  })

  // Two parts with the same placeholder, for counting placeholders against files of the same name.
  const twice = `${part(1, 2, '[附件：a]')}\n${part(2, 2, '[附件：a]')}`
  // The quoted file has the same name as the placeholder in the body, so it lays claim to one
  // listed file.
  const quotingFile = `【IM引用】\n${JSON.stringify({ sender: '', text: '', media: { kind: 'file', name: 'a', fileId: '1' } })}\n【主人本次消息】\n[附件：a]`
  // Placeholders go only when there are enough files for all claims to a name. Two placeholders
  // with one file both stay, since it can't be told which one is meant. A quoted file counts as a
  // claim as well: with one file the placeholder stays, with two it goes.
  test.each([
    ['one for one', `[附件：a]${files('imfile:1 a')}`, ['']],
    ['two for one', `${twice}${files('imfile:1 a')}`, ['[附件：a]', '[附件：a]']],
    ['two for two', `${twice}${files('imfile:1 a', 'imfile:2 a')}`, ['', '']],
    ['one for one that is only quoted', `${quotingFile}${files('imfile:1 a')}`, ['[附件：a]']],
    ['one for two, one of them quoted', `${quotingFile}${files('imfile:1 a', 'imfile:2 a')}`, ['']],
  ])('drops placeholders whose files are listed: %s', (_, payload, bodies) =>
    expect(read(payload)!.items.map(({ body }) => body)).toEqual(bodies),
  )
})
