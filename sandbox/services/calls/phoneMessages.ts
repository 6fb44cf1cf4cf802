/*
 * Defines which messages a phone may send during a call and turns a raw frame into a typed one.
 * `readPhoneMessage` parses the JSON, takes off `t`, and lets the reader of that name check the
 * remaining fields. The small readers at the top add limits to the general ones, and the types are
 * derived from the readers, so the two can't drift apart. Bad input ends in a `ShapeError`, which
 * the socket answers without dropping the call.
 */
import {
  anyText,
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { frameBytes } from './Ear.ts'
import { checkVoice } from './voices.ts'

const positive: Reader<number> = (value, name) => {
  const number = count(value, name)
  if (number === 0) throw new ShapeError(`${name} must be at least 1`)
  return number
}

/** A list that is left out when nothing is in it. */
const someOf =
  <Item>(reader: Reader<Item>, most = Number.POSITIVE_INFINITY): Reader<Item[]> =>
  (value, name) => {
    const list = listOf(reader)(value, name)
    // Empty lists are refused: a sender with no items has to omit the field.
    if (list.length === 0 || list.length > most) throw new ShapeError(`${name} has ${list.length} items`)
    return list
  }

const upTo =
  (most: number): Reader<string> =>
  (value, name) => {
    const given = text(value, name)
    // Counts code points, so an emoji made of two UTF-16 units takes one place.
    if ([...given].length > most) throw new ShapeError(`${name} is longer than ${most} characters`)
    return given
  }

const base64: Reader<Buffer> = (value, name) => {
  const given = text(value, name)
  const bytes = Buffer.from(given, 'base64')
  // `Buffer.from` skips characters that aren't base64 instead of throwing, so the bytes are
  // encoded again and compared. "AAA" comes back as "AAA=" and is refused for its missing padding.
  if (bytes.toString('base64') !== given) throw new ShapeError(`${name} must be base64`)
  return bytes
}

const microphoneFrame: Reader<Buffer> = (value, name) => {
  const bytes = base64(value, name)
  // With frames of 640 bytes, 638 passes, while 639 is odd and 642 too long.
  if (bytes.length > frameBytes || bytes.length % 2)
    throw new ShapeError(`${name} must be ${frameBytes} bytes, or an even number below`)
  return bytes
}

/** The tail says that the text was cut. */
const resultText = upTo(900 + '……(以下略)'.length)

const outcome = oneOf('done', 'failed')
export const codec = oneOf('vp8', 'vp9', 'h264', 'jpeg')
export type Codec = ReturnType<typeof codec>

const ledgerEntry = object({
  task: positive,
  summary: upTo(80),
  status: oneOf('running', 'done', 'failed', 'withdrawn'),
  step: optional(upTo(60)),
  note: optional(upTo(60)),
  noteStep: optional(positive),
  steps: optional(positive),
  phase: optional(oneOf('permission', 'compacting', 'retrying')),
  started: optional(oneOf(true)),
  delivery: optional(oneOf('queued', 'folded', 'read')),
  into: optional(positive),
  about: optional(positive),
  coveredBy: optional(positive),
  withdraws: optional(positive),
  withdrawTold: optional(oneOf('read', 'unread')),
})
export type LedgerEntry = ReturnType<typeof ledgerEntry>

/**
 * Unlike `someOf` this lets an empty list through, so a ledger without entries is valid.
 */
const most = (list: Reader<LedgerEntry[]>, limit: number): Reader<LedgerEntry[]> => {
  return (value, name) => {
    const entries = list(value, name)
    if (entries.length > limit) throw new ShapeError(`${name} has more than ${limit} entries`)
    return entries
  }
}

/** What a phone may say during a call, by its type. */
const readers = {
  start: object({
    voice: checkVoice,
    video: optional(object({ source: oneOf('camera'), codecs: someOf(codec) })),
    instructions: text,
    history: optional(someOf(object({ role: oneOf('user', 'assistant'), text }))),
    hotwords: optional(someOf(text)),
    progress: oneOf(true),
    withdraw: oneOf(true),
    role: optional(oneOf('code')),
  }),
  audio: object({ d: microphoneFrame }),
  sinkIdle: object({}),
  taskAccepted: object({ callId: text, task: positive, summary: upTo(41), queued: optional(oneOf(true)) }),
  taskDelivery: object({
    callId: text,
    task: positive,
    state: oneOf('folded', 'queued', 'started'),
    into: optional(positive),
    ahead: optional(count),
  }),
  taskWaiting: object({ callId: text }),
  ledger: object({ entries: most(listOf(ledgerEntry), 12) }),
  toolResult: object({
    callId: text,
    text: resultText,
    status: oneOf('done', 'failed', 'withdrawn', 'covered'),
  }),
  announce: object({ task: positive, text, summary: anyText, outcome }),
  videoState: object({ source: oneOf('camera'), enabled: flag }),
  videoFrame: object({ source: oneOf('camera'), codec: optional(oneOf('jpeg')), key: flag, d: base64 }),
  stop: object({}),
}

type Readers = typeof readers
/**
 * A reader added to the table shows up here and in the union below by itself.
 */
export type PhoneMessages = { [Type in keyof Readers]: ReturnType<Readers[Type]> }
export type PhoneMessage =
  | { [Type in keyof Readers]: { t: Type; fields: PhoneMessages[Type] } }[keyof Readers]
  | { t: 'diag'; fields: { event: string } }

/** Reads one frame; throws a `ShapeError` for whatever a phone never says. */
export function readPhoneMessage(data: string): PhoneMessage {
  const { t, ...fields } = record(parsed(data), 'message')
  // The event is part of the type: "diag.audio.stall" gives the event "audio.stall". Any name of
  // this form is taken, but no other field may come with it.
  const diagnostic = /^diag\.([\w.-]+)$/.exec(String(t))
  if (diagnostic) {
    object({})(fields, 'diag')
    return { t: 'diag', fields: { event: diagnostic[1]! } }
  }
  // `hasOwn` keeps inherited names such as "toString" from being taken for a reader.
  if (typeof t !== 'string' || !Object.hasOwn(readers, t)) throw new ShapeError(`unknown message ${t}`)
  const type = t as keyof Readers
  // The cast is needed because TypeScript can't tie the chosen reader to the matching member of
  // the union.
  return { t: type, fields: readers[type](fields, type) } as PhoneMessage
}

function parsed(data: string): unknown {
  try {
    return JSON.parse(data)
  } catch {
    // Turned into a `ShapeError` because the socket rethrows other errors instead of answering
    // them.
    throw new ShapeError('a message is not JSON')
  }
}
