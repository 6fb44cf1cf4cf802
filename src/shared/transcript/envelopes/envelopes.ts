/*
 * Reads texts that were delivered on behalf of others into envelopes with a kind, a label, a body
 * and whatever the header names. A table pairs each fixed opening with a reader; the parser finds
 * the row, splits the first line from the payload and lets the reader pick out its fields. The
 * readers share helpers that take file lists, instructions and context off the payload, so that
 * the body keeps what was written. Files come off before instructions, and instructions before the
 * request line, because each step looks at the end of the text. Fields without a value are removed
 * at the end.
 */
import { definedFields } from '#shared/definedFields.ts'
import { splitAttachmentBlocks, splitImFileRefs } from '../attachments/attachments.ts'
import { askTail, groupTails, letterTail, receiptTail, replyTail } from './envelopeTails.ts'

/** A message between colleagues wakes nobody once the exchange has had more hops than this. */
export const usualHopLimit = 400

/** Cards fold a longer body. */
export const colleagueMarkClampChars = 240

type EnvelopeKind =
  'letter' | 'receipt' | 'group' | 'ask' | 'reply' | 'peer' | 'peer-undelivered' | 'peer-files-missing'

/** What a computer or the relay delivers to an assistant on behalf of others. */
export interface InboundEnvelope {
  kind: EnvelopeKind
  label: string
  body: string
  /**
   * The sender's name, or the group's name when `kind` is "group".
   */
  from?: string
  to?: string
  delegationId?: string
  requestId?: string
  /**
   * How many receipts the text stands for; 1 when the header gives no usable number.
   */
  count?: number
  messageId?: string
  fromColleagueId?: string
  hop?: number
  /**
   * The limit that the header names, as in "hop 2 of 9". Without it `usualHopLimit` applies.
   */
  hopMax?: number
  failure?: 'refused' | 'expired'
  files?: string[]
}

/** The first line behind its opening, cut at "】", and what follows that line. */
interface Marked {
  /**
   * Trimmed. Empty for a request from a colleague, whose opening already includes the "】".
   */
  name: string
  rest: string
  payload: string
}

/**
 * A label returned here replaces the one in the table, since the reader's fields are spread last.
 */
type Reader = (marked: Marked) => Omit<InboundEnvelope, 'kind' | 'label'> & { label?: string }

/**
 * No opening is the beginning of another, so the order of the rows doesn't matter. Keep it so when
 * adding one, for the first match wins.
 */
const openings: readonly { opening: string; kind: EnvelopeKind; label: string; read: Reader }[] = [
  {
    opening: '【委派 · ',
    kind: 'letter',
    label: '委派',
    read: ({ name, rest, payload }) => ({
      delegationId: name,
      from: senderIn(rest),
      ...withChatFiles(payload, letterTail),
    }),
  },
  {
    opening: '【委派回执',
    kind: 'receipt',
    label: '委派回执',
    read: ({ name, payload }) => ({
      count: countIn(name),
      ...withChatFiles(payload, receiptTail),
    }),
  },
  {
    opening: '【群聊 · ',
    kind: 'group',
    label: '群聊',
    // The context goes first, then each known tail is tried in turn on what the one before left,
    // then the roster. When `rest` doesn't name an outside program, the spread gets false and adds
    // nothing.
    read: ({ name, rest, payload }) => ({
      ...(rest.startsWith('外部程序通过 API 向你提问(') && { label: '外部调用' }),
      from: name,
      body: stripGroupRoster(groupTails.reduce(stripSuffix, stripGroupContext(payload))),
    }),
  },
  {
    opening: '【同事请求】来自 ',
    kind: 'ask',
    label: '同事请求',
    read: ({ rest, payload }) => {
      // The instructions must be gone before the request line is looked for, because that line
      // counts only as the last one.
      const { body, files } = withChatFiles(payload, askTail)
      return { from: rest.trim(), files, ...parseRequestLine(body) }
    },
  },
  {
    opening: '【助理回复 · ',
    kind: 'reply',
    label: '助理回复',
    read: ({ name, rest, payload }) => ({
      requestId: name,
      from: senderIn(rest),
      ...withChatFiles(payload, replyTail),
    }),
  },
  {
    opening: '【同事消息 · 来自 ',
    kind: 'peer',
    label: '同事消息',
    read: ({ name, rest, payload }) => {
      const { body, files, videos } = splitAttachmentBlocks(payload)
      // Without a match the empty list leaves both numbers undefined. "hop 401" gives 401 and no
      // limit, "hop 2 of 9" gives 2 and 9.
      const [, hop, hopMax] = /hop (\d+)(?: of (\d+))?/.exec(rest) ?? []
      return {
        from: name,
        messageId: messageIdIn(rest),
        fromColleagueId: /sender colleague id (\S+)/.exec(rest)?.[1],
        hop: hop ? Number(hop) : undefined,
        hopMax: hopMax ? Number(hopMax) : undefined,
        body: body.trim(),
        files: [...files, ...videos],
      }
    },
  },
  {
    opening: '【同事消息未送达 · 发给 ',
    kind: 'peer-undelivered',
    label: '同事消息未送达',
    // Only the two known failures are read; any other word behind the dot leaves the field out.
    read: ({ name, rest, payload }) => ({
      to: name,
      messageId: messageIdIn(rest),
      failure: /·\s*(refused|expired)/.exec(rest)?.[1] as InboundEnvelope['failure'],
      body: payload.trim(),
    }),
  },
  {
    opening: '【同事消息附件未收到 · 发给 ',
    kind: 'peer-files-missing',
    label: '同事消息附件未收到',
    read: ({ name, rest, payload }) => ({ to: name, messageId: messageIdIn(rest), body: payload.trim() }),
  },
]

/** Whether the computer keeps a message between colleagues back, for they have written to and fro too often. */
export const markHopLimitExceeded = ({ kind, hop = 0, hopMax = usualHopLimit }: InboundEnvelope) =>
  kind === 'peer' && hop > hopMax

/**
 * Ignores blank space in front and returns undefined for a text without a known opening or with a
 * malformed header. For "【委派回执 ×3】\n好" the header is " ×3】" and the payload "好", which makes the
 * name "×3" and the count 3. A text of one line has an empty payload.
 */
export function parseInboundEnvelope(text: string): InboundEnvelope | undefined {
  const whole = text.trimStart()
  const marker = openings.find(({ opening }) => whole.startsWith(opening))
  if (!marker) return undefined
  const { opening, kind, label, read } = marker
  const lineEnd = whole.indexOf('\n')
  const header = whole.slice(opening.length, lineEnd < 0 ? undefined : lineEnd)
  const payload = lineEnd < 0 ? '' : whole.slice(lineEnd + 1)
  const marked = kind === 'ask' ? { name: '', rest: header, payload } : readHeader(header, payload)
  // The receipt's opening ends in the middle of the bracket, so other words could follow it. Only
  // nothing or "×" with digits is accepted there.
  if (!marked || (kind === 'receipt' && !/^(?:×\d+)?$/.test(marked.name))) return undefined
  return withoutEmptyFields({ kind, label, ...read(marked) })
}

/**
 * Cuts at the first "】" of the header line. A bracket that closes on a later line doesn't count,
 * since the payload isn't searched.
 */
function readHeader(header: string, payload: string): Marked | undefined {
  const nameEnd = header.indexOf('】')
  if (nameEnd < 0) return undefined
  return { name: header.slice(0, nameEnd).trim(), rest: header.slice(nameEnd + 1), payload }
}

/**
 * Keeps the body even when it is empty, and a hop of 0 as well, for only undefined and empty
 * strings are dropped. An empty list of files is left out.
 */
const withoutEmptyFields = ({ kind, label, body, files, ...fields }: InboundEnvelope): InboundEnvelope => {
  const given = Object.entries(fields).filter(([, value]) => value !== undefined && value !== '')
  return { kind, label, body, ...Object.fromEntries(given), ...(files?.length && { files }) }
}

/**
 * Skips the "×" in front. An empty name becomes 0, and a row of digits too long for a number
 * becomes Infinity; both count as 1.
 */
const countIn = (name: string) => {
  const count = Number(name.slice(1))
  return count > 0 && Number.isFinite(count) ? count : 1
}

const senderIn = (rest: string) => rest.replace(/^来自\s*/, '').trim()

const messageIdIn = (rest: string) => /\bpeer:[A-Za-z0-9-]+/.exec(rest)?.[0]

/**
 * Splits the files off first: they stand behind the instructions and would keep the tail from
 * being found at the end.
 */
function withChatFiles(payload: string, tail: string) {
  const { body, refs } = splitImFileRefs(payload)
  return { body: stripSuffix(body, tail), files: refs }
}

/** Takes the suffix off the end of the trimmed text. */
function stripSuffix(text: string, suffix: string): string {
  const trimmed = text.trim()
  // The suffix must not be empty: every text ends with it, and slicing to -0 would leave nothing.
  return trimmed.endsWith(suffix) ? trimmed.slice(0, -suffix.length).trim() : trimmed
}

/** The last line of a request carries its id. */
export function parseRequestLine(text: string): { body: string; requestId?: string } {
  const body = text.trim()
  const start = body.startsWith('[request ask:') ? 0 : -1
  // A missing line gives -1 + 1 = 0, which `||` turns back into -1; a real match is at least 1. In
  // "a\n[request ask:1]" the break is at 1, so the line starts at 2.
  const lineAt = Math.max(start, body.lastIndexOf('\n[request ask:') + 1 || -1)
  // A line break further on means that the request line isn't the last, so it stays part of the
  // body.
  if (lineAt < 0 || body.includes('\n', lineAt)) return { body }
  const requestId = /^\[request (ask:[^\s·\]]+)/.exec(body.slice(lineAt))?.[1]
  return definedFields({ body: body.slice(0, lineAt).trim(), requestId })
}

/** Drops the messages that the computer adds for context. */
function stripGroupContext(text: string): string {
  const opening = '(以上是群「'
  // Takes the last such line and cuts from there to the end. The break in front is part of the
  // search, so the same words in the middle of a line don't count.
  const at = text.lastIndexOf(`\n${opening}`)
  if (at >= 0) return text.slice(0, at)
  return text.startsWith(opening) ? '' : text
}

/** Drops the list of the group's members that the computer adds. */
function stripGroupRoster(text: string): string {
  const at = text.lastIndexOf('(群内名册,按你主人的可见范围注入:')
  // Cuts only where the roster opens the text or a line; a mention within a sentence stays.
  return at === 0 || (at > 0 && text[at - 1] === '\n') ? text.slice(0, at).trim() : text
}
