/*
 * Sums up one member in a row that opens the member's days when clicked. It reads only the totals
 * and never the days, so a long list costs no parsing of them.
 */
import { useTr } from '#i18n/locale.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { groupTitle } from '../groups/groupName.ts'
import { formatQuantity } from '../quantities.ts'
import { hoursText } from '../rules/texts.ts'
import type { ReportedMember } from './readReport.ts'
import styles from './statistics.module.css'

interface Props {
  member: ReportedMember
  onOpen: () => void
}

/** What somebody's days come to. */
export function MemberStatsRow({ member, onOpen }: Props) {
  const tr = useTr()
  const { group, realName, totals, username } = member
  // Counts are always numbers, as readReport puts 0 for missing ones. leaveHours may stay
  // undefined, and is then left out rather than shown as 0. Likewise workedHours gives way to the
  // minutes: 9630 of them are 160.5 hours.
  const { attendedDays, expectedDays, lateCount, leaveHours, missingCount } = totals
  // The real name may be empty, so || is needed here; ?? would keep the empty text.
  const name = realName || username
  return (
    <Row
      leading={<Avatar name={name} account={username} size={40} />}
      title={
        <span className={styles.head}>
          <span className={styles.name}>{name}</span>
          <small className={styles.hours}>
            {hoursText(totals.workedHours ?? totals.workedMinutes / 60, tr)}
          </small>
        </span>
      }
      note={
        <span className={styles.lines}>
          <span>
            {groupTitle(group.name, tr)} · {tr('出勤')} {attendedDays} / {expectedDays}
          </span>
          <span>
            <span data-wrong={missingCount > 0 || undefined}>
              {tr('缺卡次数')} {missingCount}
            </span>
            {' · '}
            <span data-wrong={lateCount > 0 || undefined}>
              {tr('迟到')} {lateCount}
            </span>
            {leaveHours !== undefined && ` · ${tr('假勤小时')}: ${formatQuantity(leaveHours)}`}
          </span>
        </span>
      }
      leads="nowhere"
      onClick={onOpen}
    />
  )
}
