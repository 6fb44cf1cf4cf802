/*
 * Shows the attendance punches of one month as a page: filters for admins, a month switcher, leave
 * days, records and, where there is one, the summary of everybody. The page keeps no data itself:
 * a `LegacyMonth` store made on mount holds the view, `useStore` renders its snapshot, and the
 * buttons call the store's methods. Each of these replaces the snapshot, which renders the page
 * again. Only the export answers with a text, which goes to `say`.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import { oaPersonName } from '../../approvals/approvalTexts.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { Organisation } from '../../Organisation.ts'
import { LegacyMonth } from './LegacyMonth.ts'
import { LegacyRecordRow } from './LegacyRecordRow.tsx'
import styles from './legacy.module.css'
import { type AttendanceRecord, type AttendanceSummaryRow, oaMemberLabel } from './legacyRecords.ts'

interface Props {
  organisation: Organisation
  /** Shows everybody, for admins. */
  isTeam: boolean
  /**
   * Gets the notice of a finished or failed export; an export that ends without one doesn't call
   * it.
   */
  say: (text: string) => void
}

/** The punches of a month, where the relay is too old to judge days. */
export function LegacyAttendance({ isTeam, organisation, say }: Props) {
  const tr = useTr()
  // The initialiser runs once per mount, so the store keeps the `organisation` and `isTeam` of the
  // first render; later values of these props don't reach it.
  const [store] = useState(() => new LegacyMonth(organisation, isTeam))
  const { error, isExporting, isLoading, leaves, member, records, summary } = useStore(store)
  const exportCsv = async () => {
    const notice = await store.exportCsv()
    if (notice) say(notice)
  }
  // `records` has three states: undefined shows the loading text unless there is an error, an
  // empty list shows that there is nothing, and a filled one shows the rows. A failed reload
  // leaves earlier records in place, so the error and the old rows can appear together.
  return (
    <div className={styles.page} aria-busy={isLoading || undefined}>
      {isTeam && (
        <div className={styles.filters}>
          <SelectSheet
            ariaLabel={tr('成员')}
            value={member}
            options={[
              { value: '', label: tr('我的记录') },
              { value: '*', label: tr('全员汇总') },
              ...summary.map(({ who }) => ({ value: who.username, label: oaMemberLabel(who) })),
            ]}
            onChange={(chosen) => void store.choose(chosen)}
          />
          <Button busy={isExporting} onClick={() => void exportCsv()}>
            {tr('导出 CSV')}
          </Button>
        </div>
      )}
      <nav className={styles.month}>
        <IconButton icon="chevronLeft" label={tr('上个月')} onClick={() => void store.step(-1)} />
        <strong>{store.month}</strong>
        <IconButton
          icon="chevronRight"
          label={tr('下个月')}
          disabled={store.isCurrentMonth}
          onClick={() => void store.step(1)}
        />
      </nav>
      {error && (
        <div className={styles.line}>
          <OaErrorRetry error={error} retry={() => void store.reload()} loading={isLoading} />
        </div>
      )}
      {leaves.length > 0 && (
        <p className={styles.line}>
          {tr('已批假勤')}: {leaves.map(({ day, kind }) => `${day.slice(5)} ${tr(kind)}`).join('、')}
        </p>
      )}
      {records && records.length > 0 && (
        <Records organisation={organisation} records={records} showsNames={member !== ''} />
      )}
      {records?.length === 0 && <p className={styles.state}>{tr('暂无记录')}</p>}
      {!records && !error && <p className={styles.state}>{tr('加载中…')}</p>}
      {summary.length > 0 && <Summary month={store.month} summary={summary} />}
    </div>
  )
}

interface RecordsProps {
  organisation: Organisation
  records: readonly AttendanceRecord[]
  /**
   * False only for the user's own records, where the name would be the same in each row.
   */
  showsNames: boolean
}

function Records({ organisation, records, showsNames }: RecordsProps) {
  // A long month isn't rendered at once: only the first `count` rows are, and `end` is attached to
  // an empty element below them. The row key joins user, day, kind and time, since one person can
  // have several punches on a day.
  const { count, end } = useGrowingCount(records)
  return (
    <Section>
      <Card>
        {records.slice(0, count).map((record) => (
          <LegacyRecordRow
            key={`${record.who.username} ${record.day} ${record.kind} ${record.at}`}
            organisation={organisation}
            record={record}
            showsName={showsNames}
          />
        ))}
      </Card>
      <div ref={end} />
    </Section>
  )
}

function summaryText({ days, early, late, leave }: AttendanceSummaryRow, tr: Translate) {
  // Zeros stay visible here, but leave is added only when it isn't 0: 20 days, 1 late, 0 early and
  // 2 leave give "出勤 20 · 迟到 1 · 早退 0 · 假 2", and without leave the text ends after "早退 0".
  const parts = [`${tr('出勤')} ${days}`, `${tr('迟到')} ${late}`, `${tr('早退')} ${early}`]
  return [...parts, ...(leave ? [`${tr('假')} ${leave}`] : [])].join(' · ')
}

function Summary({ month, summary }: { month: string; summary: readonly AttendanceSummaryRow[] }) {
  const tr = useTr()
  return (
    <Section title={`${month} ${tr('全员汇总')}`}>
      <Card>
        {summary.map((row) => (
          <Row key={row.who.username} title={oaPersonName(row.who)} note={summaryText(row, tr)} />
        ))}
      </Card>
    </Section>
  )
}
