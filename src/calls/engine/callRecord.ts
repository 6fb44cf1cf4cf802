/** The message that a call leaves in its conversation, as the computer wrote it. */
interface CallRecordParts {
  head: string
  transcript: string
  /** Leads to the recording; empty without one. */
  mediaLine: string
  /** What has become of the recording. */
  status: { kind: CallRecordStatus | 'absent'; line: string }
  /** Where the recording stopped, or that the call was cut off. */
  notes: string[]
}

interface TranscriptTurn {
  /** Empty when the line names nobody. */
  who: string
  text: string
}

type CallRecordStatus = 'landed' | 'pending' | 'failed' | 'none'

const statusOpenings: readonly (readonly [string, CallRecordStatus])[] = [
  ['本次通话已录音。', 'landed'],
  ['本次通话录音正在上传…', 'pending'],
  ['录音上传失败：', 'failed'],
  ['本次通话未录音：', 'none'],
]
const interruptedOpening = '通话因 App 退出而中断'
const untoldHeading = '电话里没来得及播报的事项:'

/** Longer transcripts are folded at first. */
export const transcriptPreviewChars = 240
const transcriptPreviewTurns = 4

const statusOf = (line: string) => statusOpenings.find(([opening]) => line.startsWith(opening))?.[1]

const isNote = (line: string) =>
  line.startsWith(interruptedOpening) || (line.startsWith('录音在 ') && /处停止|处中断/.test(line))

export function parseCallRecord(text = ''): CallRecordParts {
  const [head = '', ...lines] = text.split('\n')
  const mediaLine = lines.find((line) => /^[ \t]*MEDIA:/.test(line)) ?? ''
  const record: CallRecordParts = {
    head,
    transcript: '',
    mediaLine,
    status: { kind: 'absent', line: '' },
    notes: [],
  }
  const said: string[] = []
  for (const whole of lines) {
    if (mediaLine && whole === mediaLine) continue
    const line = whole.trim()
    const kind = statusOf(line)
    if (kind) record.status = { kind, line }
    else if (isNote(line)) record.notes.push(line)
    else said.push(whole)
  }
  return { ...record, transcript: said.join('\n').trim() }
}

export const parseTranscriptTurns = (text: string): TranscriptTurn[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => {
      const [, who, said] = /^\*\*(.+?)\*\*:(.*)/s.exec(line) ?? []
      return who && said !== undefined ? { who: who.trim(), text: said.trim() } : { who: '', text: line }
    })

export const isLongTranscript = (turns: readonly TranscriptTurn[]): boolean =>
  turns.length > transcriptPreviewTurns ||
  turns.reduce((sum, { who, text }) => sum + who.length + text.length, 0) > transcriptPreviewChars

/** The first line of a record, and what was said in the call. */
export function splitCallRecord(text: string): { head: string; lines: string[] } {
  const [head = '', ...lines] = text.trim().split('\n')
  const end = lines.findIndex((line) => isTail(line.trim()))
  return { head: head.trim(), lines: end < 0 ? lines : lines.slice(0, end) }
}

const isTail = (line: string) =>
  line === untoldHeading ||
  statusOf(line) !== undefined ||
  line.startsWith(interruptedOpening) ||
  /^录音在 \d+:\d\d:\d\d 处/.test(line)
