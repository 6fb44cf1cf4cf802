/*
 * Turns unknown data into parts and messages that can be drawn, without throwing on wrong types.
 * Shapes map field names to small readers, and mended applies a shape to a record; fitting and
 * listOf carry this into nested records and lists. Each reader hands back the very value it got
 * when that is fine, so an intact message comes out as the same object. readMessage mends the
 * fields first and then unwraps answers written as JSON.
 */
import { fieldsOf, givenText, isRecord, textOf } from '../records.ts'
import { unwrapAnswerJson } from '../text/answerJson.ts'
import type {
  AudioPart,
  SessionMessage,
  SessionMessagePart,
  TodoItem,
  ToolResult,
} from './sessionMessages.ts'

type Fields = Record<string, unknown>
/** What each field has to be; a field that isn't named stays as it came. */
type Shape = Record<string, (value: unknown) => unknown>

/**
 * Nothing is converted: '9', NaN and Infinity all become undefined.
 */
const maybeNumber = (value: unknown) => (Number.isFinite(value) ? value : undefined)
const count = (value: unknown) => maybeNumber(value) ?? 0
const maybeRecord = (value: unknown) => (isRecord(value) ? value : undefined)
const nothing = () => undefined

/** The same record when nothing had to be mended, so that it isn't drawn anew. */
function mended(fields: Fields, shape: Shape): Fields {
  const changes = Object.entries(shape).flatMap(([name, read]) => {
    const value = read(fields[name])
    // Compared by identity, so a reader that copies a good value would make the whole record new
    // each time. A missing field that reads as undefined counts as unchanged and adds no key.
    return value === fields[name] ? [] : [[name, value] as const]
  })
  return changes.length ? { ...fields, ...Object.fromEntries(changes) } : fields
}

const fitting = (shape: Shape) => (value: unknown) => (isRecord(value) ? mended(value, shape) : undefined)

/**
 * Items that read as undefined are dropped: with maybeNumber, [1, 2, 'x'] becomes [1, 2]. The
 * comparison of lengths is needed there, since the items that remain all match their places.
 * Anything but an array gives undefined.
 */
function listOf(read: (value: unknown) => unknown) {
  return (value: unknown) => {
    if (!Array.isArray(value)) return undefined
    const items = value.map(read).filter((item) => item !== undefined)
    return items.length === value.length && items.every((item, at) => item === value[at]) ? value : items
  }
}

/**
 * For lists that a caller may loop over unchecked: a missing one becomes [] instead of undefined.
 */
const someOf = (read: (value: unknown) => unknown) => (value: unknown) => listOf(read)(value) ?? []

/**
 * Without a usable number of bytes the whole record goes; a bad diffBytes only loses itself.
 */
const lean = (value: unknown) =>
  isRecord(value) && maybeNumber(value.bytes) !== undefined
    ? mended(value, { diffBytes: maybeNumber })
    : undefined

const image: Shape = {
  // Set whatever was there, because pictures inside a tool result pass through this shape without
  // anyone having checked their type.
  type: () => 'image',
  mediaType: textOf,
  dataBase64: textOf,
  source: givenText,
  name: givenText,
}

export const readTodos = someOf(maybeRecord) as (value: unknown) => TodoItem[]

/**
 * Required numbers fall back to 0 and the required lists to []. The consults may be absent and
 * then stay undefined.
 */
const fusionRun: Shape = {
  createdAt: count,
  status: textOf,
  models: someOf(fitting({ label: textOf, model: textOf, role: givenText })),
  maxRounds: count,
  rounds: maybeNumber,
  turns: someOf(fitting({ speaker: count, round: count, text: textOf, verdict: givenText })),
  consults: listOf(fitting({ round: count, question: textOf })),
  consensus: givenText,
  dissent: givenText,
}

/** Deliberations as a session keeps them. */
export const readFusionRuns = someOf(fitting(fusionRun))

const details: Record<string, Shape> = {
  diff: {
    path: textOf,
    oldText: givenText,
    newText: givenText,
    additions: maybeNumber,
    deletions: maybeNumber,
  },
  widget: { html: textOf, title: givenText },
  todos: { todos: readTodos },
  media: { mediaType: textOf, path: givenText, url: givenText, name: givenText },
}

function readDetails(value: unknown) {
  if (!isRecord(value) || typeof value.kind !== 'string') return undefined
  // A plain lookup would also find inherited names such as 'constructor'. Details of an unknown
  // kind stay as they came, but those without a kind in text are dropped.
  return Object.hasOwn(details, value.kind) ? mended(value, details[value.kind]!) : value
}

const toolResult: Shape = {
  toolUseId: textOf,
  toolName: givenText,
  content: textOf,
  displayContent: givenText,
  images: listOf(fitting(image)),
  details: readDetails,
  lean,
}

/**
 * Keyed by the part types, so the compiler asks for a shape as soon as a new type is added.
 */
const parts: Record<SessionMessagePart['type'], Shape> = {
  text: { text: textOf },
  image,
  audio: {
    mediaType: textOf,
    source: textOf,
    durationMs: maybeNumber,
    waveform: listOf(maybeNumber),
    name: givenText,
    transcription: fitting({ status: textOf, text: givenText, error: givenText }),
  },
  reasoning: { text: textOf, native: givenText, lean },
  tool_use: { id: textOf, name: (value) => textOf(value) || 'tool', input: fieldsOf },
  tool_result: toolResult,
}

const nothingToSee: SessionMessagePart = { type: 'text', text: '' }

/**
 * A part that can be drawn, whatever the computer wrote. One of a kind that nobody here knows stays as it came, and
 * what is no part at all keeps its place, by which the others are asked for.
 */
export function readPart(value: unknown): SessionMessagePart {
  if (!isRecord(value) || typeof value.type !== 'string') return nothingToSee
  // An unknown kind gets an empty shape, with which mended returns the same object.
  const known = Object.hasOwn(parts, value.type) ? parts[value.type as SessionMessagePart['type']] : {}
  return mended(value, known) as unknown as SessionMessagePart
}

/** A recording that lies on a computer. */
export const readAudioPart = (value: unknown) =>
  isRecord(value) && value.type === 'audio' && textOf(value.source)
    ? (readPart(value) as AudioPart)
    : undefined

export const readToolResult = (value: unknown) => mended(fieldsOf(value), toolResult) as unknown as ToolResult

/**
 * readPart never gives undefined, so no part is dropped here and positions hold.
 */
const readParts = listOf(readPart)

const message: Shape = {
  id: textOf,
  role: (value) => (value === 'user' || value === 'tool' ? value : 'assistant'),
  // An empty string is no list either and ends as [], so the content is an array in every case.
  content: (value) =>
    typeof value === 'string' && value ? [{ type: 'text', text: value }] : (readParts(value) ?? []),
  createdAt: maybeNumber,
  runId: givenText,
  model: givenText,
  usage: maybeRecord,
  outputTiming: maybeRecord,
  runStop: maybeRecord,
  runOutcome: maybeRecord,
  // Kept only with both numbers; a record such as {} is dropped whole.
  compaction: (value) =>
    isRecord(value) && Number.isFinite(value.tokensBefore) && Number.isFinite(value.tokensAfter)
      ? value
      : undefined,
  noOutputReason: givenText,
  continuationRetry: givenText,
  wireHash: givenText,
  live: nothing,
}

/** A message that can be drawn, whatever the computer wrote. */
export const readMessage = (value: unknown) =>
  withPlainAnswer(mended(fieldsOf(value), message) as unknown as SessionMessage)

/**
 * Relies on the mended message: content has to be an array and the role settled. If no text
 * changes, the same object goes back, as mended does.
 */
function withPlainAnswer(message: SessionMessage): SessionMessage {
  if (message.role !== 'assistant') return message
  const content = message.content.map((part) => {
    const text = part.type === 'text' ? unwrapAnswerJson(part.text) : undefined
    return part.type === 'text' && text !== undefined && text !== part.text ? { ...part, text } : part
  })
  return content.some((part, at) => part !== message.content[at]) ? { ...message, content } : message
}
