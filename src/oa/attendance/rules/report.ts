import type { AttendanceDayStatus } from '../attendanceLabels.ts'
import type { AttendanceLeave, AttendancePunch, AttendanceSchedule } from './schedule.ts'

/** A member's working day as the relay has judged it. */
export interface AttendanceDay {
  day: string
  /** 0 is Sunday. */
  weekday: number
  result: AttendanceDayStatus
  /** Missing for days before somebody came. */
  schedule?: AttendanceSchedule | undefined
  in?: AttendancePunch | undefined
  out?: AttendancePunch | undefined
  /** Older relays tell minutes only. */
  workedHours?: number | undefined
  workedMinutes?: number | undefined
  leave?: AttendanceLeave | undefined
  leaveHours?: number | undefined
}

export interface AttendanceTotals {
  expectedDays: number
  attendedDays: number
  lateCount: number
  lateMinutes: number
  earlyCount: number
  earlyMinutes: number
  missingCount: number
  absentDays: number
  shortDays: number
  leaveHours?: number | undefined
  leaveDays: number
  /** Days of leave whose length nobody knows. */
  legacyLeaveDays?: number | undefined
  leaveWorkdays: number
  restWorkedDays: number
  workedHours?: number | undefined
  workedMinutes: number
}

export interface AttendanceMemberStats {
  memberId: string
  username: string
  realName: string
  group: { id: string; name: string }
  exempt: boolean
  /** No longer in the organisation. */
  left: boolean
  totals: AttendanceTotals
  /** Only when they were asked for. */
  days?: readonly AttendanceDay[] | undefined
}

export interface AttendanceDailyReport {
  /** From this day on missing punches count; empty for all. */
  statsSince: string
  /** There is more than this. */
  next?: string | undefined
  members: readonly AttendanceMemberStats[]
}
