import { attendanceRuleMinute, type MinuteInterval, mergeMinuteIntervals } from '../attendanceDay.ts'
import type { AttendanceRule } from './schedule.ts'

/** The first minute of a working day, and the one after its last. */
const [firstMinute, endOfDay] = [240, 1680]

interface DayPlan {
  /** Of leave; none touches another. */
  intervals: MinuteInterval[]
  /** What is left of the working hours. */
  requiredIntervals: MinuteInterval[]
  leaveMinutes: number
  requiredMinutes: number
}

const isCount = (value: number) => Number.isInteger(value) && value >= 0

/** The minutes at which work begins and ends; it throws when the rule can't be kept. */
export function checkAttendanceRule(rule: AttendanceRule) {
  const start = attendanceRuleMinute(rule.workStart)
  const end = attendanceRuleMinute(rule.workEnd)
  if (!isCount(rule.lateGraceMin) || !isCount(rule.requiredMinutes) || end <= start)
    throw new RangeError('Invalid attendance rule')
  if (rule.nextDayGraceApplied) {
    const lateLine = attendanceRuleMinute(rule.nextDayGraceApplied.latestArrival)
    if (lateLine < start || lateLine >= end) throw new RangeError('Invalid attendance arrival deadline')
  }
  return { start, end }
}

const isWithinDay = ({ endMinute, startMinute }: MinuteInterval) =>
  startMinute >= firstMinute && endMinute <= endOfDay && endMinute > startMinute

const lengthOf = (intervals: readonly MinuteInterval[]) =>
  intervals.reduce((sum, { endMinute, startMinute }) => sum + endMinute - startMinute, 0)

/** When somebody has to be at work on a day, with the leave that they have. */
export function attendanceDayPlan(rule: AttendanceRule): DayPlan {
  const { end, start } = checkAttendanceRule(rule)
  const { leaveIntervals = [] } = rule
  if (!leaveIntervals.every(isWithinDay)) throw new RangeError('Invalid attendance leave interval')
  const intervals = mergeMinuteIntervals(leaveIntervals)
  const requiredIntervals: MinuteInterval[] = []
  let from = start
  for (const leave of intervals) {
    if (leave.endMinute <= from || leave.startMinute >= end) continue
    if (leave.startMinute > from) requiredIntervals.push({ startMinute: from, endMinute: leave.startMinute })
    from = Math.min(end, leave.endMinute)
  }
  if (from < end) requiredIntervals.push({ startMinute: from, endMinute: end })
  const leaveMinutes = lengthOf(intervals)
  const requiredMinutes =
    rule.mode === 'flex' ? Math.max(0, rule.requiredMinutes - leaveMinutes) : lengthOf(requiredIntervals)
  return { intervals, requiredIntervals, leaveMinutes, requiredMinutes }
}

/** When somebody has to be at work by a rule from outside: nothing when it can't be kept. */
export function dayPlanOf(rule: AttendanceRule): DayPlan | undefined {
  try {
    return attendanceDayPlan(rule)
  } catch {
    return undefined
  }
}

/** What the day asks for, less the leave. */
export function scheduleRequiredMinutes(rule: AttendanceRule) {
  const plan = rule.leaveIntervals?.length ? dayPlanOf(rule) : undefined
  return plan?.requiredMinutes ?? rule.requiredMinutes
}
