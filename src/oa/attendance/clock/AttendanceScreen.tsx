/*
 * Shows a member's working day at one organisation, read from the Clocking store that the
 * organisation shares across visits. The place kept in state decides between the clock and the
 * views for records, statistics and quota; cards and rows change it through setPlace. Requests to
 * make up a missed punch come from the punch card, the alerts and a sheet, and meet in one
 * function that either explains an obstacle or hands a filled-in form to the caller. Until an
 * overview has come, only a loading text or an error stands below the header.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { Card } from '#ui/kit/Card.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import type { OfficeTarget } from '#ui/rooms.ts'
import { useStore } from '#ui/useStore.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { FormValues } from '../../forms/computedFields.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import { OaPageHeader } from '../../kit/OaPageHeader.tsx'
import type { OfficeViewProps } from '../../OfficeView.ts'
import { type AttendancePlace, AttendanceViews, placeFor } from '../AttendanceViews.tsx'
import { attendanceDayOf } from '../attendanceDay.ts'
import { fieldPunchOf, hasPhotosToLose } from '../field/FieldPunch.ts'
import type { PunchKind } from '../rules/receipt.ts'
import { WeekStrip } from '../statistics/WeekStrip.tsx'
import { clockingOf } from './Clocking.ts'
import styles from './clock.module.css'
import { Exceptions, ScheduleCard, TodayRecords } from './DayCards.tsx'
import { MissedPunchSheet } from './MissedPunchSheet.tsx'
import { isMakeupPending, missedPunchForm, missedPunchType, sideOfAlert } from './missedPunch.ts'
import type { AttendanceAlert } from './overview.ts'
import { PunchCard } from './PunchCard.tsx'

interface Props extends OfficeViewProps {
  /** Opens the form of an approval with something filled in. */
  onRefile: (type: OaApprovalType, seed: FormValues) => void
}

/** A notice leads to its own day. The clock shows today's. */
function placeOf({ attendanceDay: day, attendanceKind }: OfficeTarget = {}, today: string): AttendancePlace {
  // A digest goes to the statistics before its day is compared, so even one about today doesn't
  // land on the clock. For other notices, with today 2026-05-04, day 2026-05-03 opens the records
  // of that day, while 2026-05-04 or no day opens the clock.
  if (attendanceKind === 'digest') return { view: 'stats', day }
  return day && day !== today ? { view: 'records', day } : { view: 'punch' }
}

/** My working day: its hours, its punches, and what is missing. */
export function AttendanceScreen({ organisation, target, say, onBack, onSwitchOrg, onRefile }: Props) {
  const tr = useTr()
  const clocking = clockingOf(organisation)
  const { error, isLoading, isPast, overview } = useStore(clocking)
  const typeList = useStore(organisation, (view) => view.typeList)
  const types = useStore(organisation, (view) => view.types)
  const makingUp = useOver<string>()
  // Missing both while the list is loading and where no such type exists; the text below tells the
  // two apart for the sheet.
  const type = missedPunchType(types)
  // Until the kinds of approval are known nobody can say that this one is missing.
  const unknown = typeList.isReady ? '' : typeList.error || tr('加载中…')
  // The initial place is worked out once, so a new target alone doesn't move a screen that is
  // already mounted. Today is the working day in China: at 03:30 on 5 May it is still 4 May.
  const [asked, setPlace] = useState(() => placeOf(target, attendanceDayOf(systemClock.now())))
  // While there are photos to lose, the header gets no way to switch the organisation.
  const hasPhotos = useStore(fieldPunchOf(organisation), hasPhotosToLose)
  const mayManage = useStore(organisation, ({ myRole }) => isOaAdmin(myRole))
  // The overview's own answer wins, even when it is false; the role only fills in until there is
  // one.
  const isAdmin = overview?.admin ?? mayManage
  const place = placeFor(asked, isAdmin)

  // The order of the checks matters: without a type the sheet opens to name the obstacle, a
  // request already pending is only reported, and a form that can't be filled in is refused before
  // onRefile is reached.
  const request = (day: string, side: PunchKind) => {
    if (!overview) return
    if (!type) return makingUp.open(day)
    if (isMakeupPending(overview.alerts, day, side)) return say(tr('补卡审批中'))
    const seed = missedPunchForm(type, day, side, overview.me?.schedule)
    if (!seed) return say(tr('补卡类型缺少对应打卡选项'))
    onRefile(type, seed)
  }
  // An absent day doesn't say which side is meant, so the sheet asks; other alerts lead straight
  // to their side.
  const makeUpFor = (alert: AttendanceAlert) =>
    alert.kind === 'absent' ? makingUp.open(alert.day) : request(alert.day, sideOfAlert(alert))
  const retry = () => void clocking.reload()
  const day = overview?.me?.day
  // An error replaces the page only while there is no overview; later it stands above the old
  // content. The clock's cards are hidden rather than unmounted under other views, so they keep
  // their state.
  return (
    <div className={styles.page}>
      <OaPageHeader
        title={tr('考勤打卡')}
        organisation={organisation}
        back={onBack}
        {...(onSwitchOrg && !hasPhotos && { switchOrg: onSwitchOrg })}
      />
      {!overview && error && <ErrorState scene="message" message={error} busy={isLoading} onRetry={retry} />}
      {!overview && !error && <p className={styles.loading}>{tr('正在加载考勤安排')}</p>}
      {overview && (
        <AttendanceViews
          organisation={organisation}
          overview={overview}
          admin={isAdmin}
          place={place}
          onPlace={setPlace}
          say={say}
          aboutDay={(shown) => (
            <Exceptions alerts={overview.alerts.filter(({ day }) => day === shown)} makeUpFor={makeUpFor} />
          )}
          onSaved={retry}
        />
      )}
      {overview && (
        <div className={styles.content} hidden={place.view !== 'punch'}>
          {error && (
            <div className={styles.trouble}>
              <OaErrorRetry error={error} loading={isLoading} retry={retry} />
            </div>
          )}
          <Section>
            <PunchCard
              clocking={clocking}
              overview={overview}
              onMakeUp={({ day, kind }) => request(day, kind)}
            />
          </Section>
          <TodayRecords overview={overview} isPast={isPast} onRecords={() => setPlace({ view: 'records' })} />
          <Exceptions alerts={overview.alerts} makeUpFor={makeUpFor} />
          <ScheduleCard overview={overview} />
          {overview.me && overview.capabilities.daily === true && (
            <WeekStrip today={overview.me.day} onDay={(day) => setPlace({ view: 'records', day })} />
          )}
          <Section>
            <Card>
              <Row
                icon="hourglass"
                title={tr('我的假期额度')}
                value={tr('查看额度')}
                onClick={() => setPlace({ view: 'quota' })}
              />
            </Card>
          </Section>
          {day && (
            <Section>
              <Card>
                <Row
                  icon="squarePencil"
                  title={tr('申请补卡')}
                  onClick={() => makingUp.open(target?.attendanceDay ?? day)}
                />
              </Card>
            </Section>
          )}
        </div>
      )}
      <Opened over={makingUp}>
        {(day, close) => (
          <MissedPunchSheet
            day={day}
            alerts={overview?.alerts ?? []}
            obstacle={type ? '' : unknown || tr('请管理员先创建补卡审批类型')}
            choose={(side) => {
              // Closing comes first because request opens this same sheet again when there is no
              // type; the other way round it would vanish at once.
              close()
              request(day, side)
            }}
            close={close}
          />
        )}
      </Opened>
    </div>
  )
}
