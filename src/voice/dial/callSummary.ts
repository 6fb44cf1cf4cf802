import { openingWithSelfIntroduction } from '#shared/calls/openingLine.ts'
import { formatPhoneNumber } from '#shared/calls/phoneNumber.ts'
import type { OutboundCallProposal } from '#shared/calls/proposal.ts'
import { briefLabels } from './dialTexts.ts'

/** One proposed call as it is shown. */
export interface SummarisedCall {
  callee: string
  number: string
  /** To the letter what the callee hears first. */
  opening: string
  rows: readonly { label: string; text: string }[]
}

export interface OutboundCallSummaryView {
  calls: readonly SummarisedCall[]
  /** In whose name the calls are placed; the user's own when absent. */
  principal?: string
  /** The AI colleague whose idea it was. */
  colleague?: string
  scheduledAt?: number
  retry?: OutboundCallProposal['retry']
  /** Credits a minute. */
  rate?: number
}

const rowFields = ['relationship', 'task', 'facts', 'constraints', 'report'] as const

export function outboundCallSummaryOf(proposal: OutboundCallProposal): OutboundCallSummaryView {
  const { calls, verbatim, colleague, scheduledAt, retry, lineRate } = proposal
  const principal = proposal.onBehalfOf ?? calls[0]?.onBehalfOf
  return {
    calls: calls.map((brief) => ({
      callee: brief.calleeName,
      number: formatPhoneNumber(brief.number),
      opening: verbatim ? brief.opening : openingWithSelfIntroduction(principal, brief.opening),
      rows: rowFields.flatMap((field) => {
        const text = brief[field]
        return text ? [{ label: briefLabels[field], text }] : []
      }),
    })),
    ...(principal && { principal }),
    ...(colleague && { colleague: colleague.name }),
    ...(scheduledAt && { scheduledAt }),
    ...(retry && { retry }),
    ...(lineRate !== undefined && { rate: lineRate }),
  }
}
