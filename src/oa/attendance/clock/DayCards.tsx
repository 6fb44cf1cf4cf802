/*
 * Draws three cards from the attendance overview: the two punches of a day, the alerts that wait
 * for an answer, and the hours of work. The components keep no state of their own, and taps go
 * back through the callbacks in their props. Whether the overview has a me part decides between
 * the relay's personal schedule and the shared config, and also by which clock the time of a punch
 * is told.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { punchResultLabels } from '../attendanceLabels.ts'
import { formatQuantity } from '../quantities.ts'
import { AppliedGraceNote } from '../rules/AppliedGraceNote.tsx'
import { scheduleRequiredMinutes } from '../rules/dayPlan.ts'
import { chinaClockMinute, type PunchKind } from '../rules/receipt.ts'
import { type AttendancePunch, isExempt, needsPunches } from '../rules/schedule.ts'
import { leaveText } from '../rules/texts.ts'
import styles from './clock.module.css'
import { dayTitle, workdaysText } from './dayTexts.ts'
import type { AttendanceAlert, OaAttendanceOverview } from './overview.ts'

/** When a punch is due; nothing on days without fixed hours. */
function expectedAt({ config, me }: OaAttendanceOverview, side: PunchKind) {
  // With a me part the shared config is no fallback: a day of mine without a schedule yields no
  // expected time.
  const hours = me ? me.schedule : config
  // The second half is skipped on older relays, which send no me, so their config hours count
  // every day.
  if (!hours || (me?.schedule && (me.schedule.mode !== 'fixed' || !needsPunches(me.schedule)))) return ''
  // This may still be an empty text, in which case the row falls back to the words for a punch not
  // made.
  return side === 'in' ? hours.workStart : hours.workEnd
}

/** An older relay tells times by the phone's clock. */
const phoneMinute = (time: number) =>
  new Date(time).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })

interface RecordsProps {
  overview: OaAttendanceOverview
  /** Its day is over. */
  isPast: boolean
  /** Leads to those of other days. */
  onRecords: () => void
}

export function TodayRecords({ isPast, onRecords, overview }: RecordsProps) {
  const tr = useTr()
  const locale = useLocale()
  const { me, today } = overview
  // Late and early keep their own label; any other status, or none, reads as in order.
  const labelOf = ({ status }: AttendancePunch) =>
    tr(punchResultLabels[status === 'late' || status === 'early' ? status : 'ok'])
  // Only a day of mine is told in China time; otherwise the same instant depends on the zone the
  // phone is set to.
  const timeOf = ({ at }: AttendancePunch) => (me ? chinaClockMinute(at) : phoneMinute(at))
  return (
    <Section
      title={isPast && me ? dayTitle(me.day, locale) : tr('今日记录')}
      note={
        <Button kind="text" size="small" onClick={onRecords}>
          {tr('我的考勤记录')}
        </Button>
      }
    >
      <Card>
        {(['in', 'out'] as const).map((side) => {
          // Without a punch the row shows the expected time where the result would be and a dash
          // where the time would be. With work from 09:00 and nothing recorded, the first row
          // reads 09:00 and a dash.
          const punch = today[side]
          return (
            <div key={side} className={styles.record}>
              <span className={styles.mark} data-status={punch?.status} />
              <span>{tr(side === 'in' ? '上班' : '下班')}</span>
              <span className={styles.result}>
                {punch ? labelOf(punch) : expectedAt(overview, side) || tr('未打卡')}
              </span>
              <span className={styles.at}>{punch ? timeOf(punch) : '—'}</span>
            </div>
          )
        })}
      </Card>
    </Section>
  )
}

interface ExceptionsProps {
  /**
   * Day and kind together form the React key of a row, so the pair has to be unique in this list.
   */
  alerts: readonly AttendanceAlert[]
  makeUpFor: (alert: AttendanceAlert) => void
}

/** Days on which a punch is missing. */
export function Exceptions({ alerts, makeUpFor }: ExceptionsProps) {
  const tr = useTr()
  // An empty list removes the whole section, title included.
  if (alerts.length === 0) return null
  return (
    <Section title={tr('异常待处理')}>
      <Card>
        {alerts.map((alert) => (
          <div key={`${alert.day} ${alert.kind}`} className={styles.alert}>
            <Icon name="warn" size={18} full />
            <span className={styles.what}>{`${alert.day} · ${tr(alert.text)}`}</span>
            {alert.makeupPending ? (
              <span className={styles.pending}>{tr('补卡审批中')}</span>
            ) : (
              <Button
                kind="text"
                size="small"
                aria-description={`${alert.day} · ${tr(alert.text)}`}
                onClick={() => makeUpFor(alert)}
              >
                {tr('申请补卡')}
              </Button>
            )}
          </div>
        ))}
      </Card>
    </Section>
  )
}

/** The hours that hold today, and what changes them. */
export function ScheduleCard({ overview: { config, me } }: { overview: OaAttendanceOverview }) {
  const tr = useTr()
  const schedule = me?.schedule
  // An older relay without a start of work leaves nothing to show; a personal schedule gets its
  // card even when its own hours are empty.
  if (!schedule && !config.workStart) return null
  const hours = () => {
    // Exemption is asked first because it holds in either mode; an exempt flexible schedule must
    // not show required hours.
    if (schedule && isExempt(schedule)) return tr('你已设为无需打卡')
    if (schedule?.mode === 'flex')
      return `${tr('弹性工时')} · ${formatQuantity(scheduleRequiredMinutes(schedule) / 60)} ${tr('小时')}`
    // Each end falls back by itself: a schedule with 10:00 and no end, beside a config that ends
    // at 18:00, gives 10:00–18:00.
    return `${schedule?.workStart || config.workStart}–${schedule?.workEnd || config.workEnd}`
  }
  // No workdays give an empty text, which the filter below drops so that no separator is left
  // dangling. Days count from Sunday as 0, so 1 and 2 are Monday and Tuesday.
  const workdays = workdaysText(schedule?.workdays ?? [], tr)
  return (
    <Section title={tr('考勤安排')}>
      <Card>
        <div className={styles.schedule}>
          <strong>{hours()}</strong>
          {schedule?.mode === 'fixed' && needsPunches(schedule) && (
            <p>
              {[`${tr('迟到宽限（分钟）')} ${schedule.lateGraceMin}`, workdays].filter(Boolean).join(' · ')}
            </p>
          )}
          <AppliedGraceNote applied={schedule?.nextDayGraceApplied} />
          {schedule?.leave && <p>{leaveText(schedule.leave, tr)}</p>}
          {schedule?.special?.note && <p>{schedule.special.note}</p>}
        </div>
      </Card>
    </Section>
  )
}
