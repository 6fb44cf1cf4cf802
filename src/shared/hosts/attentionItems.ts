import { definedFields } from '../definedFields.ts'
import { filledText, isNumberBetween, isRecord, textOf } from '../records.ts'

/** One thing that an agent waits for: leave to do something, or an answer. */
export interface AttentionItem {
  /** Unique on its host; for a question it is the question's id. */
  id: string
  /** The format: 1, or nothing for a record of an older host. */
  v?: number
  /** Grows with every change. */
  revision: number
  kind: string
  state: string
  /** When it came up, in ms. */
  at: number
  /** "workspace" for an assistant, "code" for sessions and colleagues. */
  world: string
  sessionId?: string
  runId: string
  /** The name of its conversation. */
  label?: string
}

type AttentionState = Omit<AttentionItem, 'at'>

const identity = ['id', 'sessionId', 'runId', 'world', 'kind'] as const
const isSameRequest = (one: AttentionState, other: AttentionState) =>
  identity.every((key) => one[key] === other[key])

/** Whether the next copy of a request for the user replaces the current one; a settled one stays settled. */
export const isNewerAttentionItem = (current: AttentionState, next: AttentionState): boolean =>
  isSameRequest(current, next) &&
  next.revision > current.revision &&
  (current.state === 'pending' || next.state !== 'pending')

/** Whether a copy that was asked for replaces the current one; one that says nothing new does so, too. */
export const mayReplaceAttentionItem = (current: AttentionState | undefined, next: AttentionState): boolean =>
  current?.v !== 1 ||
  isNewerAttentionItem(current, next) ||
  (isSameRequest(current, next) && next.revision === current.revision && next.state === current.state)

/** The last moment that a `Date` can hold. */
const endOfTime = 8.64e15

const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

/** What a host or a relay says of a request; nothing where it says too little. */
export function readAttentionItem(value: unknown): AttentionItem | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!isRecord(value) || !id || typeof value.state !== 'string') return undefined
  return definedFields({
    id,
    v: typeof value.v === 'number' ? value.v : undefined,
    revision: numberOf(value.revision),
    kind: textOf(value.kind),
    state: value.state,
    at: isNumberBetween(value.at, 0, endOfTime) ? value.at : 0,
    world: textOf(value.world),
    sessionId: filledText(value.sessionId),
    runId: textOf(value.runId),
    label: filledText(value.label),
  })
}
