/*
 * Shows the card on which people clock in and out, fed by the clocking store and the overview it
 * is given. PunchCard picks what the day calls for: a loading text, the punch button or a plain
 * statement. Punching asks for confirmation where needed and starts the punch, whose progress and
 * outcome come back through the store. FlexibleDay adds the time worked when the schedule is
 * flexible, and punches made in the field have their own entry below.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { fieldPunchOf, locksPunches, type MissedPunch } from '../field/FieldPunch.ts'
import { FieldPunchEntry } from '../field/FieldPunchEntry.tsx'
import { FieldPunchRecord } from '../field/FieldPunchRecord.tsx'
import { formatQuantity } from '../quantities.ts'
import { scheduleRequiredMinutes } from '../rules/dayPlan.ts'
import type { AttendanceSchedule } from '../rules/schedule.ts'
import { AttendanceClock } from './AttendanceClock.tsx'
import type { Clocking } from './Clocking.ts'
import styles from './clock.module.css'
import { checkText, dayTitle, groupText, isPunchDay, nextKind, stateText } from './dayTexts.ts'
import type { OaAttendanceOverview } from './overview.ts'
import { PunchedAt } from './PunchedAt.tsx'

interface Props {
  clocking: Clocking
  overview: OaAttendanceOverview
}

interface CardProps extends Props {
  /**
   * Passed on to the field punch entry; the ordinary button never calls it.
   */
  onMakeUp: (missed: MissedPunch) => void
}

/** The day, the time, and the button that records coming and going. */
export function PunchCard({ clocking, overview, onMakeUp }: CardProps) {
  const tr = useTr()
  const locale = useLocale()
  const { organisation } = clocking
  // Once the day is over the button disappears until a new overview arrives, so nobody punches on
  // yesterday's terms. The loading text gives way as soon as there is an error.
  const { error, isPast, outcome } = useStore(clocking)
  const { field, me, today } = overview
  const schedule = me?.schedule
  // Stays empty without a schedule or a group name, and then no tag is drawn.
  const group = schedule && groupText(schedule, tr)
  return (
    <Card>
      <div className={styles.punch}>
        <header className={styles.day}>
          <h2>{me ? dayTitle(me.day, locale) : tr('今日考勤')}</h2>
          {group && <Tag>{group}</Tag>}
        </header>
        {isPast ? (
          !error && <p className={styles.free}>{tr('正在加载考勤安排')}</p>
        ) : isPunchDay(overview) ? (
          // Another button for another kind of punch: neither a tap nor an answer that was meant for the one before counts.
          <Punching key={nextKind(overview)} clocking={clocking} overview={overview} />
        ) : (
          <p className={styles.free}>{stateText(overview, tr)}</p>
        )}
        {outcome && (
          <Notice tone={outcome.isError ? 'danger' : 'success'}>
            <span>
              {outcome.text}
              {!outcome.isError && <PunchedAt organisation={organisation} />}
            </span>
          </Notice>
        )}
      </div>
      <FieldPunchRecord organisation={organisation} punch={today.in} />
      <FieldPunchRecord organisation={organisation} punch={today.out} />
      <FieldPunchEntry
        field={fieldPunchOf(organisation)}
        eligibility={field}
        kind={me?.next?.kind === 'out' || today.in ? 'out' : 'in'}
        onDone={() => void clocking.reload()}
        onMakeUp={onMakeUp}
      />
    </Card>
  )
}

function Punching({ clocking, overview }: Props) {
  const tr = useTr()
  const isPunching = useStore(clocking, (view) => view.isPunching)
  // Any error text in the store disables the button, since the overview on screen may no longer
  // hold.
  const isOld = useStore(clocking, (view) => view.error !== '')
  // The field punch store of the same organisation can lock this button too, so that both ways of
  // punching don't run against each other.
  const isLocked = useStore(fieldPunchOf(clocking.organisation), locksPunches)
  const { me, today } = overview
  const next = me?.next
  // Even on a day that needs punches the relay may expect none next; then the state is shown as
  // text instead of a button.
  const kind = nextKind(overview)
  const confirm = useConfirm()
  // The question appears only when the store calls the punch hasty, and declining it ends here
  // without a punch. The punch itself isn't awaited, as isPunching shows its progress.
  const punch = async () => {
    const question = { message: tr('刚刚才上班打卡，现在就下班打卡？'), confirmText: tr('下班打卡') }
    if (!clocking.isHasty() || (await confirm(question))) void clocking.punch()
  }
  // The relay's own note comes first; the hint about a missing punch in fills the gap when that
  // note is empty.
  const note = next?.note || (next?.missingIn && tr('缺上班卡'))
  return (
    <>
      <AttendanceClock modern={me !== undefined} />
      <p className={styles.check}>
        <Icon name="shieldCheck" size={14} />
        {checkText(overview, tr)}
      </p>
      {kind ? (
        <Button
          ref={ignoreEarlyTaps}
          kind="primary"
          size="tall"
          wide
          busy={isPunching}
          disabled={isLocked || isOld}
          onClick={() => void punch()}
        >
          {isPunching ? tr('打卡中…') : stateText(overview, tr)}
        </Button>
      ) : (
        <p className={styles.free}>{stateText(overview, tr)}</p>
      )}
      {note && <p className={styles.note}>{note}</p>}
      {me?.schedule?.mode === 'flex' && (
        <FlexibleDay schedule={me.schedule} overview={overview} hasLeft={today.out !== undefined} />
      )}
    </>
  )
}

/**
 * Serves both as the interval given to useNow and as the divisor that turns milliseconds into
 * minutes.
 */
const minuteMs = 60_000

interface FlexibleProps {
  schedule: AttendanceSchedule
  overview: OaAttendanceOverview
  /**
   * A punch out exists already; the note then says that a further one replaces it.
   */
  hasLeft: boolean
}

/** How much of a flexible day is done. */
function FlexibleDay({ schedule, overview: { me, today }, hasLeft }: FlexibleProps) {
  const tr = useTr()
  const now = useNow(minuteMs)
  const required = scheduleRequiredMinutes(schedule)
  // Counts whole minutes since coming: from 09:00:00 to 11:30:40 makes 150. A phone clock that
  // runs behind would give a negative number, hence the floor at 0.
  const since = today.in ? Math.max(0, Math.floor((now - today.in.at) / minuteMs)) : 0
  // The relay's count wins, even when it is 0; the phone's own estimate is for relays that send
  // none.
  const worked = me?.workedMinutes ?? since
  // Hours sent by the relay are shown as they came, so they may differ slightly from the bar,
  // which uses minutes. Otherwise 150 minutes become 2.5.
  const hours = formatQuantity(me?.workedHours ?? worked / 60)
  // The bar needs a maximum above zero, so a day with no required minutes gets 1.
  return (
    <>
      <progress
        className={styles.progress}
        aria-label={tr('已工作')}
        max={Math.max(1, required)}
        value={worked}
      />
      <p className={styles.note}>
        {`${tr('已工作')} ${hours} / ${formatQuantity(required / 60)} ${tr('小时')}`}
        {hasLeft && <span>{tr('再次下班打卡将以最后一次为准')}</span>}
      </p>
    </>
  )
}
