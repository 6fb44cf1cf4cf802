import type { OutboundDial } from './dial.ts'
import type { CallBrief, OutboundCallProposal } from './proposal.ts'

/** How far one of several calls has got. */
export interface OutboundCallStage {
  brief: Partial<CallBrief>
  stage: string
  dial?: OutboundDial
  errorType?: string
  errorMessage?: string
}

/** What the computer tells about calls that its assistant wanted to place. */
export interface OutboundCallDetails extends OutboundCallStage {
  kind: 'outbound-call'
  /** One entry for each call when several were placed together. */
  calls?: readonly OutboundCallStage[]
  /** What the user has agreed to. */
  confirm?: OutboundCallProposal
  /** Why nobody was asked. */
  consent?: { kind: string; quote?: string }
}

const stages: Record<string, string> = { dialing: 'dialing', unknown: 'unknown', declined: 'not-sent' }

/** The calls one by one. Where the computer doesn't list them they share a stage, and the first has the dial. */
export function outboundCallStages(details: OutboundCallDetails): readonly OutboundCallStage[] {
  const { calls = [], confirm, brief, stage, dial, errorType, errorMessage } = details
  if (calls.length > 0) return calls
  const briefs = confirm?.calls.length ? confirm.calls : [brief]
  return briefs.map((brief, index) => ({
    brief,
    stage: (Object.hasOwn(stages, stage) && stages[stage]) || 'refused',
    ...(index === 0 && dial && { dial }),
    ...(errorType && { errorType }),
    ...(errorMessage && { errorMessage }),
  }))
}
