import { parseCallResultReport } from '#shared/calls/callReports.ts'
import { parseCallTaskPrompt } from '#shared/calls/taskPrompts.ts'
import { sessionTitleLength } from '#shared/hosts/sessionTitles.ts'
import { renderGroupNotice } from '#shared/im/groupNotices.ts'
import { redactMailCredentials, stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { redactedErrorText } from '#shared/tasks/errorCleaning.ts'
import { translateTaskErrorLines } from '#shared/tasks/errorLines.ts'
import { unwrapAnswerJson } from '#shared/text/answerJson.ts'
import { extractLinkUrls } from '#shared/text/autolinks.ts'
import { ellipsizeFileName } from '#shared/text/fileNameWidth.ts'
import { parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { plainTextSummary } from '#shared/text/plainTextSummary.ts'
import { mediaLines, stripMediaLines } from '#shared/transcript/attachments/mediaLines.ts'
import { parseInboundEnvelope } from '#shared/transcript/envelopes/envelopes.ts'
import { privateImPrefix } from '#shared/transcript/envelopes/privateSession.ts'
import { messageLayout } from '#shared/transcript/layout.ts'
import { transcriptPreviewText } from '#shared/transcript/previews.ts'
import { readableMessageWithFiles } from '#shared/transcript/readableText.ts'
import { cutAtTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { rewriteUserText, userTextOf } from '#shared/transcript/userText.ts'

/** How long the text rules take on hostile input. Twice the text may take little more than twice the time. */
const allowedGrowth = 3
/** What other work on the machine may add. */
const noiseMs = 100

const forwardOpening = '【IM 转发】a 从 IM 转来一条消息 —— 来自 b,发送者:c:\n"""\n'
const batchOpening =
  '[上一轮运行期间共排队了 3 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。]\n\n1. '
const attachmentOpening = '[附件文件 · 用 read_file 读取]\n'
const userTexts = [forwardOpening, batchOpening, attachmentOpening, '[引用] 我:']

interface Rule {
  run(text: string): unknown
  /** Beginnings that lead the rule past its first look. */
  openings?: readonly string[]
}

const sameLabel = (kind: string) => kind

const rules: Record<string, Rule> = {
  cutAtTranscriptionNote: { run: cutAtTranscriptionNote, openings: ['a\n\n'] },
  ellipsizeFileName: { run: (text) => ellipsizeFileName(text) },
  extractLinkUrls: {
    run: (text) => extractLinkUrls(text, Number.POSITIVE_INFINITY),
    openings: ['**http://a.b/', '(http://a.b/', 'http://'],
  },
  mediaLines: { run: (text) => mediaLines(text), openings: ['MEDIA:', '**MEDIA:'] },
  'messageLayout, assistant': {
    run: (text) => messageLayout({ role: 'assistant', content: [{ type: 'text', text }] }),
    openings: ['⚠️ 已中断:同一个调用('],
  },
  'messageLayout, user': {
    run: (text) => messageLayout({ role: 'user', content: [{ type: 'text', text }] }),
    openings: ['[Image ', '[手机持续任务 '],
  },
  parseCallResultReport: {
    run: parseCallResultReport,
    openings: ['[Phone call result — dial ', '[Phone call result — dial a]\n'],
  },
  parseCallTaskPrompt: { run: parseCallTaskPrompt, openings: ['# 本次电话任务\n'] },
  parseInboundEnvelope: {
    run: parseInboundEnvelope,
    openings: ['【群聊 · a】\n', '【同事请求】来自 a\n', '【同事消息 · 来自 a】', '【委派回执'],
  },
  parseLocationSegments: { run: parseLocationSegments, openings: ['```tovra-location\n'] },
  plainTextSummary: { run: (text) => plainTextSummary(text), openings: ['[a](', '**a '] },
  readableMessageWithFiles: {
    run: (text) => readableMessageWithFiles(text, sameLabel),
    openings: userTexts,
  },
  'readableMessageWithFiles, private': {
    run: (text) => readableMessageWithFiles(`${privateImPrefix}\n${text}`, sameLabel, 'private-im:1'),
    openings: [
      '【IM引用】\n',
      '【引用 a】[file]',
      '【引用 a】[file] a.b',
      '【IM 消息 1/2】\n',
      attachmentOpening,
    ],
  },
  redactedErrorText: { run: redactedErrorText, openings: ['password', 'cookie: ', 'a:'] },
  redactMailCredentials: {
    run: redactMailCredentials,
    openings: ['me@example.org ', 'me@example.org 授权码'],
  },
  renderGroupNotice: {
    run: (text) => renderGroupNotice(text, (account) => account),
    openings: ['a 创建了群聊「', 'a 把电子同事「'],
  },
  rewriteUserText: { run: (text) => rewriteUserText(text, 'new'), openings: userTexts },
  sessionTitleLength: { run: sessionTitleLength },
  stripMailCredentialMarkers: { run: stripMailCredentialMarkers, openings: ['[mail-credential:a]'] },
  stripMediaLines: { run: stripMediaLines },
  transcriptPreviewText: { run: (text) => transcriptPreviewText(text), openings: userTexts },
  translateTaskErrorLines: { run: (text) => translateTaskErrorLines(text, (line) => line) },
  unwrapAnswerJson: { run: unwrapAnswerJson, openings: ['{"answer":"'] },
  userTextOf: { run: userTextOf, openings: userTexts },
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

const textOf = (opening: string, piece: string, length: number) => {
  const isNumbered = piece.includes('#') && piece !== '#'
  const repeated = isNumbered ? numbered(piece, length) : piece.repeat(length / piece.length)
  return (opening + repeated).slice(0, length)
}

function numbered(piece: string, length: number) {
  const parts: string[] = []
  for (let count = 100, size = 0; size < length; count++) {
    parts.push(piece.replaceAll('#', String(count)))
    size += parts.at(-1)!.length
  }
  return parts.join('')
}

function time(run: Rule['run'], text: string) {
  const start = performance.now()
  run(text)
  return performance.now() - start
}

/** The least of several runs, which the garbage collector spoils least. */
const steadyTime = (run: Rule['run'], text: string) =>
  Math.min(...Array.from({ length: 5 }, () => time(run, text)))

const shown = (text: string) => JSON.stringify(text).slice(0, 24)

const rows = Object.entries(rules).map(([rule, { run, openings = [] }]) => {
  const inputs = ['', ...openings].flatMap((opening) => pieces.map((piece) => ({ opening, piece })))
  const times = inputs.map(({ opening, piece }) => time(run, textOf(opening, piece, 100_000)))
  const slowest = inputs[times.indexOf(Math.max(...times))]!
  const [short, long] = [100_000, 200_000].map((length) =>
    steadyTime(run, textOf(slowest.opening, slowest.piece, length)),
  )
  return {
    rule,
    'slowest input': `${shown(slowest.opening)} ${shown(slowest.piece)} …`,
    '100 kB': `${short!.toFixed(1)} ms`,
    '200 kB': `${long!.toFixed(1)} ms`,
    'too slow': long! > short! * allowedGrowth + noiseMs,
  }
})
console.table(rows)
if (rows.some((row) => row['too slow'])) process.exitCode = 1
