/*
 * Shows what attendance offers beside the clock: tabs for admins, a way back from the user's own
 * views, and the view that is open. The parent holds the current place, and changes are only asked
 * for through `onPlace`. What the relay reports as its capabilities decides between the screens
 * for groups and daily statistics and those for older relays. `placeFor` is not applied here, so
 * the parent has to pass a place that already suits the user.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useNow } from '#ui/useNow.ts'
import type { Organisation } from '../Organisation.ts'
import type { AttendanceViewProps } from './AttendanceView.ts'
import styles from './AttendanceViews.module.css'
import { attendanceDayOf } from './attendanceDay.ts'
import type { OaAttendanceOverview } from './clock/overview.ts'
import { AttendanceGroupsScreen } from './groups/AttendanceGroupsScreen.tsx'
import { LegacyAttendanceConfigSheet } from './groups/LegacyAttendanceConfigSheet.tsx'
import { LegacyAttendance } from './legacy/LegacyAttendance.tsx'
import { AttendanceDailyStats } from './statistics/AttendanceDailyStats.tsx'
import { LeaveQuotaPanel } from './statistics/LeaveQuotaPanel.tsx'

/** What else there is beside the clock; "stats" and "settings" are for admins. */
export type AttendancePlace = { view: 'punch' | 'quota' | 'settings' } | RecordsPlace

interface RecordsPlace {
  view: 'records' | 'stats'
  /** In place of the whole month. */
  day?: string | undefined
}

/** Where somebody really gets who asks for it. */
export function placeFor(place: AttendancePlace, admin: boolean): AttendancePlace {
  // Others keep the day they asked for: `stats` for 2024-05-06 becomes their own `records` for
  // 2024-05-06, while `settings` falls back to the clock.
  if (admin) return place
  if (place.view === 'stats') return { ...place, view: 'records' }
  return place.view === 'settings' ? { view: 'punch' } : place
}

interface Props {
  organisation: Organisation
  overview: OaAttendanceOverview
  admin: boolean
  place: AttendancePlace
  onPlace: (place: AttendancePlace) => void
  say: (text: string) => void
  /** What there is to do about a day of one's own. */
  aboutDay: (day: string) => ReactNode
  /** The settings of an older relay have changed. */
  onSaved: () => void
}

/**
 * `records` and `quota` are left out: they replace the tabs with a button, so the selected value
 * is always one of these three.
 */
const tabs = ['punch', 'stats', 'settings'] as const
const tabNames = { punch: '打卡', stats: '团队统计', settings: '设置' }

/** The tabs of attendance, and whichever view but the clock is open. */
export function AttendanceViews(props: Props) {
  const { admin, onPlace, organisation, overview, place, say } = props
  const tr = useTr()
  const { view } = place
  const isMine = view === 'records' || view === 'quota'
  const goBack = () => onPlace({ view: 'punch' })
  // Going back leads to the clock from the user's own views; on the tabs this handler is off.
  useBackHandlerWhen(isMine, () => {
    goBack()
    return true
  })
  // Looks at the time once a minute, so the day moves on while the view stays open.
  const today = attendanceDayOf(useNow(60_000))
  // The day the relay gives comes first; this device's clock counts only when there is none.
  const day = overview.me?.day ?? today
  const shared: AttendanceViewProps = {
    organisation,
    say,
    admin,
    day,
    capabilities: overview.capabilities,
    yourIp: overview.yourIp,
  }
  // Without admin rights there is no head above the clock, and `punch` adds nothing below it. The
  // quota panel appears in two roles: for managing under `settings`, and for the user's own leave
  // under `quota`.
  return (
    <>
      {isMine ? (
        <div className={styles.head}>
          <Button size="small" icon="clock" onClick={goBack}>
            {tr('返回打卡')}
          </Button>
        </div>
      ) : (
        admin && (
          <div className={styles.head}>
            <Segments
              label={tr('考勤打卡')}
              value={view}
              options={tabs.map((value) => ({ value, label: tr(tabNames[value]) }))}
              onChange={(chosen) => onPlace({ view: chosen })}
            />
          </div>
        )
      )}
      {view !== 'punch' && (
        <div className={styles.view}>
          {(place.view === 'stats' || place.view === 'records') && (
            <Records {...shared} place={place} aboutDay={props.aboutDay} />
          )}
          {view === 'settings' && (
            <>
              {overview.capabilities.groups ? (
                <AttendanceGroupsScreen {...shared} />
              ) : (
                <LegacySettings {...props} />
              )}
              <LeaveQuotaPanel organisation={organisation} admin say={say} />
            </>
          )}
          {view === 'quota' && <LeaveQuotaPanel organisation={organisation} admin={false} say={say} />}
        </div>
      )}
    </>
  )
}

interface RecordsProps extends AttendanceViewProps, Pick<Props, 'aboutDay'> {
  place: RecordsPlace
}

/** How the user has worked, or everybody; each relay tells as much as it can. */
function Records({ place: { day, view }, ...props }: RecordsProps) {
  const tr = useTr()
  const { aboutDay, capabilities, organisation, say } = props
  const isTeam = view === 'stats'
  // Groups are asked about first, so a relay without them gets the older view even if it reports
  // `daily`. The key remounts that view when switching between own and team records, so neither
  // inherits the other's state.
  if (!capabilities.groups)
    return <LegacyAttendance key={view} organisation={organisation} isTeam={isTeam} say={say} />
  if (!capabilities.daily) return <p className={styles.state}>{tr('更新服务端后可使用考勤统计。')}</p>
  // A new view or day changes the key, for example from `records undefined` to `records
  // 2024-05-06`, and starts the statistics afresh. `admin` comes after the spread on purpose: an
  // admin looking at their own records is treated like anybody else there. Actions about a day are
  // passed on for one's own records only.
  return (
    <AttendanceDailyStats
      key={`${view} ${day}`}
      {...props}
      admin={isTeam}
      targetDay={day}
      aboutDay={isTeam ? undefined : aboutDay}
    />
  )
}

/**
 * An older relay has one rule for everybody, taken from the overview, so the parent must hear of a
 * save to bring that overview up to date.
 */
function LegacySettings({ onSaved, organisation, overview, say }: Props) {
  const tr = useTr()
  const editing = useOver()
  return (
    <Section>
      <Card>
        <Row icon="settings" title={tr('考勤设置')} onClick={() => editing.open(true)} />
      </Card>
      <Opened over={editing}>
        {(_, close) => (
          <LegacyAttendanceConfigSheet
            organisation={organisation}
            config={overview.rule}
            yourIp={overview.yourIp}
            say={say}
            onClose={close}
            onSaved={() => {
              say(tr('考勤配置已保存'))
              onSaved()
            }}
          />
        )}
      </Opened>
    </Section>
  )
}
