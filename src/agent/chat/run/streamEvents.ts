/*
 * Turns untyped values from a computer into typed conversation events, and sorts raw events by
 * what they tell of a turn. Reading goes in two steps: a table of checks first decides by type
 * whether the needed fields are there, then a second table names the one field that must be read
 * into a record of its own. The two predicates at the end skip these checks and look at the type
 * alone.
 */
import { isRecord } from '#shared/records.ts'
import type { AgentStreamEvent } from '#shared/transcript/liveRun.ts'
import { readMessage, readPart, readToolResult } from '#shared/transcript/readMessage.ts'

type Fields = Record<string, unknown>
type Check = (fields: Fields) => boolean

/** Events about a request to the user. */
export type AskEvent =
  | { type: 'ask-ping' }
  | { type: 'ask-answered'; permissionId?: string; questionId?: string }
  | { type: 'permission-ask'; permissionId: string; request?: unknown }
  | { type: 'question-ask'; questionId: string; request?: unknown }

/** What a computer answers to a new turn while another one runs. */
export type HandoverEvent = { type: 'queued' | 'inserted'; id?: string; deliveryConsumed?: boolean }

/**
 * The table of checks is keyed by the types in this union, so a type added here doesn't compile
 * until it has a check.
 */
export type ConversationEvent = AgentStreamEvent | AskEvent | HandoverEvent

const isText = (value: unknown) => typeof value === 'string'
/**
 * With no names given the check passes, as there is nothing to fail.
 */
const has =
  (test: (value: unknown) => boolean, ...names: string[]): Check =>
  (fields) =>
    names.every((name) => test(fields[name]))
const texts = (...names: string[]) => has(isText, ...names)
const numbers = (...names: string[]) => has((value) => typeof value === 'number', ...names)
/**
 * Tests for a record before the inner check runs, since that check reads fields and would throw on
 * undefined.
 */
const within =
  (name: string, check: Check): Check =>
  (fields) =>
    isRecord(fields[name]) && check(fields[name])
/**
 * For events whose type says enough; their other fields go unchecked to whoever handles them.
 */
const anything: Check = () => true

const isMessage: Check = ({ id, content }) => isText(id) && Array.isArray(content)

/** What each event must carry to be understood. */
const checks: Record<ConversationEvent['type'], Check> = {
  'message-start': texts('messageId'),
  'text-delta': texts('text'),
  'reasoning-delta': texts('text'),
  'tool-call-start': texts('id'),
  'tool-call': within('block', texts('id')),
  'tool-output': texts('toolUseId', 'chunk'),
  'tool-result': within('result', texts('toolUseId')),
  'compaction-start': numbers('tokensBefore'),
  compaction: numbers('tokensBefore', 'tokensAfter'),
  'delivery-prepared': within('message', isMessage),
  'user-inserted': within('message', isMessage),
  'delivery-consumed': within('message', texts('id')),
  'delivery-withdrawn': texts('id'),
  'lease-wait': anything,
  'phone-task-result': anything,
  'image-read-progress': texts('phase'),
  'turn-retry': anything,
  'gateway-notice': anything,
  usage: within('message', anything),
  error: texts('message'),
  done: anything,
  aborted: anything,
  'message-stop': within('message', isMessage),
  'fusion-start': ({ models }) => Array.isArray(models),
  'fusion-delta': texts('text'),
  'fusion-turn': numbers('speaker', 'round'),
  'fusion-round': numbers('round'),
  'fusion-consult': numbers('round'),
  'fusion-consult-end': anything,
  'fusion-end': texts('status'),
  'ask-ping': anything,
  'ask-answered': anything,
  'permission-ask': texts('permissionId'),
  'question-ask': texts('questionId'),
  queued: anything,
  inserted: anything,
}

const read = {
  message: readMessage,
  result: readToolResult,
  // The type is set after the spread, so it wins over one that the block brings along.
  block: (block: unknown) => readPart({ ...(block as Fields), type: 'tool_use' }),
  // Keeps finite numbers and drops the rest: [1, '2', NaN] becomes [1], and a value that is no
  // array becomes an empty one.
  indices: (places: unknown) => (Array.isArray(places) ? places.filter(Number.isFinite) : []),
}

/** What in an event is a record of its own. */
const nested: Partial<Record<ConversationEvent['type'], keyof typeof read>> = {
  'tool-call': 'block',
  'tool-result': 'result',
  'delivery-prepared': 'message',
  'user-inserted': 'message',
  usage: 'message',
  'message-stop': 'message',
  'image-read-progress': 'indices',
}

/** An event that a computer sent; nothing when it is unknown here or lacks what makes it up. */
export function readStreamEvent(value: unknown): ConversationEvent | undefined {
  // An own key is required, because a type such as "toString" would otherwise find an inherited
  // function and pass as known.
  if (!isRecord(value) || typeof value.type !== 'string' || !Object.hasOwn(checks, value.type))
    return undefined
  const type = value.type as ConversationEvent['type']
  // Must come before the nested read: for most nested fields it makes sure that there is a record
  // to read.
  if (!checks[type](value)) return undefined
  const name = nested[type]
  // The name serves twice, as the field in the event and as its reader. The event is copied rather
  // than changed; one without a nested field is returned as the same object.
  return (name ? { ...value, [name]: read[name](value[name]) } : value) as ConversationEvent
}

/**
 * Typed as unknown because it is asked about raw events, and it holds types that the checks above
 * don't know, such as "control_request". "error" is not among them, so an error alone doesn't show
 * that the turn was taken up.
 */
const runProgressEventTypes: ReadonlySet<unknown> = new Set([
  'message-start',
  'reasoning-delta',
  'text-delta',
  'tool-call-start',
  'tool-call',
  'tool-output',
  'tool-result',
  'permission-asked',
  'permission-resolved',
  'question-ask',
  'permission-ask',
  'control_request',
  'message-stop',
  'usage',
  'compaction',
  'compaction-start',
  'auto-check',
  'auto-look',
  'memory-recall',
  'turn-retry',
  'user-inserted',
  'inserted',
  'aborted',
  'done',
  'queued',
])

/** Whether the event shows that the computer has taken the turn up. */
export const isRunProgressEvent = (event: unknown) => isRecord(event) && runProgressEventTypes.has(event.type)

/**
 * "aborted" and "done" are in both sets, so the two predicates don't exclude each other. A value
 * that is no record, such as undefined, counts as an end and not as progress.
 */
const runEndTypes: ReadonlySet<unknown> = new Set(['aborted', 'done', 'error'])

/** Whether the event may come of a turn that never began. */
export const isRunEnd = (event: unknown) => !isRecord(event) || runEndTypes.has(event.type)
