/*
 * Turns an unknown record into one sentence for a notification, or into undefined. The user's own
 * approvals tell their outcome or who is next; others are mentioned only to those in copy.
 */
import { sameAccount } from '#shared/account/names.ts'
import type { Translate } from '#shared/text/translate.ts'
import { readApproval } from '../approvals/approval.ts'
import { oaPersonName } from '../approvals/approvalTexts.ts'

/** What a notification says of an approval that went on; nothing when that doesn't concern the account. */
export function approvalProgress(record: unknown, me: string, tr: Translate): string | undefined {
  const approval = readApproval(record)
  if (!approval || approval.status === 'cancelled') return
  const { cc, mine, sn, status, steps, typeName } = approval
  // Without a type name this reads 《审批》.
  const name = `《${typeName || tr('审批')}》${sn}`.trim()
  if (!mine) {
    const isCopied = cc.some(({ username }) => sameAccount(username, me))
    return isCopied ? `${name} ${tr('有新进展')}` : undefined
  }
  const waiting = steps.filter((step) => step.status === 'pending')
  const outcome = () => {
    if (status === 'approved') return tr('已通过')
    if (status === 'rejected') return tr('被拒绝了')
    if (!waiting[0]) return tr('有新进展')
    // The first waiting step sets the level; nothing is sorted here. With steps 2, 2 and 3
    // waiting, both approvers of level 2 are named and level 3 is left out.
    const { stepNo } = waiting[0]
    const present = waiting.filter((step) => step.stepNo === stepNo)
    const names = present.map(({ approver }) => oaPersonName(approver)).join('、')
    return `${tr('到第')} ${stepNo} ${tr('级,等')} ${names} ${tr('审批')}`
  }
  return `${tr('你的')}${name} ${outcome()}`
}
