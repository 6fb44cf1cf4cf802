/*
 * Works out how each member's days went, anew for each request, from the punches, schedules and
 * leave that Attendance holds. The endpoints first settle whose days may be seen and which days
 * are meant. memberDay then judges one day of one member, and totalsOf adds such days up, so the
 * daily view and the older summary count by the same rules. The records endpoint skips the totals
 * and lists single punches and leave.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import { object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import type { Member } from '../state.ts'
import { adminOffice, officeOf, refuse } from '../visit.ts'
import { type Attendance, attendanceOf, type PunchKind } from './Attendance.ts'
import { checkVersion, day as dayShape, month as monthShape } from './groups.ts'
import { weekdayOf } from './workingDay.ts'

/**
 * Rounds to two decimals: 500 minutes make 50000 / 60 = 833.3, rounded to 833, so 8.33 hours.
 */
const hoursOf = (minutes: number) => Math.round((minutes * 100) / 60) / 100

/** A punch as phones get it, and by how many minutes it wasn't in time. */
function judged(attendance: Attendance, username: string, day: string, kind: PunchKind) {
  const punch = attendance.punchesOf(username, day)[kind]
  if (!punch) return
  const { minutes, status } = attendance.judge(username, day, kind, punch)
  return { row: { ...punch, status }, minutes }
}

/**
 * The first rule that fits wins, so the order matters. A punch on a day off gives rest_worked and
 * is not called late, and a full day of leave stays leave even if somebody clocked in.
 */
function resultOf(attendance: Attendance, username: string, day: string) {
  const { statsSince, today } = attendance
  const { exempt, leave, workday } = attendance.scheduleOf(username, day)
  const [first, last] = (['in', 'out'] as const).map((kind) => judged(attendance, username, day, kind)?.row)
  // Days are written as YYYY-MM-DD, so comparing them as text puts them in order of time.
  if (day > today) return 'future'
  if (!statsSince || day < statsSince) return 'record_only'
  if (exempt) return 'exempt'
  if (!workday) return first || last ? 'rest_worked' : 'rest'
  if (leave?.fullDay) return 'leave'
  // Until somebody has clocked out, today is open, even without any punch. Otherwise everybody
  // would be absent in the morning. Once there is a clock-out, today is judged like a past day.
  if (day === today && !last) return 'pending'
  if (!first || !last) return first ? 'missing_out' : last ? 'missing_in' : 'absent'
  if (first.status === 'late') return last.status === 'early' ? 'late_early' : 'late'
  return last.status === 'early' ? 'early' : 'normal'
}

function memberDay(attendance: Attendance, username: string, day: string) {
  const [first, last] = (['in', 'out'] as const).map((kind) => judged(attendance, username, day, kind))
  // Null means that a punch is missing, which is not the same as 0 minutes worked. Started minutes
  // are dropped: 09:00:30 to 18:00:00 gives 539.
  const worked = first && last ? Math.floor((last.row.at - first.row.at) / 60_000) : null
  const schedule = attendance.scheduleOf(username, day)
  // The minutes stay outside row because they only feed the totals; row is the part that is sent
  // to phones.
  return {
    lateMinutes: first?.minutes ?? 0,
    earlyMinutes: last?.minutes ?? 0,
    row: {
      day,
      weekday: weekdayOf(day),
      result: resultOf(attendance, username, day),
      schedule,
      ...(schedule.leave && { leave: schedule.leave, leaveHours: schedule.leave.hours }),
      ...(first && { in: first.row }),
      ...(last && { out: last.row }),
      workedMinutes: worked,
      ...(worked !== null && { workedHours: hoursOf(worked) }),
    },
  }
}

type MemberDay = ReturnType<typeof memberDay>

function totalsOf(days: readonly MemberDay[]) {
  const sum = (count: (day: MemberDay) => number) => days.reduce((total, day) => total + count(day), 0)
  const daysWith = (...results: string[]) => sum(({ row }) => (results.includes(row.result) ? 1 : 0))
  const workedMinutes = sum(({ row }) => row.workedMinutes ?? 0)
  // A day can count in several places: late_early adds to both lateCount and earlyCount, and an
  // absent day lacks two punches, so one missing_out and two absent days give a missingCount of 5.
  // Attended days need just one punch, on days off too. The hours come from the summed minutes, so
  // rounding doesn't pile up: three days of 500 minutes are 25 hours, not 3 times 8.33.
  return {
    expectedDays: sum(({ row: { result, schedule } }) =>
      schedule.workday && !['exempt', 'future', 'leave', 'record_only'].includes(result) ? 1 : 0,
    ),
    attendedDays: sum(({ row }) => (row.in || row.out ? 1 : 0)),
    lateCount: daysWith('late', 'late_early'),
    lateMinutes: sum(({ lateMinutes }) => lateMinutes),
    earlyCount: daysWith('early', 'late_early'),
    earlyMinutes: sum(({ earlyMinutes }) => earlyMinutes),
    missingCount: daysWith('missing_in', 'missing_out') + 2 * daysWith('absent'),
    absentDays: daysWith('absent'),
    shortDays: 0,
    leaveHours: sum(({ row }) => row.leaveHours ?? 0),
    leaveDays: daysWith('leave'),
    legacyLeaveDays: 0,
    leaveWorkdays: daysWith('leave'),
    restWorkedDays: daysWith('rest_worked'),
    workedMinutes,
    workedHours: hoursOf(workedMinutes),
  }
}

export function daysOfMonth(month: string) {
  const [year, number] = month.split('-').map(Number) as [number, number]
  // Date.UTC counts months from 0, so number already points at the following month, and its day 0
  // is the last day of the wanted one: 2026-02 gives 28.
  const length = new Date(Date.UTC(year, number, 0)).getUTCDate()
  return Array.from({ length }, (_, at) => `${month}-${String(at + 1).padStart(2, '0')}`)
}

/** Whom somebody may look at: admins see everybody. */
function membersNamed(visit: SignedInVisit<unknown, unknown>, wanted: string) {
  const { isAdmin, me, organisation } = officeOf(visit)
  // Your own days need no rights, whether you ask by id or by the word me. Others are refused
  // before the search, so the answer doesn't tell them whether an id exists.
  if (wanted === 'me' || wanted === me.id) return { organisation, members: [me] }
  if (!isAdmin) refuse(visit)
  if (wanted === 'all') return { organisation, members: organisation.people }
  const member = organisation.people.find(({ id }) => id === wanted)
  if (!member) throw new Decline(404, visit.say('没有这位成员', 'No such member'))
  return { organisation, members: [member] }
}

export const dailyEndpoints: Endpoints = {
  'GET /app/oa/orgs/:org/attendance/daily': signedIn(
    {
      query: object({
        day: optional(dayShape),
        month: optional(monthShape),
        member: text,
        view: optional(oneOf('days')),
      }),
    },
    (visit) => {
      const { day, member: wanted, month, view } = visit.query
      // Both sides are equal when day and month are both there or both lacking, so exactly one
      // gets through. The month! below relies on this.
      if (!day === !month) throw new ShapeError('query must have either a day or a month')
      const { members, organisation } = membersNamed(visit, wanted)
      checkVersion(visit, organisation, 'new')
      const attendance = attendanceOf(visit.world, organisation)
      const days = day ? [day] : daysOfMonth(month!)
      return {
        statsSince: attendance.statsSince,
        next: null,
        members: members.map(({ id: memberId, realName, username }: Member) => {
          // The rows are needed even when view is absent, since the totals are made from them;
          // view only decides whether they are sent along.
          const known = days.map((one) => memberDay(attendance, username, one))
          const { id, name } = attendance.groupOf(username)
          return {
            memberId,
            username,
            realName,
            group: { id, name },
            exempt: attendance.exempt.has(username),
            left: false,
            totals: totalsOf(known),
            ...(view && { days: known.map(({ row }) => row) }),
          }
        }),
      }
    },
  ),

  'GET /app/oa/orgs/:org/attendance/records': signedIn(
    { query: object({ who: oneOf('all', 'me'), month: optional(monthShape) }) },
    (visit) => {
      const { members, organisation } = membersNamed(visit, visit.query.who)
      const attendance = attendanceOf(visit.world, organisation)
      // Cuts the day off, so 2026-05-03 becomes 2026-05.
      const month = visit.query.month ?? attendance.today.slice(0, 7)
      const days = daysOfMonth(month)
      const records = members.flatMap(({ username }) =>
        days.flatMap((day) =>
          (['in', 'out'] as const).flatMap((kind) => {
            const punch = judged(attendance, username, day, kind)
            return punch ? { day, who: organisation.person(username), kind, ...punch.row } : []
          }),
        ),
      )
      const leaves = members.flatMap(({ username }) =>
        days.flatMap((day) => {
          // Leave for part of a day is listed too, as fullDay isn't looked at here.
          const { leave } = attendance.leaveOf(username, day) ?? {}
          return leave ? { day, kind: leave.kind, who: organisation.person(username) } : []
        }),
      )
      return { month, records, leaves }
    },
  ),

  'GET /app/oa/orgs/:org/attendance/summary': signedIn({ query: object({ month: monthShape }) }, (visit) => {
    const { organisation } = adminOffice(visit)
    // Organisations of the new generation get a 404 here and use the daily request, which in turn
    // is closed to the old one.
    checkVersion(visit, organisation, 'old')
    const attendance = attendanceOf(visit.world, organisation)
    const days = daysOfMonth(visit.query.month)
    const summary = organisation.people.map(({ username }) => {
      const totals = totalsOf(days.map((day) => memberDay(attendance, username, day)))
      const { attendedDays, earlyCount, lateCount, leaveDays } = totals
      return {
        who: organisation.person(username),
        days: attendedDays,
        late: lateCount,
        early: earlyCount,
        ...(leaveDays > 0 && { leave: leaveDays }),
      }
    })
    return { summary }
  }),
}
