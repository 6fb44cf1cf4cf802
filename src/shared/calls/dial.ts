import { latestTime } from '../beijingTime.ts'
import { definedFields } from '../definedFields.ts'
import type { World } from '../hosts/sessionIds.ts'
import { filledText, finiteNumber, isNumberBetween, isRecord, textOf, trimmedText } from '../records.ts'

/** The assistant's tools for phoning somebody on the user's behalf. */
export const outboundCallToolNames = [
  'outbound_call',
  'outbound_call_say',
  'outbound_call_answer',
  'outbound_call_cancel',
] as const

const dialStatuses = ['scheduled', 'dialing', 'in_call', 'ended', 'failed', 'cancelled'] as const
const dialOutcomes = [
  'answered',
  'no_answer',
  'busy',
  'rejected',
  'powered_off',
  'voicemail',
  'failed',
  'unknown',
  'cancelled',
] as const
/** The carrier's report, the phone platform's record, or only what was said. */
export const outcomeSources = ['receipt', 'query', 'inferred'] as const
const hangupParties = ['ai', 'callee', 'user', 'timeout', 'unknown'] as const
const principalSources = ['stated', 'oa', 'nickname'] as const

type DialStatus = (typeof dialStatuses)[number]
export type DialOutcome = (typeof dialOutcomes)[number]

/** One line of a call. */
export interface DialTurn {
  /** The phone AI, the callee, or whoever added a line to the call. */
  role: 'assistant' | 'user' | 'owner'
  content: string
  /** 0 when it isn't known. */
  at: number
  /** The callee talked over it. */
  interrupted?: true
  /** The words that were heard on the line, or those of the phone AI's log. */
  source?: 'played' | 'model'
  /** Added lines only, as all below: the phone AI has passed it on. */
  delivered?: boolean
  by?: 'owner' | 'assistant'
  /** What the callee had asked. */
  questionId?: string
  question?: string
}

/** A telephone call that the relay has placed, or will place. */
export interface OutboundDial {
  id: string
  to: string
  calleeName: string
  onBehalfOf: string
  opening: string
  task: string
  status: DialStatus
  outcome?: DialOutcome
  callId?: string
  createdAt: number
  endedAt?: number
  /** Somebody has asked for its end. */
  hangup: boolean
  error?: string
  turns: readonly DialTurn[]
  /** The name by which the phone AI introduced the user. */
  principal?: string
  principalSource?: (typeof principalSources)[number]
  outcomeSource?: (typeof outcomeSources)[number]
  outcomeDetail?: string
  durationSec?: number
  durationEstimated?: true
  chargedCredits?: number
  creditsPerMinute?: number
  hangupBy?: (typeof hangupParties)[number]
  /** Where the call was asked for. */
  origin?: { hostId?: string; sessionId?: string; world?: World; colleagueId?: string }
  /** The relay's own word on whether anything can still change. */
  final?: boolean
  scheduledAt?: number
  retryOf?: string
  /** Counted from 1. */
  attempt?: number
  retryPlan?: { afterSec: number; times: number }
  /** Calls that were agreed to together share it. */
  batchId?: string
  batchIndex?: number
  batchSize?: number
  /** The callee waits on the line for the user's answer. */
  pendingQuestion?: { id: string; text: string; askedAt: number; expiresAt?: number }
  /** The call that follows this one when nobody has answered. */
  nextRetry?: { id: string; attempt: number; status: DialStatus; scheduledAt: number }
  requestedAt?: number
}

const detailCharacters = 200

const positive = (value: unknown) =>
  isNumberBetween(value, 0, Number.MAX_VALUE) && value > 0 ? value : undefined
const timeOf = (value: unknown) => (isNumberBetween(value, 1, latestTime) ? value : undefined)
const wholeFrom = (min: number, value: unknown) =>
  isNumberBetween(value, min, Number.MAX_VALUE) ? Math.round(value) : undefined
const oneOf = <const Known extends string>(known: readonly Known[], value: unknown) =>
  known.find((one) => one === value)

/** Reads a dial of the relay. One line of it out of form and all of it counts as unreadable. */
export function normalizeDial(value: unknown): OutboundDial | undefined {
  if (!isRecord(value)) return undefined
  const id = filledText(value.id)
  const { to, turns: lines } = value
  const status = oneOf(dialStatuses, value.status)
  const createdAt = finiteNumber(value.createdAt)
  if (!id || typeof to !== 'string' || !status || createdAt === undefined || !Array.isArray(lines))
    return undefined
  const turns = lines.flatMap((line) => readTurn(line) ?? [])
  if (turns.length < lines.length) return undefined
  const durationSec = wholeFrom(0, value.durationSec)
  return definedFields({
    id,
    to,
    calleeName: textOf(value.calleeName),
    onBehalfOf: textOf(value.onBehalfOf),
    opening: textOf(value.opening),
    task: textOf(value.task),
    status,
    outcome: oneOf(dialOutcomes, value.outcome),
    callId: filledText(value.callId),
    createdAt,
    endedAt: finiteNumber(value.endedAt),
    hangup: value.hangup === true,
    error: filledText(value.error),
    turns,
    principal: trimmedText(value.principal),
    principalSource: oneOf(principalSources, value.principalSource),
    outcomeSource: oneOf(outcomeSources, value.outcomeSource),
    outcomeDetail:
      textOf(value.outcomeDetail).replace(/\s+/g, ' ').trim().slice(0, detailCharacters) || undefined,
    durationSec,
    durationEstimated: durationSec !== undefined && value.durationEstimated === true ? true : undefined,
    chargedCredits: wholeFrom(0, value.chargedCredits),
    creditsPerMinute: wholeFrom(0, value.creditsPerMinute),
    hangupBy: oneOf(hangupParties, value.hangupBy),
    origin: readOrigin(value.origin),
    final: typeof value.final === 'boolean' ? value.final : undefined,
    scheduledAt: timeOf(value.scheduledAt),
    retryOf: filledText(value.retryOf),
    attempt: wholeFrom(1, value.attempt),
    retryPlan: readRetryPlan(value.retryPlan),
    ...readBatch(value),
    pendingQuestion: readPendingQuestion(value.pendingQuestion),
    nextRetry: readNextRetry(value.nextRetry),
    requestedAt: positive(value.requestedAt),
  })
}

function readTurn(value: unknown): DialTurn | undefined {
  if (!isRecord(value)) return undefined
  const role = oneOf(['assistant', 'user', 'owner'], value.role)
  const { content } = value
  if (!role || typeof content !== 'string') return undefined
  return definedFields({
    role,
    content,
    at: finiteNumber(value.at) ?? 0,
    interrupted: value.interrupted === true ? true : undefined,
    source: oneOf(['played', 'model'], value.source),
    ...(role === 'owner' && {
      delivered: value.delivered === true,
      by: oneOf(['owner', 'assistant'], value.by),
      questionId: filledText(value.questionId),
      question: trimmedText(value.question),
    }),
  })
}

function readOrigin(value: unknown): OutboundDial['origin'] {
  if (!isRecord(value)) return undefined
  const origin = definedFields({
    hostId: filledText(value.hostId),
    sessionId: filledText(value.sessionId),
    world: oneOf(['workspace', 'code'], value.world),
    colleagueId: filledText(value.colleagueId),
  })
  return Object.keys(origin).length > 0 ? origin : undefined
}

function readRetryPlan(value: unknown): OutboundDial['retryPlan'] {
  if (!isRecord(value)) return undefined
  const afterSec = positive(value.afterSec)
  const times = wholeFrom(1, value.times)
  return afterSec && times ? { afterSec: Math.round(afterSec), times } : undefined
}

/** A place in a batch that can't be is none. */
function readBatch(
  value: Record<string, unknown>,
): Pick<OutboundDial, 'batchId' | 'batchIndex' | 'batchSize'> {
  const batchId = filledText(value.batchId)
  if (!batchId) return {}
  const batchSize = wholeFrom(1, value.batchSize)
  const isPlace = batchSize !== undefined && isNumberBetween(value.batchIndex, 1, batchSize)
  return isPlace ? { batchId, batchIndex: Math.round(Number(value.batchIndex)), batchSize } : { batchId }
}

function readPendingQuestion(value: unknown): OutboundDial['pendingQuestion'] {
  if (!isRecord(value)) return undefined
  const id = filledText(value.id)
  const text = trimmedText(value.text)
  if (!id || !text) return undefined
  return definedFields({
    id,
    text,
    askedAt: finiteNumber(value.askedAt) ?? 0,
    expiresAt: positive(value.expiresAt),
  })
}

function readNextRetry(value: unknown): OutboundDial['nextRetry'] {
  if (!isRecord(value)) return undefined
  const id = filledText(value.id)
  const status = oneOf(dialStatuses, value.status)
  if (!id || !status) return undefined
  return {
    id,
    attempt: wholeFrom(1, value.attempt) ?? 2,
    status,
    scheduledAt: timeOf(value.scheduledAt) ?? 0,
  }
}

/** Whether nothing about the call can change any more; a result that was only guessed is confirmed later. */
export function isOutboundCallFinal({ final, status, outcome, outcomeSource }: OutboundDial) {
  if (final !== undefined) return final
  if (status === 'cancelled') return true
  if (status !== 'ended' && status !== 'failed') return false
  return outcomeSource === 'receipt' || outcomeSource === 'query' || outcome === 'unknown'
}

/** What goes on at the moment, and since when. */
export function liveCallPhase({ status, createdAt, turns }: OutboundDial) {
  if (status === 'dialing') return { phase: 'dialing' as const, since: createdAt }
  if (status !== 'in_call') return undefined
  return { phase: 'talking' as const, since: turns.find(({ at }) => at > 0)?.at ?? createdAt }
}

export const dialHasPrincipal = ({ principal, principalSource }: OutboundDial) =>
  principal !== undefined || principalSource !== undefined
