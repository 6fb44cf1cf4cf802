import { currentLocale } from '#i18n/locale.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { minutesToHours } from '../attendanceDay.ts'
import { punchMethodLabels } from '../attendanceLabels.ts'
import { formatQuantity } from '../quantities.ts'
import type { AttendanceDay } from './report.ts'
import type { AttendanceLeave } from './schedule.ts'

export const hoursText = (hours: number, tr: Translate) => `${formatQuantity(hours)} ${tr('小时')}`

export const minutesAsHoursText = (minutes: number, tr: Translate) => hoursText(minutes / 60, tr)

export const leaveText = ({ hours, kind }: AttendanceLeave, tr: Translate) =>
  `${tr(kind)} · ${hours === undefined ? tr('时长未确认') : hoursText(hours, tr)}`

/** What a day asked for, in a word or two. */
export function scheduleLabel({ schedule }: Pick<AttendanceDay, 'schedule'>, tr: Translate) {
  if (!schedule) return ''
  const { mode, requiredMinutes, special, workday, workEnd, workStart } = schedule
  if (special) return tr(special.kind === 'rest' ? '放假' : '补班') + (special.note && `(${special.note})`)
  if (!workday) return tr('休息')
  if (mode === 'exempt') return tr('无需打卡')
  if (mode === 'fixed') return `${workStart}-${workEnd}`
  return fillPlaceholders(tr('弹性 {hours} 小时'), { hours: minutesToHours(requiredMinutes) })
}

/** A word of a table, or what isn't in it as it came. */
export const labelIn = (labels: Readonly<Record<string, string>>, key: string) =>
  Object.hasOwn(labels, key) ? labels[key]! : key

/** How a punch was allowed. Elsewhere the word for a place means to look for one. */
export const punchMethodText = (method: string, tr: Translate) =>
  method === 'geo' && currentLocale() === 'en' ? 'Location' : tr(labelIn(punchMethodLabels, method))
