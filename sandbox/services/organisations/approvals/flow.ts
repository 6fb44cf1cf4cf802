import type { ApprovalType } from '../approvalTypes.ts'
import type { Organisation } from '../state.ts'

/** Edited on computers only: with so much money in a field, others decide. */
interface Branch {
  field: string
  atLeast: number
  steps: ApprovalType['flow']['steps']
  cc: ApprovalType['flow']['cc']
}

interface Filed {
  initiator: string
  form: Record<string, unknown>
}

/** Who decides about an approval: leaders are named, nobody decides about their own or twice in a row. */
export function resolveFlow(organisation: Organisation, { flow }: ApprovalType, { form, initiator }: Filed) {
  const branches = (flow.rules ?? []) as Branch[]
  const matched = branches.findIndex(({ atLeast, field }) => Number(form[field]) >= atLeast)
  const { cc, steps } = branches[matched] ?? flow
  const leader = organisation.department(organisation.member(initiator)?.department ?? '')?.leader
  const named = steps.map(({ approvers, mode }) => {
    const names = approvers.map(({ username }) => (username === '$dept_leader' ? leader : username))
    return {
      mode,
      approvers: [...new Set(names)].filter((name): name is string => Boolean(name) && name !== initiator),
    }
  })
  const resolved = named.filter(
    ({ approvers }, at) => approvers.length > 0 && approvers.join() !== named[at - 1]?.approvers.join(),
  )
  return {
    matchedRuleIndex: matched < 0 ? null : matched,
    steps:
      resolved.length > 0 ? resolved : [{ mode: 'all' as const, approvers: [organisation.owner.username] }],
    cc: cc.map(({ username }) => username),
  }
}
