/*
 * Shows how much of a drive is used, as figures and as a bar: one card for the user's own drive,
 * one for a group's. Both read their quota from the listing and draw nothing until it is there.
 * The user's card also changes its state when space runs short and, where the amounts by kind are
 * known, splits the bar and lists them.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { formatByteSize } from '../files/byteSize.ts'
import type { Drive } from '../files/openDrive.ts'
import { type DriveKind, type DriveQuota, driveKinds } from '../files/records.ts'
import styles from './UsageCards.module.css'

/**
 * Both limits are exclusive: exactly 80 percent gives no warning yet, and exactly 95 still only
 * warns.
 */
const warnsAbove = 80
const endangeredAbove = 95

const kindNames: Record<DriveKind, string> = {
  image: '图片',
  video: '视频',
  doc: '文档',
  other: '其它',
  group: '群文件',
  trash: '回收站',
}

/**
 * Dividing by at least 1 keeps a limit of 0 from giving NaN or Infinity: 0 of 0 is 0 percent, and
 * 5 of 0 comes to 500 and is cut to 100.
 */
const percentOf = (used: number, limit: number) => Math.min(100, (used / Math.max(1, limit)) * 100)

/** How full the user's own drive is, and of what. */
export function DriveUsageCard({ drive }: { drive: Drive }) {
  const tr = useTr()
  const quota = useStore(drive.listing, (view) => view.quota)
  if (!quota) return null
  const { byKind, limit, used } = quota
  // Kept unrounded for the state and rounded only for the text. At 95.3 the card reads 95% and is
  // already in `danger`; at 0.4 it reads <1%.
  const percent = percentOf(used, limit)
  const state = percent > endangeredAbove ? 'danger' : percent > warnsAbove ? 'warn' : undefined
  return (
    <section className={styles.card} data-state={state}>
      <div className={styles.line}>
        <span>
          <strong>{formatByteSize(used)}</strong> / {formatByteSize(limit)}
        </span>
        <span>
          {used > 0
            ? `${tr('已用')} ${percent < 1 ? '<1' : Math.round(percent)}%`
            : `${tr('还可存')} ${formatByteSize(limit)}`}
        </span>
      </div>
      <div className={styles.meter}>
        {byKind ? (
          <Shares byKind={byKind} limit={limit} />
        ) : (
          used > 0 && <span style={{ width: `${percent}%` }} />
        )}
      </div>
      {byKind && used > 0 && (
        <ul className={styles.kinds}>
          {kindsIn(byKind).map((kind) => (
            <li key={kind} data-kind={kind}>
              {tr(kindNames[kind])} {formatByteSize(byKind[kind])}
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

type Amounts = NonNullable<DriveQuota['byKind']>

/**
 * Keeps the order of `driveKinds` and drops empty kinds, so the parts of the bar and the list
 * below it run alike.
 */
const kindsIn = (byKind: Amounts) => driveKinds.filter((kind) => byKind[kind] > 0)

/**
 * Each part is measured against the limit, not against what is used. With a limit of 100, 20 of
 * pictures and 10 of videos give widths of 20% and 10%, and 70% of the bar stays empty.
 */
const Shares = ({ byKind, limit }: { byKind: Amounts; limit: number }) =>
  kindsIn(byKind).map((kind) => (
    <span key={kind} data-kind={kind} style={{ width: `${percentOf(byKind[kind], limit)}%` }} />
  ))

/** How full a group's drive is, whose files count as somebody's. */
export function GroupUsageCard({ drive }: { drive: Drive }) {
  const tr = useTr()
  const quota = useStore(drive.listing, (view) => view.groupQuota)
  if (!quota) return null
  const { isOfOrganisation, limit, orgName, used } = quota
  // An organisation without a name leaves just 企业空间, as `filter(Boolean)` drops the missing part
  // along with its separator.
  const owner = isOfOrganisation
    ? [orgName, tr('企业空间')].filter(Boolean).join(' · ')
    : tr('群空间(算建群人的云盘)')
  return (
    <section className={styles.card}>
      <div className={styles.line}>
        <span>{owner}</span>
        <span className={styles.size}>
          {formatByteSize(used)} / {formatByteSize(limit)}
        </span>
      </div>
      <div className={`${styles.meter} ${styles.thin}`}>
        {used > 0 && <span style={{ width: `${percentOf(used, limit)}%` }} />}
      </div>
    </section>
  )
}
