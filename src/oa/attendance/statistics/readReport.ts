/*
 * Turns the untyped answer of a report request into typed members, totals and days. readReport
 * reads the members with their totals but leaves each one's days raw; readDays reads these later
 * for a single member, and withDays for everybody at once. Rows that lack what identifies them are
 * refused, while missing numbers and texts get a default, so one gap doesn't cost the whole
 * report.
 */
import { finiteNumber, idOf, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { type AttendanceDayStatus, attendanceDayStatuses } from '../attendanceLabels.ts'
import type {
  AttendanceDailyReport,
  AttendanceDay,
  AttendanceMemberStats,
  AttendanceTotals,
} from '../rules/report.ts'
import { readPunch, readSchedule } from '../rules/schedule.ts'

/** A member of a report whose days are read only when somebody looks at them: there can be thousands. */
export interface ReportedMember extends Omit<AttendanceMemberStats, 'days'> {
  /**
   * Raw as received, with no check at all; it has to go through readDays before use.
   */
  days: unknown
}

export interface ShownReport {
  statsSince: string
  /** There is more than this. */
  next?: string | undefined
  members: readonly ReportedMember[]
}

/**
 * Object.hasOwn and not in, because names inherited from Object.prototype, such as toString, would
 * otherwise pass as a status.
 */
const isStatus = (value: unknown): value is AttendanceDayStatus =>
  typeof value === 'string' && Object.hasOwn(attendanceDayStatuses, value)

function readTotals(value: unknown): AttendanceTotals {
  const totals = isRecord(value) ? value : {}
  // Missing or unusable counts become 0. leaveHours, legacyLeaveDays and workedHours don't go
  // through this: they stay undefined, so that a view can tell unknown from none and fall back, as
  // from workedHours to workedMinutes.
  const count = (key: keyof AttendanceTotals) => finiteNumber(totals[key]) ?? 0
  return {
    expectedDays: count('expectedDays'),
    attendedDays: count('attendedDays'),
    lateCount: count('lateCount'),
    lateMinutes: count('lateMinutes'),
    earlyCount: count('earlyCount'),
    earlyMinutes: count('earlyMinutes'),
    missingCount: count('missingCount'),
    absentDays: count('absentDays'),
    shortDays: count('shortDays'),
    leaveHours: finiteNumber(totals.leaveHours),
    leaveDays: count('leaveDays'),
    legacyLeaveDays: finiteNumber(totals.legacyLeaveDays),
    leaveWorkdays: count('leaveWorkdays'),
    restWorkedDays: count('restWorkedDays'),
    workedHours: finiteNumber(totals.workedHours),
    workedMinutes: count('workedMinutes'),
  }
}

function readDay(value: unknown): AttendanceDay | undefined {
  // A day needs its date and a known result; without either it is refused, since cards are keyed
  // by the date and labelled by the result.
  if (!isRecord(value) || typeof value.day !== 'string' || !isStatus(value.result)) return undefined
  // Read first because the leave below may come from it: the day's own leave is wrapped to pass
  // through the same reader, and the schedule's leave is used when that gives none. A missing
  // weekday is worked out from the date at midnight UTC and read in UTC, so the local time zone
  // can't shift it: 2026-03-02 gives 1, a Monday.
  const schedule = readSchedule(value.schedule)
  return {
    day: value.day,
    weekday: finiteNumber(value.weekday) ?? new Date(`${value.day}T00:00:00Z`).getUTCDay(),
    result: value.result,
    schedule,
    in: readPunch(value.in),
    out: readPunch(value.out),
    workedHours: finiteNumber(value.workedHours),
    workedMinutes: finiteNumber(value.workedMinutes),
    leave: readSchedule({ leave: value.leave })?.leave ?? schedule?.leave,
    leaveHours: finiteNumber(value.leaveHours),
  }
}

export const readDays = (days: unknown) => readRows(days, readDay)

function readMember(value: unknown): ReportedMember | undefined {
  if (!isRecord(value)) return undefined
  const [memberId, username] = [idOf(value.memberId) ?? '', textOf(value.username)]
  // One of the two is enough to tell who it is; with neither, the row can't be attributed to
  // anybody.
  if (!memberId && !username) return undefined
  // A missing group becomes one with an empty id and name, so views can read group.name without a
  // check.
  const group = isRecord(value.group) ? value.group : {}
  return {
    memberId,
    username,
    realName: givenName(value.realName) ?? '',
    group: { id: idOf(group.id) ?? '', name: givenName(group.name) ?? '' },
    exempt: value.exempt === true,
    left: value.left === true,
    totals: readTotals(value.totals),
    days: value.days,
  }
}

/** Reads a report of the relay; nothing when it is no such answer. */
export function readReport(reply: Readonly<Record<string, unknown>>): ShownReport | undefined {
  // The list of members is the one thing that is required; an empty list is still a valid report.
  if (!Array.isArray(reply.members)) return undefined
  // next may come as a number or a text and is passed on as text, so 200 becomes '200'. Null and
  // undefined both mean there is no more, and must not end up as the text 'null'.
  const { next, statsSince } = reply
  return {
    statsSince: textOf(statsSince),
    next: next === null || next === undefined ? undefined : String(next),
    members: readRows(reply.members, readMember),
  }
}

/** A report with every day of everybody, as a table needs it. */
export const withDays = ({ members, ...report }: ShownReport): AttendanceDailyReport => ({
  ...report,
  members: members.map((member) => ({
    ...member,
    days: Array.isArray(member.days) ? readDays(member.days) : undefined,
  })),
})
