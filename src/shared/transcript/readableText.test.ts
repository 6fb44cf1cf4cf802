/*
 * Feeds hand-built, marked-up texts through the readable form, the missing-file lines and the
 * previews, and compares the exact strings and file lists that come back. The fixtures at the top
 * are shared, so a change to one shifts the expectations in several tables. Forwards, quotes and
 * private records recur in the readable and the preview tables because the two show the same input
 * differently.
 */
import { describe, expect, test } from 'vitest'
import { attachmentKindLabel } from './attachments/chatFile.ts'
import { missingAttachmentLines } from './attachments/missingAttachments.ts'
import { parsePrivateImMessage } from './envelopes/privateChat.ts'
import { privateImPrefix } from './envelopes/privateSession.ts'
import { formatImForward } from './forwards/forwards.ts'
import { transcriptPreviewText } from './previews.ts'
import { readableMessageText, readableMessageWithFiles, readablePrivateImWithFiles } from './readableText.ts'

const heading = '[附件文件 · 用 read_file 读取]'
/**
 * The count in the opening line and the item numbers come from the same arguments, so they agree:
 * two items announce 2 and are listed as `1.` and `2.`.
 */
const batch = (...items: string[]) =>
  `[上一轮运行期间共排队了 ${items.length} 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n${items.map((item, at) => `${at + 1}. ${item}`).join('\n\n')}`
const forward = { from: '我', origin: '群「x」', sender: '李', body: ' 明天 ' }
const session = 'private-im:1'
const quoted = { sender: '李', text: '在吗' }
/**
 * The second item has a blank body, so its quote speaks for it; the third has words of its own, so
 * its quote shows only where quotes are asked for.
 */
const records = [
  {
    type: 'record',
    body: '[记录]',
    record: {
      title: '群记录',
      items: [
        { type: 'text', sender: '李', body: '早' },
        { type: 'text', sender: '王', body: ' ', quote: quoted },
        { type: 'text', body: '好', quote: quoted },
      ],
    },
  },
]
const privateRecords = `${privateImPrefix}\n【IM记录 v1】\n${JSON.stringify({ version: 1, messages: records })}\n【IM记录结束】\n看看\n(附件「a」)`
const privateFile = `${privateImPrefix}\n[附件：a.txt]\n\n${heading}\nimfile:1 a.txt`

describe('the readable form of a message', () => {
  // A path needs a slash or a file ending: `a.pdf` becomes a file, `word` stays text. In the batch
  // row the middle item is only a quote, so `q` becomes its paragraph and the whole has no
  // `quote`.
  test.each([
    [` a\n\n${heading}\n/b.txt`, { text: 'a', files: ['/b.txt'] }],
    [`a\n\n  MEDIA: "/x/y.png" \n\n\nb\n${heading}\n/c`, { text: 'a\n\nb', files: ['/x/y.png', '/c'] }],
    ['MEDIA:word', { text: 'MEDIA:word', files: [] }],
    ['MEDIA: a.pdf', { text: '', files: ['a.pdf'] }],
    ['a\n**MEDIA: /x/b.zip** (2.1 KB)', { text: 'a', files: ['/x/b.zip'] }],
    ['media:/a.png', { text: 'media:/a.png', files: [] }],
    ['[引用] 我:q\n---\n[引用] 你:r\n---\na', { text: 'a', files: [], quote: { role: 'user', text: 'q' } }],
    [batch('a', '[引用] 我:q\n---', `b\n${heading}\n/c`), { text: 'a\n\nq\n\nb', files: ['/c'] }],
    [formatImForward({ ...forward, note: '看' }), { text: '明天\n\n看', files: [] }],
    [
      formatImForward({ ...forward, body: '[文件] a', attachments: ['imfile:1 a'] }),
      { text: '', files: ['imfile:1 a'] },
    ],
  ])('%j', (text, readable) => expect(readableMessageText(text)).toEqual(readable))

  test('of a private chat', () => {
    expect(readableMessageText(privateRecords, session)).toEqual({
      text: '李：早\n\n王：在吗\n\n好\n\n看看\n\n(附件「a」)',
      files: [],
    })
    expect(readableMessageText(privateFile, session)).toEqual({ text: '', files: ['imfile:1 a.txt'] })
    // Without the session id the private envelope isn't tried, so its prefix stays in the text.
    expect(readableMessageText(privateFile).text).toContain('主人')
  })
})

// A bare `a.txt` in a sentence doesn't count as naming the file; it has to follow a bracketed
// mark. A name may hold a bracket itself, as `b] c` does.
test.each([
  ['see [文件] a.txt  \n', ['/x/a.txt'], ''],
  ['see a.txt', ['/x/a.txt', 'im:1 b', 'imfile:2 c.png'], '[文件] a.txt\n[视频] b\n[图片] c.png'],
  ['[a] b] c\n] c', ['imfile:1 b] c', 'imfile:2 c', 'imfile:3 bc'], '[文件] bc'],
  ['a', [], ''],
])('of %j the files %j are missing', (text, refs, lines) =>
  expect(missingAttachmentLines(text, refs, attachmentKindLabel)).toBe(lines),
)

test.each([
  [`a\n${heading}\n/b.txt`, 'a\n\n[文件] b.txt'],
  ['[引用] 我:q\n---', 'q'],
  ['', ''],
])('%j leaves the conversation with its files named', (text, shared) =>
  expect(readableMessageWithFiles(text, attachmentKindLabel)).toBe(shared),
)

// `在吗` comes twice: in place of the blank body of 王, and ahead of `好`.
test('private messages are shared with what they quote', () =>
  expect(readablePrivateImWithFiles(parsePrivateImMessage(privateRecords, session)!)).toBe(
    '李：早\n\n王：在吗\n\n在吗\n\n好\n\n看看\n\n(附件「a」)',
  ))

describe('the preview of a message', () => {
  // With two quotes and a blank body the preview shows the last, `r`, whereas the readable form
  // keeps the first.
  test.each([
    ['a\nb', 'a\nb'],
    [`${heading}\n/a.txt`, '📄 a.txt'],
    [`${heading}\n/a.txt\n/b.txt`, '📄 a.txt +1'],
    [`hi\n\n${heading}\n/a.txt`, 'hi'],
    ['[引用] 我:q\n---', 'q'],
    ['[引用] 我:q\n---\n[引用] 你:r\n---\n ', 'r'],
    [batch('a', `${heading}\n/b`), 'a · 📄 b'],
    [formatImForward({ ...forward, note: '看' }), '看'],
    [formatImForward({ ...forward, body: '【记录】(2 条)\n李: a\n王: b' }), '记录'],
    [formatImForward({ ...forward, body: '[文件] a', attachments: ['imfile:1 a'] }), '📄 a'],
    [formatImForward({ ...forward, body: '' }), ''],
  ])('%j', (text, preview) => expect(transcriptPreviewText(text)).toBe(preview))

  test('of a private chat', () => {
    // A record is previewed by its title, not by its items.
    expect(transcriptPreviewText(privateRecords, session)).toBe('群记录 · 看看 · (附件「a」)')
    expect(transcriptPreviewText(privateFile, session)).toBe('📄 a.txt')
  })
})
