import { parseCallResultReport } from '#shared/calls/callReports.ts'
import { parseCallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import { checkSessionTitle } from '#shared/hosts/sessionTitles.ts'
import { renderGroupNotice } from '#shared/im/groupNotices.ts'
import { redactMailCredentials, stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { redactedErrorText } from '#shared/tasks/errorCleaning.ts'
import { translateTaskErrorLines } from '#shared/tasks/errorLines.ts'
import { unwrapAnswerJson } from '#shared/text/answerJson.ts'
import { extractLinkUrls } from '#shared/text/autolinks.ts'
import { ellipsizeFileName } from '#shared/text/fileNameWidth.ts'
import { parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import { parseInboundEnvelope } from '#shared/transcript/envelopes.ts'
import { messageLayout } from '#shared/transcript/layout.ts'
import { mediaLines, stripMediaLines } from '#shared/transcript/mediaLines.ts'
import { transcriptPreviewText } from '#shared/transcript/previews.ts'
import { privateImPrefix } from '#shared/transcript/privateSession.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import { cutAtTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { rewriteUserText, userTextOf } from '#shared/transcript/userText.ts'

/** How long the text rules take on hostile input. Twice the text must not take much more than twice the time. */

const privateSession = 'private-im:bench'

const rules: Record<string, (text: string) => unknown> = {
  cutAtTranscriptionNote,
  ellipsizeFileName: (text) => ellipsizeFileName(text),
  errorText: redactedErrorText,
  errorLines: (text) => translateTaskErrorLines(text, (line) => line),
  extractLinkUrls: (text) => extractLinkUrls(text, Number.POSITIVE_INFINITY),
  mediaLines: (text) => mediaLines(text),
  assistantLayout: (text) => messageLayout({ role: 'assistant', content: [{ type: 'text', text }] }),
  userLayout: (text) => messageLayout({ role: 'user', content: [{ type: 'text', text }] }),
  parseCallResultReport,
  parseCallTaskPrompt,
  parseInboundEnvelope,
  parseLocationSegments,
  plainTextSummary: (text) => plainTextSummary(text),
  privateMessage: (text) =>
    readableMessageWithFiles(`${privateImPrefix}\n${text}`, (kind) => kind, privateSession),
  readableMessage: (text) => readableMessageWithFiles(text, (kind) => kind),
  redactMailCredentials: (text) => redactMailCredentials(`me@example.org ${text}`),
  renderGroupNotice: (text) => renderGroupNotice(text, (account) => account),
  rewriteUserText: (text) => rewriteUserText(text, 'new'),
  sessionTitle: checkSessionTitle,
  stripMailCredentialMarkers,
  stripMediaLines,
  transcriptPreviewText: (text) => transcriptPreviewText(text),
  unwrapAnswerJson,
  userTextOf,
}

/** Pieces that are repeated to the length wanted; "#" counts up. */
const pieces = [
  ' ',
  '\n',
  ' \n',
  'a',
  '1',
  '"',
  '"""\n',
  "'",
  '`',
  '```\n',
  '~~~ x\n',
  '[',
  '](',
  '[a](',
  '![',
  '(',
  ')',
  '*',
  '**a ',
  '_a ',
  '*a\n',
  '~~a ',
  '|',
  '| -',
  '- ',
  '> ',
  '#',
  '@',
  'a@',
  'a@b.',
  '=a:',
  '//a:',
  '😀',
  '👩‍👩‍👧',
  '\u200d',
  '\u200b',
  '•',
  '【',
  '】(1 a',
  '「」，邀请 a',
  'a:a、',
  'http://',
  'http://)',
  'http://a，',
  'http://a*',
  'http://a**，)',
  '](http://a',
  'eyJ',
  'eyJ.',
  'a.',
  'email',
  'app ',
  '授权码',
  '授权码：aaaaaa# ',
  '授权码：a1b2c3d4 ',
  '[mail-credential:',
  'token',
  'token=',
  'password: "',
  'cookie',
  'X-Amz-',
  '-----BEGIN PRIVATE KEY-----',
  ' at a:1',
  '\n at (',
  ' 完整补丁：',
  '；恢复根：',
  '补丁接收失败：',
  'MEDIA:',
  'MEDIA:/a.png\n',
  '**MEDIA:',
  '[引用] 我:a\n---\n',
  '[引用] ',
  '\n---',
  '\n\n1. a',
  '[附件文件 · 用 read_file 读取]\n',
  'imfile:a# b\n] b\n',
  '\nim:a b#',
  '(附件「a」)\n',
  '[附件：a]\n',
  '\n[request ask:',
  '(以上是群「\n',
  '(群内名册,按你主人的可见范围注入:',
  '可能含口误或识别误差,请结合上下文自行校准理解',
  'a: b\n',
  ' —— @',
  ' 就能让它回复（只有 a',
  '」拉进了群聊 —— @ 就能让它回复（只有 a',
]

/** Beginnings that lead a rule past its first look. */
const openings = [
  '',
  'a 创建了群聊「',
  'a 把电子同事「',
  '【IM 转发】a 从 IM 转来一条消息 —— 来自 b,发送者:c:\n"""\n',
  '【IM 转发】',
  '[上一轮运行期间共排队了 3 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n1. ',
  '【IM引用】\n',
  '【引用 a】[file] a.b',
  '【IM 消息 1/2】\n',
  '【群聊 · a】\n',
  '【同事请求】来自 a\n',
  '【同事消息 · 来自 a】',
  '# 本次电话任务\n',
  '[Phone call result — dial a]\n',
  '[附件文件 · 用 read_file 读取]\n',
  '{"answer":"',
  '授权码',
  'cookie: ',
]

const textOf = (opening: string, piece: string, length: number) => {
  const repeated =
    piece.includes('#') && piece !== '#' ? numbered(piece, length) : piece.repeat(length / piece.length)
  return (opening + repeated).slice(0, length)
}

function numbered(piece: string, length: number) {
  let text = ''
  for (let count = 100; text.length < length; count++) text += piece.replaceAll('#', String(count))
  return text
}

function time(rule: (text: string) => unknown, text: string) {
  const start = performance.now()
  rule(text)
  return performance.now() - start
}

const rows = Object.entries(rules).map(([rule, run]) => {
  let worst = { rule, 'starts with': '', repeats: '', '100 kB': 0, '200 kB': 0 }
  for (const opening of openings) {
    for (const piece of pieces) {
      const [short, long] = [100_000, 200_000].map((length) => time(run, textOf(opening, piece, length)))
      if (long! > worst['200 kB']) {
        worst = { rule, 'starts with': opening, repeats: piece, '100 kB': short!, '200 kB': long! }
      }
    }
  }
  const shown = (text: string) => JSON.stringify(text.slice(0, 20))
  return {
    ...worst,
    'starts with': shown(worst['starts with']),
    repeats: shown(worst.repeats),
    '100 kB': `${worst['100 kB'].toFixed(1)} ms`,
    '200 kB': `${worst['200 kB'].toFixed(1)} ms`,
  }
})
console.table(rows)
