import { parseJson } from '#shared/json.ts'
import { filledText, isRecord, textOf } from '#shared/records.ts'

/** What the speech service, or the computer, says during a call. */
export type CallEvent =
  | { kind: 'state'; state: 'listening' | 'speaking' | 'ended' }
  | { kind: 'heard'; text: string; final: boolean; turnId?: string }
  | { kind: 'heardRevision'; turnId: string; text: string }
  | { kind: 'said'; text: string; turnId?: string; snapshot?: string }
  | { kind: 'play'; data: string; fmt: 's16' | 'f32' }
  | { kind: 'tool'; callId: string; question: string; task?: number }
  | { kind: 'withdraw'; callId: string; message: string; task?: number }
  | { kind: 'barge'; playbackOnly?: true }
  | { kind: 'userSpeaking'; on: boolean }
  | { kind: 'ack'; callId: string; task?: number }
  | { kind: 'unspoken'; text: string }
  | { kind: 'resultSpeaking'; task: number }
  | {
      kind: 'announce'
      key: string
      text: string
      outcome: 'done' | 'failed'
      sessionId?: string
      callIds?: readonly string[]
      requeued?: readonly string[]
    }
  | { kind: 'read'; callIds: readonly string[]; own?: true; requeued?: readonly string[]; sessionId?: string }
  | { kind: 'error'; message: string }
  | { kind: 'none' }

type Message = Record<string, unknown>

const none: CallEvent = { kind: 'none' }

/** Reads one message of the call's socket, or one that the phone made of a computer's notice. */
export function parseCallEvent(message: unknown): CallEvent {
  if (!isRecord(message) || typeof message.t !== 'string' || !Object.hasOwn(readers, message.t)) return none
  return readers[message.t]!(message)
}

const readers: Record<string, (message: Message) => CallEvent> = {
  ready: () => ({ kind: 'state', state: 'listening' }),
  speaking: ({ on }) => ({ kind: 'state', state: on ? 'speaking' : 'listening' }),
  ended: () => ({ kind: 'state', state: 'ended' }),
  closed: () => ({ kind: 'state', state: 'ended' }),
  asr: ({ text, final, turnId }) => ({
    kind: 'heard',
    text: textOf(text),
    final: final === true,
    ...named('turnId', turnId),
  }),
  asrRevision: ({ text, turnId }) => {
    const id = filledText(turnId)
    return id ? { kind: 'heardRevision', turnId: id, text: textOf(text) } : none
  },
  said: ({ text, turnId, snapshot }) => ({
    kind: 'said',
    text: textOf(text),
    ...named('turnId', turnId),
    ...(typeof snapshot === 'string' && { snapshot }),
  }),
  audio: ({ d, fmt }) => ({ kind: 'play', data: textOf(d), fmt: fmt === 's16' ? 's16' : 'f32' }),
  tool: readToolCall,
  barge: ({ playbackOnly }) => ({ kind: 'barge', ...(playbackOnly ? { playbackOnly: true } : {}) }),
  userSpeaking: ({ on }) => ({ kind: 'userSpeaking', on: on === true }),
  ack: ({ callId, task }) => ({
    kind: 'ack',
    callId: textOf(callId),
    ...(isWhole(task) && { task }),
  }),
  unspoken: ({ text }) => ({ kind: 'unspoken', text: textOf(text) }),
  resultSpeaking: ({ task }) => (isWhole(task) && task >= 1 ? { kind: 'resultSpeaking', task } : none),
  hostAnnounce: ({ key, text, outcome, sessionId, callIds, requeued }) => ({
    kind: 'announce',
    key: textOf(key),
    text: textOf(text),
    outcome: outcome === 'failed' ? 'failed' : 'done',
    ...named('sessionId', sessionId),
    ...listed('callIds', callIds),
    ...listed('requeued', requeued),
  }),
  hostCallRead: ({ callIds, own, requeued, sessionId }) => {
    const ids = filledTexts(callIds)
    const back = listed('requeued', requeued)
    if (!ids.length && !('requeued' in back)) return none
    return {
      kind: 'read',
      callIds: ids,
      ...(own === true && ids.length && { own }),
      ...back,
      ...named('sessionId', sessionId),
    }
  },
  error: ({ message }) => ({ kind: 'error', message: textOf(message).replace(/VESSO-Live\s*/gi, '') }),
}

function readToolCall({ name, callId, arguments: given }: Message): CallEvent {
  const text = typeof given === 'string' ? given : '{}'
  const parsed = parseJson(text)
  const fields = isRecord(parsed) ? parsed : {}
  const task = taskNumber(fields.task)
  const about = { callId: textOf(callId), ...(task && { task }) }
  if (name === 'withdraw_task') return { kind: 'withdraw', message: textOf(fields.message).trim(), ...about }
  const question = parsed === undefined ? text : textOf(fields.question)
  return { kind: 'tool', question: question.trim(), ...about }
}

/** The speech model writes the number of a task as 3, "3" or "#3". */
function taskNumber(value: unknown) {
  const task =
    typeof value === 'string' && /^#?\d+$/.test(value.trim()) ? Number(value.trim().replace('#', '')) : value
  return isWhole(task) && task >= 1 ? task : undefined
}

const isWhole = (value: unknown): value is number => Number.isSafeInteger(value)

const filledTexts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => filledText(item) !== undefined) : []

function named<Name extends string>(name: Name, value: unknown) {
  const text = filledText(value)
  return (text === undefined ? {} : { [name]: text }) as { [Key in Name]?: string }
}

function listed<Name extends string>(name: Name, value: unknown) {
  const texts = filledTexts(value)
  return (texts.length ? { [name]: texts } : {}) as { [Key in Name]?: string[] }
}
