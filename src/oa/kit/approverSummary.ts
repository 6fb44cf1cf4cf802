/*
 * Describes an approval flow in one line: rules win over steps, without either the sender chooses,
 * and otherwise the steps are joined in order.
 */
import { departmentLeader } from '#shared/office/members.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import type { OaApprovalType } from '../approvalType.ts'

/** Who decides about approvals of a kind, in one line. */
export function approverSummary(
  { flow: { rules = [], steps } }: Pick<OaApprovalType, 'flow'>,
  tr: Translate,
) {
  if (rules.length > 0) return `${tr('按表单自动路由')} · ${counted(rules.length, tr('条规则'))}`
  if (steps.length === 0) return tr('发起时自选审批人')
  return steps
    .map(({ approvers, mode }) => {
      const names = approvers.map(({ realName, username }) =>
        username === departmentLeader ? tr('部门主管') : realName || username,
      )
      // A single approver gets no mode; two with 'any' read 安安、b (或签).
      const how = names.length > 1 ? ` (${tr(mode === 'any' ? '或签' : '会签')})` : ''
      return names.join('、') + how
    })
    .join(' → ')
}
