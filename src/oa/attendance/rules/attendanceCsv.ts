/*
 * Builds the CSV of an attendance report: an optional note on where the statistics begin, a
 * summary row for each member, then a row for each member's day. `attendanceCsv` refuses an
 * incomplete report, lets `summaryRow` and `dayRow` make plain cells, and escapes them all in one
 * place at the end. Cells are matched to their headings by position alone.
 */
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { attendanceCsvCell } from '../../kit/attendanceCsvCell.ts'
import { minutesToHours, roundHours } from '../attendanceDay.ts'
import { attendanceDayStatuses, punchResultLabels, weekdayNames } from '../attendanceLabels.ts'
import { attendanceCsvTime, inOutText, punchTimeText } from '../punchTexts.ts'
import type { AttendanceDailyReport, AttendanceDay, AttendanceMemberStats } from './report.ts'
import type { AttendancePunch } from './schedule.ts'
import { labelIn, punchMethodText, scheduleLabel } from './texts.ts'
import { toldApart } from './toldApart.ts'

type Cells = (string | number)[]

/**
 * The order is that of the cells in `summaryRow`; a column has to be added or moved in both.
 */
const summaryHead = [
  '成员',
  '考勤组',
  '应出勤',
  '出勤',
  '迟到次数',
  '迟到分钟',
  '早退次数',
  '早退分钟',
  '缺卡次数',
  '全天未打卡天数',
  '工时不足天数',
  '假勤小时',
  '历史假勤天数（时长未确认）',
  '其中工作日',
  '休息日出勤天数',
  '总工时小时',
  '备注',
]

/**
 * Has to keep step with the cells of `dayRow` in the same way.
 */
const dailyHead = [
  '日期',
  '星期',
  '成员',
  '考勤组',
  '班次',
  '上班时间',
  '上班结果',
  '下班时间',
  '下班结果',
  '工时小时',
  '当日结果',
  '假勤',
  '假勤小时',
  '方式',
  '关联审批',
  '出差地点',
  '纬度',
  '经度',
  '照片数量',
  '次日宽限至',
  '宽限来源日期',
  '宽限来源下班时间',
]

const nameOf = ({ memberId, realName, username }: AttendanceMemberStats) => realName || username || memberId

function summaryRow(member: AttendanceMemberStats, tr: Translate): Cells {
  const { days = [], exempt, group, left, totals } = member
  // Leave without known hours is counted in days. If the report doesn't give that number, all
  // leave days count when there are no hours at all: 3 leave days without `leaveHours` give 3, but
  // with 8 hours they give 0.
  const legacyDays = totals.legacyLeaveDays ?? (totals.leaveHours === undefined ? totals.leaveDays : 0)
  const remarks = [
    exempt && '无需打卡',
    left && '已离开',
    days.some(({ result }) => result === 'record_only') && '启用前只记打卡',
  ]
  return [
    nameOf(member),
    group.name,
    totals.expectedDays,
    totals.attendedDays,
    totals.lateCount,
    totals.lateMinutes,
    totals.earlyCount,
    totals.earlyMinutes,
    totals.missingCount,
    totals.absentDays,
    totals.shortDays,
    roundHours(totals.leaveHours),
    legacyDays,
    totals.leaveWorkdays,
    totals.restWorkedDays,
    totals.workedHours === undefined ? minutesToHours(totals.workedMinutes) : roundHours(totals.workedHours),
    remarks.flatMap((remark) => (remark ? tr(remark) : [])).join('；'),
  ]
}

const resultOf = (punch: AttendancePunch | undefined, tr: Translate) =>
  punch ? tr(labelIn(punchResultLabels, punch.status)) : ''

function workedHoursOf({ workedHours, workedMinutes }: AttendanceDay) {
  if (workedHours !== undefined) return roundHours(workedHours)
  // Unknown working time leaves the cell empty, while 0 minutes are still written as a number.
  return workedMinutes === undefined ? '' : minutesToHours(workedMinutes)
}

function approvalsOf({ in: first, leave, out }: AttendanceDay) {
  const ids = [leave?.approvalId, ...(leave?.sources ?? []), first?.field?.approvalId, out?.field?.approvalId]
  // One approval can cover the leave and both punches; the set names it once, in the order of
  // first appearance.
  return [...new Set(ids.filter(Boolean))].join('；')
}

function photosOf({ in: first, out }: AttendanceDay) {
  const fields = [first?.field, out?.field].filter((field) => field !== undefined)
  // An empty cell means that there was no field punch, and 0 that there was one without photos.
  // Two photos on arrival and one on leaving give 3.
  return fields.length > 0 ? fields.reduce((sum, { photos }) => sum + photos.length, 0) : ''
}

function dayRow(member: AttendanceMemberStats, day: AttendanceDay, tr: Translate): Cells {
  const { leave, result, schedule } = day
  // With one punch the cell holds its bare value; with two it reads like "上班:30.2；下班:30.3".
  const both = (pick: (punch: AttendancePunch) => string | number | undefined) => inOutText(day, tr, pick)
  const applied = schedule?.nextDayGraceApplied
  // A weekday without a name is written as its raw value.
  const weekday = weekdayNames[day.weekday]
  return [
    day.day,
    weekday ? tr(weekday) : day.weekday,
    nameOf(member),
    schedule?.groupName ?? '',
    scheduleLabel(day, tr),
    punchTimeText(day.in),
    resultOf(day.in, tr),
    punchTimeText(day.out),
    resultOf(day.out, tr),
    workedHoursOf(day),
    tr(result === 'leave' && leave ? leave.kind : attendanceDayStatuses[result]),
    leave ? tr(leave.kind) : '',
    roundHours(day.leaveHours ?? leave?.hours),
    both(({ method }) => punchMethodText(method, tr)),
    approvalsOf(day),
    both(({ field }) => field?.place),
    both(({ field }) => field?.lat),
    both(({ field }) => field?.lng),
    photosOf(day),
    applied?.latestArrival ?? '',
    applied?.previousDay ?? '',
    applied ? attendanceCsvTime(applied.previousOutAt) : '',
  ]
}

/** A month of an organisation as a table: first a row for each member, then one for each of their days. */
export function attendanceCsv(report: AttendanceDailyReport, tr: Translate = (text) => text): string {
  const { next, statsSince } = report
  const members = toldApart(report.members)
  // A further page or a member without days would make a table that looks complete but isn't. This
  // check also makes the `member.days!` below hold.
  if (next !== undefined || members.some(({ days }) => !days))
    throw new Error('Attendance CSV requires all pages and daily details')
  const since = tr('考勤统计从 {date} 起算缺卡；之前的日子只统计打卡记录')
  // The empty row becomes a blank line between the two sections. Rows differ in length, as titles
  // and the note have a single cell.
  const rows: Cells[] = [
    ...(statsSince ? [[fillPlaceholders(since, { date: statsSince })]] : []),
    [tr('月度汇总')],
    summaryHead.map(tr),
    ...members.map((member) => summaryRow(member, tr)),
    [],
    [tr('每日明细')],
    dailyHead.map(tr),
    ...members.flatMap((member) => member.days!.map((day) => dayRow(member, day, tr))),
  ]
  // The byte order mark lets spreadsheet programs recognise UTF-8. Each row ends with a line
  // break, the last one included.
  return `\uFEFF${rows.map((row) => `${row.map(attendanceCsvCell).join(',')}\r\n`).join('')}`
}
