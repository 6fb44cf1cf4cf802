import type { Locale } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { PunchKind } from '../rules/receipt.ts'
import { type AttendanceSchedule, isExempt, isOnFullDayLeave, needsPunches } from '../rules/schedule.ts'
import type { OaAttendanceOverview } from './overview.ts'

/** "6月13日星期五" */
export const dayTitle = (day: string, locale: Locale) =>
  new Intl.DateTimeFormat(locale === 'en' ? 'en-GB' : 'zh-CN', {
    timeZone: 'UTC',
    month: 'long',
    day: 'numeric',
    weekday: 'long',
  }).format(new Date(`${day}T00:00:00Z`))

export const groupText = ({ groupId, groupName, isDefault, name }: AttendanceSchedule, tr: Translate) =>
  isDefault || groupId === 'default' ? tr('默认') : groupName || name

/** Whether the user has anything to record today. An older relay asks everybody every day. */
export const isPunchDay = ({ me }: OaAttendanceOverview) => !me?.schedule || needsPunches(me.schedule)

/** What the next punch would be; nothing while none is due. */
export const nextKind = ({ me, today }: OaAttendanceOverview): PunchKind | undefined =>
  me ? me.next?.kind : today.in ? 'out' : 'in'

/** Where the day stands; it is also what the button says. */
export function stateText(overview: OaAttendanceOverview, tr: Translate): string {
  const { me } = overview
  const schedule = me?.schedule
  if (schedule && isExempt(schedule)) return tr('无需打卡')
  if (schedule && isOnFullDayLeave(schedule)) return tr(schedule.leave?.kind || '请假')
  if (schedule && !schedule.workday) return tr(schedule.special?.kind === 'rest' ? '放假' : '休息日')
  const kind = nextKind(overview)
  if (!kind) return tr('暂无待打卡项')
  return me?.next?.label ? tr(me.next.label) : tr(kind === 'in' ? '上班打卡' : '下班打卡')
}

/** How the relay will check where the punch comes from. */
export function checkText({ config }: OaAttendanceOverview, tr: Translate) {
  if (!config.isChecked) return tr('自由打卡(未开位置校验)')
  const checks = [config.hasIps && '公司网络', config.hasGeo && '办公范围'].flatMap((check) =>
    check ? tr(check) : [],
  )
  return checks.length > 0 ? `${checks.join(' / ')} · ${tr('打卡时校验')}` : tr('按企业规则校验打卡位置')
}

const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

export const workdaysText = (days: readonly number[], tr: Translate) =>
  days.flatMap((day) => (weekdays[day] ? tr(weekdays[day]) : [])).join(' / ')
