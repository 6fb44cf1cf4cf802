/*
 * Pins down the rules of attendance from the outside: where a working day begins, which rules and
 * grace tiers are refused, how leave shortens a day, and what receipts, labels and the CSV say.
 * Most cases start from one `office` rule and override a field or two, so a change to it moves
 * many expected numbers. Times of day are minutes since midnight and run past 1440 into the next
 * morning. Values for labels and the table go through `readSchedule` and `readPunch` first, so
 * those readers are exercised as well.
 */
import { expect, test } from 'vitest'
import { attendanceDayOf } from '../attendanceDay.ts'
import { attendanceCsv } from './attendanceCsv.ts'
import { attendanceDayPlan, checkAttendanceRule, scheduleRequiredMinutes } from './dayPlan.ts'
import { NextDayGraceError, parseNextDayGrace } from './nextDayGrace.ts'
import { punchReceiptText, readPunchReceipt } from './receipt.ts'
import type { AttendanceDailyReport } from './report.ts'
import { type AttendanceRule, readPunch, readSchedule } from './schedule.ts'
import { leaveText, scheduleLabel } from './texts.ts'

/**
 * Stands in for the translator and gives each text back, so expectations are written in the
 * Chinese source words.
 */
const same = (text: string) => text
/**
 * Takes "2026-05-04T09:07" and fixes the offset to +08:00, so results don't depend on the zone of
 * the machine that runs the tests.
 */
const inChina = (text: string) => Date.parse(`${text}:00+08:00`)

/**
 * Nine hours from 540 to 1080, but 480 required minutes; the difference shows below which of the
 * two a calculation has used.
 */
const office: AttendanceRule = {
  mode: 'fixed',
  workday: true,
  workStart: '09:00',
  workEnd: '18:00',
  lateGraceMin: 0,
  requiredMinutes: 480,
}
const from = (startMinute: number, endMinute: number) => ({ startMinute, endMinute })

// The day turns at 04:00 and not at midnight: 03:59 still counts for the day before.
test.each([
  ['2026-05-04T03:59', '2026-05-03'],
  ['2026-05-04T04:00', '2026-05-04'],
])('%s belongs to the working day %s', (time, day) => expect(attendanceDayOf(inChina(time))).toBe(day))

test('hours may end after midnight, but not before they begin', () => {
  // 22:00 is 1320, and 02:00 is 120 + 1440 = 1560: an end after midnight is counted on from the
  // same day.
  expect(checkAttendanceRule({ ...office, workStart: '22:00', workEnd: '02:00' })).toEqual({
    start: 1320,
    end: 1560,
  })
  const applied = { checkoutAt: '23:00', latestArrival: '18:00', previousDay: '', previousOutAt: 0 }
  // Each row spoils one thing in `office`. An end at 09:00 after a start at 18:00 is refused,
  // unlike 02:00 above, and the last row sets the deadline at 18:00, exactly when office hours
  // end.
  for (const [rule, message] of [
    [{ workStart: '18:00', workEnd: '09:00' }, 'Invalid attendance rule'],
    [{ lateGraceMin: 0.5 }, 'Invalid attendance rule'],
    [{ workStart: '9:00' }, 'Invalid attendance rule time'],
    [{ nextDayGraceApplied: applied }, 'Invalid attendance arrival deadline'],
  ] as const)
    expect(() => checkAttendanceRule({ ...office, ...rule })).toThrow(new RangeError(message))
})

test('leave shortens the day', () => {
  // Out of order and overlapping on purpose: 11:00 to 13:00 and 08:00 to 12:00 must merge into 480
  // to 780. That makes 300 minutes of leave, including the hour before work starts, and leaves 780
  // to 1080, again 300, to be worked.
  const leaveIntervals = [from(660, 780), from(480, 720)]
  expect(attendanceDayPlan({ ...office, leaveIntervals })).toEqual({
    intervals: [from(480, 780)],
    requiredIntervals: [from(780, 1080)],
    leaveMinutes: 300,
    requiredMinutes: 300,
  })
  // Leaves that touch at 780 make a single gap from 720 to 840 in the middle of the day.
  const atNoon = attendanceDayPlan({ ...office, leaveIntervals: [from(720, 780), from(780, 840)] })
  expect(atNoon.requiredIntervals).toEqual([from(540, 720), from(840, 1080)])
  // A flexible day has no hours to cut, so the leave comes off the required minutes: 480 - 300 =
  // 180.
  expect(scheduleRequiredMinutes({ ...office, mode: 'flex', leaveIntervals })).toBe(180)
  // 1440 minutes of leave against 480 required stop at 0 and don't go negative. The interval runs
  // from 04:00 to 04:00 and is still accepted.
  expect(
    attendanceDayPlan({ ...office, mode: 'flex', leaveIntervals: [from(240, 1680)] }).requiredMinutes,
  ).toBe(0)
  // 1681 is one minute past 04:00 of the next morning. The plan throws on it, while
  // `scheduleRequiredMinutes` falls back to the 480 of the rule.
  const broken = { ...office, leaveIntervals: [from(1600, 1681)] }
  expect(() => attendanceDayPlan(broken)).toThrow(new RangeError('Invalid attendance leave interval'))
  expect(scheduleRequiredMinutes(broken)).toBe(480)
})

const tier = (checkoutAt: string, latestArrival: string) => ({ checkoutAt, latestArrival })
/**
 * Tiers are `unknown` so that the cases below can also pass malformed ones.
 */
const grace = (enabled: boolean, ...tiers: unknown[]) => ({ enabled, restDayPolicy: 'discard', tiers })

// Each config is wrong in one part, and the error has to name that part. A badly written time or
// too many tiers fail even while the grace is disabled; an empty list fails once it is enabled.
// With two tiers, a later checkout may not bring an earlier arrival (23:00 with 10:45 after 20:00
// with 11:00), nor may a checkout appear twice.
test.each([
  [null, 'config'],
  [{ ...grace(false), more: 1 }, 'config'],
  [{ ...grace(false), enabled: 1 }, 'enabled'],
  [{ ...grace(false), restDayPolicy: '' }, 'restDayPolicy'],
  [grace(true), 'tiers'],
  [grace(false, ...Array.from({ length: 11 }, () => tier('20:00', '10:00'))), 'tiers'],
  [grace(false, tier('8:00', '10:00')), 'checkoutAt'],
  [grace(false, tier('23:00', '03:30')), 'latestArrival'],
  [grace(true, tier('23:00', '18:00')), 'latestArrival'],
  [grace(true, tier('23:00', '08:59')), 'latestArrival'],
  [grace(true, tier('20:00', '11:00'), tier('23:00', '10:45')), 'latestArrival'],
  [grace(true, tier('20:00', '11:00'), tier('20:00', '11:00')), 'checkoutAt'],
])('the grace %j is wrong in its %s', (config, part) => {
  // The table widens `part` to string; the cast just satisfies the constructor's type.
  const refusal = new NextDayGraceError(part as 'config')
  expect(() => parseNextDayGrace(config, office)).toThrow(refusal)
  expect(refusal.field).toBe(`nextDayGrace.${part}`)
})

test('tiers come in the order in which people leave', () => {
  // Given latest first. 00:30 belongs to the night after 23:00, so it must sort last and not
  // first.
  const tiers = [tier('00:30', '17:59'), tier('23:00', '13:00'), tier('20:00', '10:45')]
  expect(parseNextDayGrace(grace(true, ...tiers), office).tiers).toEqual(tiers.toReversed())
  expect(parseNextDayGrace(undefined)).toEqual({ enabled: false, restDayPolicy: 'discard', tiers: [] })
  // 18:30 lies after the end of office hours, yet passes because the grace is disabled; enabled,
  // even 18:00 is refused above.
  expect(parseNextDayGrace(grace(false, tier('20:00', '18:30')), office).tiers).toHaveLength(1)
})

test('a receipt tells what was recorded', () => {
  const at = inChina('2026-05-04T09:07')
  // `extra` must be ignored, and 0 worked minutes must still be shown as 0 hours.
  const receipt = { kind: 'in', day: '2026-05-04', at, lateMinutes: 7, workedMinutes: 0, extra: 1 }
  const text = '上班打卡成功 · 2026-05-04 · 09:07 · 迟到 7 分钟 · 工时 0 小时'
  expect(punchReceiptText(readPunchReceipt(receipt)!, same)).toBe(text)
  // No time and no day here, so those parts vanish; a third of an hour is shown with four
  // decimals.
  const converted = readPunchReceipt({ kind: 'out', mappedFrom: 'in', missingIn: true, workedHours: 1 / 3 })
  expect(punchReceiptText(converted!, same)).toBe(
    '下班打卡成功 · 工时 0.3333 小时 · 缺上班卡 · 已按当前班次转换打卡类型',
  )
  expect(readPunchReceipt({ kind: 'other' })).toBeUndefined()
})

test('a time that no calendar has is none', () => {
  // A finite number, but beyond the 8.64e15 milliseconds a Date can hold. A receipt loses just its
  // time, a punch is dropped whole because it is nothing without one, and a schedule loses the
  // applied grace but stays readable.
  const at = 1e18
  expect(punchReceiptText(readPunchReceipt({ kind: 'in', at })!, same)).toBe('上班打卡成功')
  expect(readPunch({ at })).toBeUndefined()
  const nextDayGraceApplied = { checkoutAt: '23:00', latestArrival: '10:00', previousOutAt: at }
  expect(readSchedule({ ...office, nextDayGraceApplied })?.nextDayGraceApplied).toBeUndefined()
})

const scheduled = (more: object) => readSchedule({ ...office, groupName: '默认', ...more })!

// A special day is looked at before `workday` and the mode, so a rest day in a fixed schedule
// reads 放假 and not its hours. Without a note there are no brackets; 450 minutes read as 7.5 hours.
test.each([
  [{}, '09:00-18:00'],
  [{ mode: 'flex', requiredMinutes: 450 }, '弹性 7.5 小时'],
  [{ mode: 'exempt' }, '无需打卡'],
  [{ workday: false }, '休息'],
  [{ special: { kind: 'rest', note: '国庆' } }, '放假(国庆)'],
  [{ special: { kind: 'work' } }, '补班'],
])('the schedule %j reads "%s"', (more, label) =>
  expect(scheduleLabel({ schedule: scheduled(more) }, same)).toBe(label),
)

test('a month becomes a table in which names are no formulas', () => {
  // The approval a1 is named by the leave and by the field punch, a2 by a source of the leave; the
  // table must list each once.
  const leave = { kind: '年假', fullDay: false, hours: 2, approvalId: 'a1', sources: [{ approvalId: 'a2' }] }
  const schedule = scheduled({ leave })
  // The negative latitude has to stay a plain number, although text that begins with "=" gets an
  // apostrophe in front.
  const field = { id: 'f', approvalId: 'a1', place: '悉尼', lat: -33.9, lng: 120.1, photos: [{ id: 'p' }] }
  const punch = (text: string, more: object) => readPunch({ at: inChina(text), ...more })
  // 500 minutes come out as 8.33 hours. `leaveHours` is left out, which must give an empty cell
  // and not a 0.
  const totals = {
    expectedDays: 1,
    attendedDays: 1,
    lateCount: 1,
    lateMinutes: 7,
    earlyCount: 0,
    earlyMinutes: 0,
    missingCount: 0,
    absentDays: 0,
    shortDays: 0,
    leaveDays: 2,
    leaveWorkdays: 0,
    restWorkedDays: 0,
    workedMinutes: 500,
  }
  const report: AttendanceDailyReport = {
    statsSince: '2026-05-01',
    members: [
      {
        memberId: 'm1',
        username: 'eve',
        realName: '=SUM(A1)',
        group: { id: 'default', name: '默认' },
        exempt: true,
        left: true,
        totals,
        days: [
          {
            day: '2026-05-04',
            weekday: 1,
            result: 'late',
            schedule,
            in: punch('2026-05-04T09:07', { status: 'late', method: 'field', field }),
            out: punch('2026-05-04T18:00', { status: 'ok', method: 'badge' }),
            workedMinutes: 500,
            leave: schedule.leave,
          },
          { day: '2026-05-05', weekday: 2, result: 'not_member' },
        ],
      },
    ],
  }
  const lines = attendanceCsv(report).split('\r\n')
  // The byte order mark in front lets spreadsheet programs recognise UTF-8, without which the
  // Chinese text may be garbled.
  expect(lines[0]).toBe('\uFEFF"考勤统计从 2026-05-01 起算缺卡；之前的日子只统计打卡记录"')
  const summary = `"'=SUM(A1)","默认","1","1","1","7","0","0","0","0","0","","2","0","0","8.33","无需打卡；已离开"`
  expect(lines[3]).toBe(summary)
  expect(lines[4]).toBe('')
  // Splitting at commas works because no cell of this row contains one.
  expect(lines[7]?.split(',')).toEqual(
    [
      ...['2026-05-04', '星期一', "'=SUM(A1)", '默认', '09:00-18:00'],
      ...['2026-05-04 09:07', '迟到', '2026-05-04 18:00', '正常', 8.33, '迟到', '年假', 2],
      ...['上班:外勤；下班:badge', 'a1；a2', '悉尼', -33.9, 120.1, 1, '', '', ''],
    ].map((cell) => `"${cell}"`),
  )
  // Without a schedule the group cell stays empty too, although the member has a group.
  expect(lines[8]).toContain(`"2026-05-05","星期二","'=SUM(A1)","",""`)
  expect(leaveText(schedule.leave!, same)).toBe('年假 · 2 小时')
  const [one] = report.members
  // Two members with one name must be told apart by their accounts.
  const namesakes = ['a', 'b'].map((username) => ({ ...one!, username, realName: '王伟' }))
  const apart = attendanceCsv({ ...report, members: namesakes })
  for (const name of ['王伟 (a)', '王伟 (b)']) expect(apart).toContain(`"${name}"`)
  // `next` means that members are still to come; a partial table is refused rather than exported.
  expect(() => attendanceCsv({ ...report, next: 'more' })).toThrow(
    'Attendance CSV requires all pages and daily details',
  )
})
