/*
 * Shows the attendance of a month or a day: for admins everybody's, for others their own. A
 * `DailyReports` store holds the filter, the report and the loading state, and `ReportFilters` is
 * handed that store to work with. The group is kept here instead, since it merely narrows members
 * already loaded. From the report come either the cards of one's own single day or the list in
 * `Members`, where a row opens that member's days. An error appears above a report that is still
 * held, not in place of it.
 */
import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { AttendanceViewProps } from '../AttendanceView.ts'
import { toldApart } from '../rules/toldApart.ts'
import { DailyReports } from './DailyReports.ts'
import { DayCards, MemberDays } from './MemberDays.tsx'
import { MemberStatsRow } from './MemberStatsRow.tsx'
import { ReportFilters } from './ReportFilters.tsx'
import type { ReportedMember } from './readReport.ts'
import styles from './statistics.module.css'

interface Props extends AttendanceViewProps {
  /** What else there is to a day that is shown. */
  aboutDay?: ((day: string) => ReactNode) | undefined
}

/** How a team has worked, or for everybody else how they have themselves. */
export function AttendanceDailyStats({ aboutDay, admin, day, organisation, targetDay = '' }: Props) {
  const tr = useTr()
  // The store is made once, on the first render, so later changes of `day`, `targetDay` or `admin`
  // don't reach it. The month comes from the target day if there is one: "2026-05-04" gives
  // "2026-05".
  const [reports] = useState(() => {
    const month = (targetDay || day).slice(0, 7)
    return new DailyReports(organisation, { month, day: targetDay, member: admin ? 'all' : 'me' })
  })
  const { error, filter, isLoading, report } = useStore(reports)
  const [group, setGroup] = useState('')
  // Names are told apart before the group narrows the list, so a member is called the same in each
  // group and namesakes in different groups keep their accounts.
  const members = toldApart(report?.members ?? [])
  const shown = members.filter((member) => !group || member.group.id === group)
  // Of one's own day there is nothing to sum up.
  const [me] = admin || !filter.day ? [] : shown
  return (
    <div className={styles.page} aria-busy={isLoading || undefined}>
      <ReportFilters
        organisation={organisation}
        reports={reports}
        admin={admin}
        group={group}
        onGroup={setGroup}
      />
      {error && (
        <div className={styles.line}>
          <OaErrorRetry error={error} retry={() => void reports.reload()} loading={isLoading} />
        </div>
      )}
      {report?.statsSince && (
        <p className={styles.note}>
          {fillPlaceholders(tr('考勤统计从 {date} 起算缺卡；之前的日子只统计打卡记录'), {
            date: report.statsSince,
          })}
        </p>
      )}
      {report?.next && (
        <div className={styles.line}>
          <Notice tone="warning">{tr('成员太多，这里只有一部分。')}</Notice>
        </div>
      )}
      {filter.day && aboutDay?.(filter.day)}
      {me && (
        <div className={styles.line}>
          <DayCards organisation={organisation} member={me} />
        </div>
      )}
      {report && shown.length > 0 && !me && (
        <Members
          key={`${group} ${JSON.stringify(filter)}`}
          members={members}
          shown={shown}
          organisation={organisation}
        />
      )}
      {report && shown.length === 0 && <p className={styles.state}>{tr('暂无记录')}</p>}
      {!report && isLoading && <p className={styles.state}>{tr('加载中…')}</p>}
    </div>
  )
}

/** The first frame after a large report is a light one. */
const screenful = 12

/**
 * The username stands in where the member id is empty. Rows and the opened member must use the
 * same key, or the lookup below finds nobody.
 */
const keyOf = ({ memberId, username }: ReportedMember) => memberId || username

/**
 * `shown` is the chosen group, `members` everybody in the report; the opened member is looked up
 * in the latter.
 */
interface MembersProps extends Pick<AttendanceViewProps, 'organisation'> {
  members: readonly ReportedMember[]
  shown: readonly ReportedMember[]
}

/**
 * The caller's key contains the group and the filter, so changing either mounts this anew: the row
 * count starts over, the exempt section folds and an opened member closes.
 */
function Members({ members, organisation, shown }: MembersProps) {
  const tr = useTr()
  // Holds a key and not the member itself, so a report loaded meanwhile brings fresh figures into
  // the opened view.
  const looking = useOver<string>()
  const [showsExempt, setShowsExempt] = useState(false)
  const { count, end } = useGrowingCount('', screenful)
  // Those who needn't punch go into a section of their own, folded at first. Just the working rows
  // are cut to `count`; the exempt ones are handed over whole.
  const working = shown.filter(({ exempt }) => !exempt)
  const exempt = shown.filter((member) => member.exempt)
  const rows = (some: readonly ReportedMember[]) => (
    <Card>
      {some.map((one) => (
        <MemberStatsRow key={keyOf(one)} member={one} onOpen={() => looking.open(keyOf(one))} />
      ))}
    </Card>
  )
  return (
    <>
      {working.length > 0 && <Section>{rows(working.slice(0, count))}</Section>}
      <div ref={end} />
      {exempt.length > 0 && (
        <Section
          title={tr('无需打卡')}
          note={exempt.length}
          open={showsExempt}
          onToggle={() => setShowsExempt(!showsExempt)}
        >
          {rows(exempt)}
        </Section>
      )}
      <Opened over={looking}>
        {(key, close) => {
          // A newer report may no longer have this member; then nothing is rendered.
          const member = members.find((one) => keyOf(one) === key)
          return member && <MemberDays organisation={organisation} member={member} close={close} />
        }}
      </Opened>
    </>
  )
}
