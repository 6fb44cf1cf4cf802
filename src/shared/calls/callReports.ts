/*
 * Turns the text of a call report back into data, and tells it from an ordinary message. Both
 * parsers go through `reading`, which splits the text into lines and turns a `NoReport` into
 * undefined. They match the first line, collect the "Key: value" lines into a map, and then read
 * the spoken lines from where the fields ended. The helpers throw rather than return a failure, so
 * no parser hands out a report that is half read. The wording in the tables and patterns must
 * match the text exactly.
 */
import { parseBeijingMinute } from '../beijingTime.ts'
import { definedFields } from '../definedFields.ts'

/**
 * The keys are the words of the report, the values what the rest of the program works with. Any
 * wording that isn't a key here makes the whole text an ordinary message.
 */
const outcomes = {
  answered: 'answered',
  'not answered': 'no_answer',
  'line busy': 'busy',
  'rejected by the callee': 'rejected',
  'phone switched off or out of service': 'powered_off',
  'reached voicemail or a call-answering assistant': 'voicemail',
  'the call did not go through': 'failed',
  'not confirmed': 'unknown',
  'cancelled before it was placed': 'cancelled',
} as const

const outcomeSources = {
  "the carrier's call report": 'receipt',
  "the phone platform's call record": 'query',
  'inferred from the conversation, not confirmed by the platform': 'inferred',
} as const

const hangups = {
  'our phone AI': 'ai',
  'the callee': 'callee',
  'the user (hang-up button)': 'user',
  'the call time limit': 'timeout',
  'not known': 'unknown',
} as const

const statuses = {
  'scheduled, not placed yet': 'scheduled',
  'still dialing': 'dialing',
  'in the call': 'in_call',
  ended: 'ended',
  failed: 'failed',
  cancelled: 'cancelled',
} as const

const transcriptSources = {
  'as played on the line': 'played',
  "from our phone AI's own log (lines the callee talked over may not have been heard in full)": 'model',
} as const

/**
 * No label is the start of another one, so their order doesn't matter; keep it so when adding one.
 * Everything but the label is copied into the turn.
 */
const speakers = [
  {
    label:
      'Assistant (added mid-call through outbound_call_say / outbound_call_answer, as an instruction to the phone AI): ',
    role: 'owner',
    by: 'assistant',
  },
  { label: 'AI: ', role: 'assistant' },
  { label: 'Callee: ', role: 'user' },
  { label: 'User (added mid-call, as an instruction to the phone AI): ', role: 'owner' },
] as const

const unconfirmed =
  'no — the server did not confirm that the call ended; the outcome below is the last state seen'
const planned = 'planned by the server per the retry plan; its result arrives as its own message'
const undelivered = ' [never reached the phone AI — the call ended first]'
const interrupted = ' [cut off — the callee spoke over it]'

export interface CallReportTurn {
  role: 'assistant' | 'user' | 'owner'
  content: string
  interrupted?: true
  undelivered?: true
  /** The assistant added the line, not the user. */
  by?: 'assistant'
}

/** How a call that the assistant had placed went. */
export interface CallResultReport {
  dialId: string
  calleeName: string
  number: string
  principal?: string
  outcome: (typeof outcomes)[keyof typeof outcomes]
  outcomeSource?: (typeof outcomeSources)[keyof typeof outcomeSources]
  /**
   * False when the report has the line "Final", which says that the end wasn't confirmed.
   */
  confirmed: boolean
  lastStatus?: (typeof statuses)[keyof typeof statuses]
  outcomeDetail?: string
  durationSec?: number
  durationEstimated?: true
  chargedCredits?: number
  hangupBy?: (typeof hangups)[keyof typeof hangups]
  failure?: string
  transcriptSource: (typeof transcriptSources)[keyof typeof transcriptSources]
  turns: CallReportTurn[]
  omittedTurns?: number
  batchId?: string
  batchIndex?: number
  batchSize?: number
  /**
   * Milliseconds since 1970 in UTC, converted from the China time in the report.
   */
  scheduledAt?: number
  attempt?: number
  retryOf?: string
  retryPlan?: { afterSec: number; times: number }
  retryPlanned?: true
}

/** A question that came up during a call and waits for an answer. */
export interface CallQuestionReport {
  dialId: string
  questionId: string
  calleeName: string
  number: string
  principal?: string
  question: string
  turns: CallReportTurn[]
  earlierTurns?: number
}

/** Raised inside the readers only: one line out of form and the text is an ordinary message. */
class NoReport extends Error {}

/**
 * Wraps a reader that may throw. The check of the opening words lets other texts go without
 * splitting them, and errors other than `NoReport` are passed on, so that a real bug doesn't look
 * like an ordinary message.
 */
const reading =
  <Report>(read: (lines: string[]) => Report) =>
  (text: unknown): Report | undefined => {
    if (typeof text !== 'string' || !text.trimStart().startsWith('[Phone call ')) return undefined
    const lines = text.replaceAll('\r\n', '\n').trim().split('\n')
    // Trimming the text leaves blanks at the end of its first line, where the pattern expects the
    // bracket to be last.
    lines[0] = lines[0]!.trim()
    try {
      return read(lines)
    } catch (error) {
      if (error instanceof NoReport) return undefined
      throw error
    }
  }

export const parseCallResultReport = reading((lines): CallResultReport => {
  const [, dialId = ''] = matched(/^\[Phone call result — dial (\S+)\]$/, lines[0])
  const { fields, end } = readFields(lines, 'Transcript: ')
  // A missing field gives undefined, but one that is there and doesn't fit its pattern ends the
  // reading. Fields are looked up by key, so their order is free and unknown ones are ignored.
  const value = fieldReader(fields)
  // "1 min 5 s" gives 1 * 60 + 5 = 65 seconds. In "45 s" the minutes are missing and count as 0.
  const duration = value(
    'Duration',
    /^(?:(\d+) min )?(\d+) s( \(estimated — no carrier report gave the exact time\))?$/,
  )
  const batch = value('Batch', /^(\S+)(?: \(call (\d+) of (\d+) placed together\))?$/)
  const retry = value(
    'Retry plan',
    /^if not answered, busy or switched off, call again (\d+) min later, at most (\d+) more times?$/,
  )
  const attempt = value('Attempt', /^(\d+)(?: of up to \d+)?(?: \(retry of dial (\S+)\))?$/)
  const scheduled = value('Scheduled for', /^(.*) \(Asia\/Shanghai\)$/)
  const scheduledAt = scheduled && parseBeijingMinute(scheduled[1]!)
  const confirmed = !exactly(fields.get('Final'), unconfirmed)
  // A missing line also leaves `scheduledAt` undefined, so only a line whose time can't be read is
  // refused.
  if (scheduled && scheduledAt === undefined) throw new NoReport()

  const transcript = readTranscript(lines, end)
  // Empty texts and a count of 0 omitted lines become undefined, to be left out like fields that
  // the report lacks.
  return definedFields({
    dialId,
    ...readCallee(fields),
    outcome: word(outcomes, required(fields, 'Outcome')),
    outcomeSource: optionalWord(outcomeSources, fields.get('Outcome source')),
    confirmed,
    lastStatus: optionalWord(statuses, fields.get('Last known status')),
    outcomeDetail: fields.get('Outcome detail') || undefined,
    durationSec: duration && Number(duration[1] ?? 0) * 60 + Number(duration[2]),
    durationEstimated: duration?.[3] ? true : undefined,
    chargedCredits: numberIn(value('Line fee charged', /^(\d+) credits\b/)?.[1]),
    hangupBy: optionalWord(hangups, fields.get('Hung up by')),
    failure: fields.get('Failure reason') || undefined,
    transcriptSource: transcript.source,
    turns: transcript.turns,
    omittedTurns: readOmitted(lines.slice(transcript.end), dialId) || undefined,
    batchId: batch?.[1],
    batchIndex: numberIn(batch?.[2]),
    batchSize: numberIn(batch?.[3]),
    scheduledAt,
    attempt: numberIn(attempt?.[1]),
    retryOf: attempt?.[2],
    retryPlan: retry && { afterSec: Number(retry[1]) * 60, times: Number(retry[2]) },
    retryPlanned: exactly(fields.get('Next attempt'), planned) || undefined,
  })
})

export const parseCallQuestionReport = reading((lines): CallQuestionReport => {
  const [, dialId = '', questionId = ''] = matched(
    /^\[Phone call question — dial (\S+), question (\S+)\]$/,
    lines[0],
  )
  const { fields, end } = readFields(lines, 'Call so far: ')
  const question = required(fields, 'Question')
  // When nothing was recorded there is no match to take apart, and the count falls back to "0".
  const [, count = '0', earlier] =
    lines[end] === 'Call so far: no lines recorded yet'
      ? []
      : matched(/^Call so far: (\d+) lines?(?: \(the (\d+) earlier lines? left out\))?$/, lines[end])
  // The index after the last spoken line. With the header at 4 and a count of 1 it is 6, which a
  // text of six lines just reaches.
  const turnsEnd = end + 1 + Number(count)
  // The count must agree with the text: too few lines are refused, and so is anything but blank
  // lines after them.
  if (!question || turnsEnd > lines.length || lines.slice(turnsEnd).some((line) => line.trim())) {
    throw new NoReport()
  }
  return definedFields({
    dialId,
    questionId,
    ...readCallee(fields),
    question,
    turns: lines.slice(end + 1, turnsEnd).map(readTurn),
    earlierTurns: numberIn(earlier) || undefined,
  })
})

function matched(pattern: RegExp, line: string | undefined): RegExpExecArray {
  const match = pattern.exec(line ?? '')
  if (!match) throw new NoReport()
  return match
}

/** The lines "Key: value" up to the one that opens the next section. */
function readFields(lines: readonly string[], nextSection: string) {
  const fields = new Map<string, string>()
  // The first line is skipped, as it is the title. Stopping at the section's header keeps a spoken
  // "Callee: " line from overwriting the field of that name.
  const end = lines.findIndex((line, at) => at > 0 && line.startsWith(nextSection))
  if (end < 0) throw new NoReport()
  for (const line of lines.slice(1, end)) {
    // Only the first colon with a blank splits, so "Callee: 王: 先生" keeps "王: 先生" as its value. A
    // line without one, even an empty line, is refused. If a key comes twice, the later value
    // stays.
    const keyEnd = line.indexOf(': ')
    if (keyEnd <= 0) throw new NoReport()
    fields.set(line.slice(0, keyEnd), line.slice(keyEnd + 2))
  }
  return { fields, end }
}

type Fields = ReadonlyMap<string, string>

/**
 * An empty value counts as present; a caller that needs text checks for it.
 */
function required(fields: Fields, key: string): string {
  const value = fields.get(key)
  if (value === undefined) throw new NoReport()
  return value
}

const fieldReader = (fields: Fields) => (key: string, pattern: RegExp) => {
  const value = fields.get(key)
  return value === undefined ? undefined : matched(pattern, value)
}

function word<Words extends Record<string, string>>(words: Words, text: string): Words[keyof Words] {
  // Asks for own keys, as "toString" would otherwise find the inherited method.
  if (!Object.hasOwn(words, text)) throw new NoReport()
  return words[text] as Words[keyof Words]
}

const optionalWord = <Words extends Record<string, string>>(words: Words, text: string | undefined) =>
  text === undefined ? undefined : word(words, text)

/** A field that can say one thing only. */
function exactly(value: string | undefined, expected: string): boolean {
  // A missing field is fine and gives false; any wording but the expected one is refused.
  if (value !== undefined && value !== expected) throw new NoReport()
  return value !== undefined
}

const numberIn = (digits: string | undefined) => (digits === undefined ? undefined : Number(digits))

function readCallee(fields: Fields) {
  const name = required(fields, 'Callee')
  // The number keeps its digits only: "138-0013 8000" becomes "13800138000".
  return definedFields({
    calleeName: name === '(no name)' ? '' : name,
    number: required(fields, 'Number').replace(/\D/g, ''),
    principal: fields.get('On behalf of') || undefined,
  })
}

function readTranscript(lines: readonly string[], at: number) {
  const header = lines[at]!.slice('Transcript: '.length)
  // The greedy group runs to the last ")." of the line, so a source that contains parentheses
  // comes out whole.
  const silent = /^none — no speech was recorded \((.*)\)\.$/.exec(header)
  if (silent) return { source: word(transcriptSources, silent[1]!), turns: [], end: at + 1 }
  const [, count, source = ''] = matched(
    /^(\d+) lines?, (.*)\. "Callee" lines are speech recognition and may contain homophone errors\.$/,
    header,
  )
  // Lines from here on aren't spoken ones; `readOmitted` gets them. A count that reaches beyond
  // the text is refused, as slicing would just return fewer turns.
  const end = at + 1 + Number(count)
  if (end > lines.length) throw new NoReport()
  const turns = lines
    .slice(at + 1, end)
    .map(readTurn)
    .map(withFate)
  return { source: word(transcriptSources, source), turns, end }
}

function readTurn(line: string): CallReportTurn {
  const speaker = speakers.find(({ label }) => line.startsWith(label))
  if (!speaker) throw new NoReport()
  const { label, ...turn } = speaker
  return { ...turn, content: line.slice(label.length) }
}

/** A remark at the end of a line says that it wasn't heard. */
function withFate(turn: CallReportTurn): CallReportTurn {
  // Each role has one remark of its own. The other one, at the end of such a line, stays part of
  // the content.
  const [remark, fate] =
    turn.role === 'owner'
      ? [undelivered, { undelivered: true as const }]
      : [interrupted, { interrupted: true as const }]
  const { content } = turn
  return content.endsWith(remark) ? { ...turn, content: content.slice(0, -remark.length), ...fate } : turn
}

/** How many lines of the transcript the report leaves out, as its last line says. */
function readOmitted(lines: readonly string[], dialId: string): number {
  // Blank lines don't count. No line means that nothing was left out; otherwise there must be
  // exactly one, and it must name the same dial as the title.
  const [line, ...others] = lines.filter((text) => text.trim())
  if (line === undefined) return 0
  const [, count, id] = matched(
    /^\[(\d+) more lines? not included here; the full transcript stays on the server under dial (\S+)\]$/,
    line,
  )
  if (others.length || id !== dialId) throw new NoReport()
  return Number(count)
}
