/*
 * Shows the days of one reported member as cards, either in a sheet of their own or, through
 * DayCards, inside another view. The raw days of the member are turned into typed ones here, when
 * somebody opens them, and each Day then puts its lines together from the small text functions.
 * Parts without a text are filtered out before joining, so no separator is left hanging.
 */
import { useTr } from '#i18n/locale.ts'
import { formatBeijingMinute } from '#shared/beijingTime.ts'
import type { Translate } from '#shared/text/translate.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { Organisation } from '../../Organisation.ts'
import { type AttendanceDayStatus, attendanceDayStatuses } from '../attendanceLabels.ts'
import { FieldPunchRecord } from '../field/FieldPunchRecord.tsx'
import { groupTitle } from '../groups/groupName.ts'
import { AppliedGraceNote } from '../rules/AppliedGraceNote.tsx'
import { scheduleRequiredMinutes } from '../rules/dayPlan.ts'
import type { AttendanceDay } from '../rules/report.ts'
import type { AttendancePunch, AttendanceSchedule } from '../rules/schedule.ts'
import { hoursText, leaveText, minutesAsHoursText } from '../rules/texts.ts'
import { type ReportedMember, readDays } from './readReport.ts'
import styles from './statistics.module.css'

interface Props {
  organisation: Organisation
  member: ReportedMember
  close: Close
}

/** Day by day, how somebody has worked. */
export function MemberDays({ close, member, organisation }: Props) {
  return (
    <Sheet title={member.realName || member.username} tall close={close}>
      <DayCards organisation={organisation} member={member} />
    </Sheet>
  )
}

/**
 * Takes no close, so it can also stand outside a sheet.
 */
export function DayCards({ member, organisation }: Omit<Props, 'close'>) {
  const tr = useTr()
  // member.days is still unread data; readDays checks it here, and nothing before this may rely on
  // its shape.
  const days = readDays(member.days)
  if (days.length === 0) return <p className={styles.state}>{tr('暂无记录')}</p>
  return (
    <ul className={styles.days}>
      {days.map((day) => (
        <li key={day.day} className={styles.day}>
          <Day day={day} organisation={organisation} />
        </li>
      ))}
    </ul>
  )
}

/**
 * Cuts off the first eleven characters, the length of a date such as 2026-03-02 and one separator,
 * and keeps the time. A missing punch becomes a dash.
 */
const timeOf = (punch: AttendancePunch | undefined) => (punch ? formatBeijingMinute(punch.at).slice(11) : '—')

/**
 * A leave day is named after its kind of leave, if the leave is known; any other day has the label
 * of its result. An empty label is passed on untranslated and filtered out by the caller.
 */
function resultText({ leave, result }: AttendanceDay, tr: Translate) {
  const label = result === 'leave' && leave ? leave.kind : attendanceDayStatuses[result]
  return label && tr(label)
}

/** What the day asked for. */
function plannedText(result: AttendanceDayStatus, schedule: AttendanceSchedule, tr: Translate) {
  // The order of the checks decides. Exempt wins over everything, a day off wins over leave, and
  // only leave for the full day replaces the plan. With leave for part of a day the plan is still
  // shown: the required time in flex mode, else a span such as 09:00–18:00.
  const { leave, mode, workday, workEnd, workStart } = schedule
  if (result === 'exempt' || mode === 'exempt') return tr('无需打卡')
  if (!workday) return tr('休息日')
  if (leave?.fullDay) return tr(leave.kind)
  return mode === 'flex'
    ? minutesAsHoursText(scheduleRequiredMinutes(schedule), tr)
    : `${workStart}–${workEnd}`
}

function workedText({ workedHours, workedMinutes }: AttendanceDay, tr: Translate) {
  // Hours win over minutes when both are there; 450 minutes alone give 7.5 hours. The check is for
  // undefined, so 0 is shown as a real number and only an unknown time as a dash.
  const hours = workedHours ?? (workedMinutes === undefined ? undefined : workedMinutes / 60)
  return `${tr('工时')} ${hours === undefined ? '—' : hoursText(hours, tr)}`
}

/**
 * The schedule may be missing, and with it the line of group and plan; punches, hours and result
 * are shown regardless. The two records at the end get the in and out punch as they are, even when
 * there is none.
 */
function Day({ day, organisation }: { day: AttendanceDay; organisation: Organisation }) {
  const tr = useTr()
  const { leave, result, schedule } = day
  const special = schedule?.special
  return (
    <>
      <strong>{[day.day, resultText(day, tr)].filter(Boolean).join(' · ')}</strong>
      {schedule && (
        <p>
          {[groupTitle(schedule.groupName, tr), plannedText(result, schedule, tr)]
            .filter(Boolean)
            .join(' · ')}
        </p>
      )}
      <AppliedGraceNote applied={schedule?.nextDayGraceApplied} />
      <p>
        {tr('上班')}: {timeOf(day.in)} · {tr('下班')}: {timeOf(day.out)}
      </p>
      <p>{workedText(day, tr)}</p>
      {special && (
        <p>{[tr(special.kind === 'rest' ? '放假' : '补班'), special.note].filter(Boolean).join(' · ')}</p>
      )}
      {leave && <p>{leaveText(leave, tr)}</p>}
      <FieldPunchRecord organisation={organisation} punch={day.in} />
      <FieldPunchRecord organisation={organisation} punch={day.out} />
    </>
  )
}
