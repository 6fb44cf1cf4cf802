/** What became of a member's day, with the word for it; days that don't count yet have none. */
export const attendanceDayStatuses = {
  normal: '正常',
  late: '迟到',
  early: '早退',
  late_early: '迟到+早退',
  missing_in: '缺上班卡',
  missing_out: '缺下班卡',
  absent: '全天未打卡',
  short: '工时不足',
  leave: '请假',
  rest: '休息',
  rest_worked: '休息日出勤',
  exempt: '无需打卡',
  pending: '进行中',
  record_only: '启用前（只记打卡）',
  future: '',
  not_member: '',
} as const

export type AttendanceDayStatus = keyof typeof attendanceDayStatuses

/** How a punch was allowed. */
export const punchMethodLabels = {
  ip: '公司网络',
  geo: '定位',
  free: '无需位置校验',
  field: '外勤',
  补卡: '补卡',
} as const

export const punchResultLabels = { ok: '正常', late: '迟到', early: '早退' } as const

/** Sunday first, as dates count them. */
export const weekdayNames = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六'] as const
