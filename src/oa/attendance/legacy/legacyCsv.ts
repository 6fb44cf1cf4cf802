import type { Translate } from '#shared/text/translate.ts'
import { formatShortDateTime } from '../../phoneTimes.ts'
import { type AttendanceRecord, type AttendanceSummaryRow, oaMemberLabel } from './legacyRecords.ts'

const summaryHead = ['成员', '出勤天数', '迟到', '早退', '已批假勤']
const recordHead = [
  '日期',
  '成员',
  '类型',
  '时间',
  '状态',
  '方式',
  '关联审批',
  '出差地点',
  '纬度',
  '经度',
  '照片数量',
]

/** What people have written themselves: no text acts as a formula in the program that opens the table. */
const quoted = (text = '') => `"${/^[=+\-@\t\r]/.test(text) ? "'" : ''}${text.replaceAll('"', '""')}"`

function recordLine({ at, day, field, kind, method, status, who }: AttendanceRecord, tr: Translate) {
  return [
    day,
    quoted(oaMemberLabel(who)),
    tr(kind === 'in' ? '上班' : '下班'),
    formatShortDateTime(at),
    status,
    method,
    quoted(field?.approvalId),
    quoted(field?.place),
    field?.lat,
    field?.lng,
    field?.photos.length,
  ].join(',')
}

interface Month {
  month: string
  summary: readonly AttendanceSummaryRow[]
  records: readonly AttendanceRecord[]
}

/** A month as older relays know it, in the form that its tables have always had. */
export const legacyAttendanceCsv = ({ month, records, summary }: Month, tr: Translate) =>
  `\uFEFF${[
    `${tr('月度汇总')} ${month}`,
    summaryHead.map(tr).join(','),
    ...summary.map(({ days, early, late, leave, who }) =>
      [quoted(oaMemberLabel(who)), days, late, early, leave].join(','),
    ),
    '',
    tr('打卡明细'),
    recordHead.map(tr).join(','),
    ...records.map((record) => recordLine(record, tr)),
  ].join('\n')}`
