/*
 * Decides whether a punch is due at a given moment and notifies the user of it at most once per
 * phone. dueReminder works from the personal schedule, or hands over to dueByPhone when the relay
 * sends none; its result is then passed to remindOfPunch, which remembers what it has sent in the
 * key-value store.
 */
import { tr } from '#i18n/locale.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { showNativeNotification } from '#platform/plugins/backgroundService.ts'
import { timeOfDay, twoDigits } from '#shared/text/clockText.ts'
import { attendanceMinuteOf } from '../attendanceDay.ts'
import { dayPlanOf } from '../rules/dayPlan.ts'
import type { PunchKind } from '../rules/receipt.ts'
import { needsPunches } from '../rules/schedule.ts'
import type { OaAttendanceOverview } from './overview.ts'

/** Somebody is reminded from a quarter of an hour before work begins until an hour after. */
const [minutesBefore, minutesAfter] = [15, 60]
/**
 * They stand in for hours that an older relay's config leaves empty.
 */
const [usualStart, usualEnd] = ['09:00', '18:00']

interface DueReminder {
  day: string
  kind: PunchKind
}

/** The reminder that a moment calls for. */
export function dueReminder(overview: OaAttendanceOverview, now: number): DueReminder | undefined {
  const { me, serverReminders, today } = overview
  // One punch alone doesn't end it: after coming, the reminder to leave is still open.
  if (serverReminders || (today.in && today.out)) return undefined
  if (!me) return dueByPhone(overview, now)
  const { day, schedule } = me
  if (schedule?.mode !== 'fixed' || !needsPunches(schedule)) return undefined
  // Required intervals leave out time off, so with leave from 09:00 to 12:00 the first one begins
  // at 720 and not at 540.
  const required = dayPlanOf(schedule)?.requiredIntervals ?? []
  const [first, last] = [required[0], required.at(-1)]
  if (!first || !last) return undefined
  const minute = attendanceMinuteOf(now)
  // Leaving has no latest minute; the stored key is what prevents repeats.
  if (today.in) return minute >= last.endMinute ? { day, kind: 'out' } : undefined
  const { startMinute } = first
  // Both limits count: a start at 540 gives 525 to 600.
  const isTime = minute >= startMinute - minutesBefore && minute <= startMinute + minutesAfter
  return isTime ? { day, kind: 'in' } : undefined
}

/** "08:45" for "09:00" and -15. */
function clockText(text: string, shift: number) {
  const [hours = 0, minutes = 0] = text.split(':').map(Number)
  // For "09:00" and -15 this is 540 - 15 = 525, which splits into 8 hours and 45 minutes.
  const minute = hours * 60 + minutes + shift
  return `${twoDigits(Math.floor(minute / 60))}:${twoDigits(minute % 60)}`
}

/** Older relays have one rule for all, which holds in the phone's own time. */
function dueByPhone({ config, today }: OaAttendanceOverview, now: number): DueReminder | undefined {
  const date = new Date(now)
  // Built from the local parts, since an ISO text would give the day in UTC. Months count from 0.
  const day = `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
  const time = timeOfDay(date)
  // Times are compared as text, which follows the clock as long as both have two-digit hours.
  if (today.in) return time >= (config.workEnd || usualEnd) ? { day, kind: 'out' } : undefined
  const start = config.workStart || usualStart
  const isTime = time >= clockText(start, -minutesBefore) && time <= clockText(start, minutesAfter)
  return isTime ? { day, kind: 'in' } : undefined
}

interface Surroundings {
  store?: KeyValueStore
  notify?: typeof showNativeNotification
}

/** Reminds of a punch, once on each phone. */
export function remindOfPunch(
  org: string,
  { day, kind }: DueReminder,
  { notify = showNativeNotification, store = keyValue }: Surroundings = {},
) {
  // Organisation, day and kind each make a new key, so coming and going are reminded of
  // separately.
  const key = `tovra.oa.punchNudge.${org}.${day}.${kind}`
  if (store.get(key) !== undefined) return
  // Stored before notifying, so a second call finds it at once; a notification that fails isn't
  // tried again.
  store.set(key, '1')
  const text = tr(kind === 'in' ? '该打上班卡了' : '下班了,别忘了打卡')
  void notify(tr('打卡提醒'), text, `oa-punch-${kind}`)
}
