/*
 * Checks the plain text functions behind messages, without rendering: notices of ended background
 * work, what the editor offers of a sent message and what is sent after an edit, and the words of
 * a quote. The tables pair an input with its exact result.
 */
import { expect, test } from 'vitest'
import { locationBlockText } from '#shared/text/locationBlocks.ts'
import { privateImPrefix } from '#shared/transcript/envelopes/privateSession.ts'
import { formatQuotedText } from '#shared/transcript/quotes.ts'
import { formatTranscribedText } from '#shared/transcript/transcriptionNotes.ts'
import { backgroundEndNotice } from './backgroundEndNotice.ts'
import { editableText, resentText } from './own/resentText.ts'
import { quotedWords, quoteOf } from './quoteLine.ts'

/**
 * Returns the key itself, so the expectations are the untranslated Chinese words.
 */
const tr = (text: string) => text

// The task's name ends at the first colon, full-width or not: 跑测试：退出码 1 leaves 跑测试. A failed task
// is told as ended, like a finished one. The last row only resembles a notice and gives undefined.
test.each([
  ['[3 个后台任务先后完成]\n…', '后台执行已结束（3）'],
  ['[自动代码审查] 完成', '自动代码审查已结束'],
  ['[自动代码审查] 没能完成', '⚠️ 自动代码审查未完成'],
  [' [后台任务完成] 整理文档\n详情', '后台执行已结束 · 整理文档'],
  ['✅ 后台任务完成', '后台执行已结束'],
  ['[后台任务失败] 跑测试：退出码 1', '后台执行已结束 · 跑测试'],
  ['❌后台任务失败 a:b', '后台执行已结束 · a'],
  ['[后台进程退出] x', '⚠️ 后台进程退出'],
  ['后台任务完成了吗？', undefined],
])('%j is told as %j', (text, notice) => expect(backgroundEndNotice(text, tr)).toBe(notice))

const attached = '看一下\n\n[附件文件 · 用 read_file 读取]\n/tmp/a.pdf'
const place = locationBlockText({ lat: 31.2, lng: 121.4, coordinateSystem: 'WGS-84', name: '东门' })
const secret = '密码是 •••[mail-credential:abc]，试试'

// Each row holds the stored text, what the editor shows of it, what the user makes of that and
// what is then sent. The credential's reference is out of sight in the editor and comes back only
// where its bullets were kept.
test.each([
  ['plain words', '你好', '你好', '再见', '再见'],
  [
    'a quote stays',
    formatQuotedText({ role: 'assistant', text: 'x' }, '你好'),
    '你好',
    '再见',
    '[引用] 你:x\n---\n再见',
  ],
  ['a place stays', `东门见\n\n${place}`, '东门见', '西门见', `西门见\n\n${place}`],
  ['a place alone gets words', place, '', '这里见', `这里见\n\n${place}`],
  ['attachments stay', attached, '看一下', '再看', attached.replace('看一下', '再看')],
  [
    'a hidden password stays',
    secret,
    '密码是 •••，试试',
    '密码 ••• 对吗',
    '密码 •••[mail-credential:abc] 对吗',
  ],
  ['unless its bullets went', secret, '密码是 •••，试试', '算了', '算了'],
])('written anew: %s', (_, text, editable, edited, sent) => {
  expect(editableText(text, false)).toBe(editable)
  expect(resentText(text, edited, false)).toBe(sent)
})

// A single space counts as nothing typed, and the dictated part is still sent.
test('dictated words stay below what is typed', () => {
  const text = formatTranscribedText('看图', '这里是说的话', tr)
  expect(editableText(text, true)).toBe('看图')
  expect(resentText(text, '再看', true)).toBe(text.replace('看图', '再看'))
  expect(resentText(text, ' ', true)).toBe(formatTranscribedText('', '这里是说的话', tr))
})

// Undefined means that there is nothing to edit, unlike the empty string that a place alone gives.
test('what others wrote a part of is not written anew', () => {
  const batch =
    '[上一轮运行期间共排队了 2 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n1. a\n\n2. b'
  expect(editableText(batch, false)).toBeUndefined()
  expect(editableText(`${privateImPrefix}\n你好`, false, 'private-im:7')).toBeUndefined()
})

// The signs in C# and #2 are part of the words and stay, while those that open a heading go.
test('a quoted reply shows its words without the marks of its headings', () => {
  const { text } = quoteOf('assistant', '# Plan\n\nFirst **this**.\n\n## Later\n\nC# and #2.')
  expect(quotedWords(text)).toBe('Plan First this. Later C# and #2.')
})
