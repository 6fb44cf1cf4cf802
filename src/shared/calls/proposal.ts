import { latestTime } from '../beijingTime.ts'
import { definedFields } from '../definedFields.ts'
import { finiteNumber, isNumberBetween, isRecord, trimmedText } from '../records.ts'

/** One call as the assistant has prepared it. */
export interface CallBrief {
  calleeName: string
  /** Its digits. */
  number: string
  onBehalfOf?: string
  /** Who the callee is to the user. */
  relationship?: string
  opening: string
  task: string
  /** What the callee may be told. */
  facts?: string
  /** What must not be said or agreed to. */
  constraints?: string
  /** What the call has to bring back. */
  report?: string
}

/** Calls that the assistant would like to place, and that need the user's word. */
export interface OutboundCallProposal {
  calls: readonly CallBrief[]
  /** The openings are spoken as they are written. */
  verbatim?: true
  onBehalfOf?: string
  principalSource?: 'stated'
  /** Absent for calls to be placed at once. */
  scheduledAt?: number
  /** What happens when nobody answers. */
  retry?: { afterMinutes: number; times: 1 | 2 }
  /** The AI colleague whose idea it was. */
  colleague?: { id: string; name: string }
  /** Credits a minute, as last known. */
  lineRate?: number
  confirmId?: string
}

export const mostCalls = 5
const numberPattern = /^\d{5,15}$/
const confirmIdPattern = /^[\w-]{16,64}$/

/** One call that can't be read and there is no proposal: nobody may agree to half of it. */
export function parseOutboundCallProposal(value: unknown): OutboundCallProposal | undefined {
  if (!isRecord(value)) return undefined
  const { calls, spokenCalls } = value
  const isSpoken = Array.isArray(spokenCalls)
  if (isSpoken && !(Array.isArray(calls) && calls.length === 0 && value.verbatim === true)) return undefined
  if (!isSpoken && !Array.isArray(calls)) return loneCall(value)
  const proposed: unknown[] = isSpoken ? spokenCalls : (calls as unknown[])
  if (proposed.length === 0 || proposed.length > mostCalls) return undefined
  const briefs = proposed.flatMap((call) => readBrief(call) ?? [])
  if (briefs.length < proposed.length) return undefined
  const { confirmId, scheduledAt } = value
  const lineRate = finiteNumber(value.lineRate)
  return definedFields({
    calls: briefs,
    verbatim: isSpoken || undefined,
    onBehalfOf: trimmedText(value.onBehalfOf),
    principalSource: value.principalSource === 'stated' ? value.principalSource : undefined,
    scheduledAt: isNumberBetween(scheduledAt, 1, latestTime) ? scheduledAt : undefined,
    retry: readRetry(value.retry),
    colleague: readColleague(value.colleague),
    lineRate: lineRate !== undefined && lineRate >= 0 ? Math.round(lineRate) : undefined,
    confirmId: typeof confirmId === 'string' && confirmIdPattern.test(confirmId) ? confirmId : undefined,
  })
}

/** Older computers send one call alone. */
function loneCall(value: unknown): OutboundCallProposal | undefined {
  const brief = readBrief(value)
  if (!brief) return undefined
  const { onBehalfOf } = brief
  return { calls: [brief], ...(onBehalfOf && { onBehalfOf, principalSource: 'stated' }) }
}

function readBrief(value: unknown): CallBrief | undefined {
  if (!isRecord(value)) return undefined
  const calleeName = trimmedText(value.calleeName)
  const number = trimmedText(value.number)
  const opening = trimmedText(value.opening)
  const task = trimmedText(value.task)
  if (!calleeName || !number || !numberPattern.test(number) || !opening || !task) return undefined
  return definedFields({
    calleeName,
    number,
    onBehalfOf: trimmedText(value.onBehalfOf),
    relationship: trimmedText(value.relationship),
    opening,
    task,
    facts: trimmedText(value.facts),
    constraints: trimmedText(value.constraints),
    report: trimmedText(value.report),
  })
}

function readRetry(value: unknown): OutboundCallProposal['retry'] {
  if (!isRecord(value)) return undefined
  const { times } = value
  const afterMinutes = finiteNumber(value.afterMinutes)
  return afterMinutes !== undefined && (times === 1 || times === 2) ? { afterMinutes, times } : undefined
}

function readColleague(value: unknown): OutboundCallProposal['colleague'] {
  if (!isRecord(value)) return undefined
  const id = trimmedText(value.id)
  const name = trimmedText(value.name)
  return id && name ? { id, name } : undefined
}

/** The proposal in a question of the assistant; none unless it can be agreed to and refused. */
export function outboundCallConfirmOf(request: {
  outboundCall?: unknown
  options: readonly { value: string }[]
}): OutboundCallProposal | undefined {
  const offers = (choice: string) => request.options.some(({ value }) => value === choice)
  return offers('call') && offers('cancel') ? parseOutboundCallProposal(request.outboundCall) : undefined
}
