import { filledText, isRecord } from '#shared/records.ts'
import type { QuestionRequest } from './asks.ts'

/** Somebody whom the assistant wants to ring up, and what it would say there. */
export interface ProposedCall {
  callee: string
  number: string
  lines: readonly (readonly [label: string, text: string])[]
}

/** Agreeing to such a question places a call. */
export const proposesCall = ({ outboundCall, options }: QuestionRequest) =>
  outboundCall !== undefined && options.some(({ value }) => value === 'call')

const labels = {
  onBehalfOf: '以谁的名义',
  relationship: '对方和你的关系',
  opening: '接通后第一句',
  task: '要办的事',
  facts: '可以告诉对方',
  constraints: '不能说、不能答应',
  report: '要带回来的',
}

/** The calls, as far as they can be read. */
export function readProposedCalls(proposal: unknown): ProposedCall[] {
  if (!isRecord(proposal)) return []
  const { calls, spokenCalls, onBehalfOf } = proposal
  const lists = [calls, spokenCalls].filter(Array.isArray)
  const all: unknown[] = lists.length > 0 ? lists.flat() : [proposal]
  return all.filter(isRecord).map((call) => {
    const brief: Record<string, unknown> = { onBehalfOf, ...call }
    return {
      callee: filledText(call.calleeName) ?? '',
      number: filledText(call.number) ?? '',
      lines: Object.entries(labels).flatMap(([field, label]) => {
        const text = filledText(brief[field])
        return text ? [[label, text] as const] : []
      }),
    }
  })
}
