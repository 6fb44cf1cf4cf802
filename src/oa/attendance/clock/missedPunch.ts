import type { OaApprovalType } from '../../approvalType.ts'
import type { FormValues } from '../../forms/computedFields.ts'
import { attendanceRuleMinute } from '../attendanceDay.ts'
import type { PunchKind } from '../rules/receipt.ts'
import type { AttendanceSchedule } from '../rules/schedule.ts'
import type { AttendanceAlert } from './overview.ts'

/** The kind of approval that makes up for a missed punch. */
export const missedPunchType = (types: readonly OaApprovalType[]) =>
  types.find(({ fields, name }) => name.includes('补卡') && fields.some(({ key }) => key === 'when'))

/** Whether somebody decides already about that punch of the day. */
export const isMakeupPending = (alerts: readonly AttendanceAlert[], day: string, side: PunchKind) =>
  alerts.some(
    (alert) =>
      alert.day === day && alert.makeupPending && [side, `missing_${side}`, 'absent'].includes(alert.kind),
  )

export const sideOfAlert = ({ kind }: AttendanceAlert): PunchKind =>
  kind === 'out' || kind === 'missing_out' ? 'out' : 'in'

const nextDay = (day: string) =>
  new Date(Date.parse(`${day}T00:00:00Z`) + 86_400_000).toISOString().slice(0, 10)

/** When the punch should have been: what lies before four in the morning belongs to the day before. */
function momentOf(day: string, time: string) {
  try {
    return `${attendanceRuleMinute(time) >= 1440 ? nextDay(day) : day}T${time}`
  } catch {
    return undefined
  }
}

/** What the form begins with; nothing when it doesn't know such a punch. */
export function missedPunchForm(
  { fields }: OaApprovalType,
  day: string,
  side: PunchKind,
  schedule: Pick<AttendanceSchedule, 'workEnd' | 'workStart'> | undefined,
): FormValues | undefined {
  const [label, word] = side === 'in' ? ['上班卡', '上班'] : ['下班卡', '下班']
  const options = fields.find(({ key }) => key === 'kind')?.options ?? []
  const kind = options.length > 0 ? options.find((option) => option === label || option === word) : label
  if (!kind) return undefined
  const when = schedule && momentOf(day, side === 'in' ? schedule.workStart : schedule.workEnd)
  return { kind, ...(when && { when }) }
}
