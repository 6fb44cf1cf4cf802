/*
 * Gathers an approval's step entries by step number and gives each group one mark, drawn from its
 * entries' statuses and from where the approval itself stands.
 */
import type { ApprovalStepEntry, OaApproval } from '../approval.ts'

export type FlowMark = 'done' | 'later' | 'now' | 'refused'

interface FlowNode {
  stepNo: number
  entries: readonly ApprovalStepEntry[]
  mark: FlowMark
}

type Flow = Pick<OaApproval, 'status' | 'stepNo' | 'steps'>

function markOf({ status, stepNo }: Flow, entries: readonly ApprovalStepEntry[]): FlowMark {
  const has = (wanted: string) => entries.some((entry) => entry.status === wanted)
  // The approval's step number alone doesn't make a step current: the approval and one of the
  // step's entries must be pending too.
  if (status === 'pending' && entries[0]?.stepNo === stepNo && has('pending')) return 'now'
  // Skipped entries don't hold a step back, but a step with nothing except skipped ones has no
  // approval and ends as 'later'.
  if (has('approved') && entries.every((entry) => entry.status === 'approved' || entry.status === 'skipped'))
    return 'done'
  return has('rejected') ? 'refused' : 'later'
}

/** The steps of an approval, with how each stands. */
export function approvalNodes(approval: Flow): FlowNode[] {
  // A Set keeps the order of first appearance: entries of steps 2, 1, 2 give the nodes 2, 1.
  const numbers = [...new Set(approval.steps.map(({ stepNo }) => stepNo))]
  return numbers.map((stepNo) => {
    const entries = approval.steps.filter((entry) => entry.stepNo === stepNo)
    return { stepNo, entries, mark: markOf(approval, entries) }
  })
}

/** Several who wait alike are told of in one line. */
export const isUndivided = (entries: readonly ApprovalStepEntry[]) =>
  entries.length > 1 &&
  entries.every(
    ({ actedAt, comment, mode, status }) =>
      status === 'pending' && !comment && !actedAt && mode === entries[0]!.mode,
  )
