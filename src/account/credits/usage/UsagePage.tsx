/*
 * Lets the user choose a period, a month or a day and shows what the report holds for it. The
 * choice is state of UsagePage; usageView derives from it and the report what Totals and Breakdown
 * draw. Totals shows the sums and, where there are days, a chart; Breakdown shows day cards, model
 * rows or a line saying why there are none. Figures already read stay on the page while a refresh
 * runs or after it has failed.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { UsageReport } from '#shared/models/usage.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { InPlace } from '../PageWords.tsx'
import { UsageChart } from './UsageChart.tsx'
import { UsageDayCard } from './UsageDayCard.tsx'
import type { UsageStatus } from './UsageFigures.ts'
import { UsageModelRows } from './UsageModelRows.tsx'
import styles from './UsagePage.module.css'
import { useUsageFormat } from './usageFormat.ts'
import { type UsageChoice, type UsagePeriod, type UsageView, usagePeriods, usageView } from './usageView.ts'

interface Props {
  /**
   * Undefined as long as there is nothing to show, which can go with the status loading as well as
   * error.
   */
  stats?: UsageReport
  status: UsageStatus
  /**
   * Also true while a failed reading is tried again, when the status stays at error; the retry
   * button takes its busy state from this.
   */
  isReading?: boolean
  onRefresh: () => void
  onBack: () => void
}

/** Where the account's credits went: for a period, a month or a day. */
export function UsagePage({ stats, status, isReading = false, onRefresh, onBack }: Props) {
  const tr = useTr()
  const format = useUsageFormat()
  const [choice, setChoice] = useState<UsageChoice>({ period: 'today' })
  // Worked out on each render, so a fresh report meets the current choice at once. Without a
  // report there is no view, and neither totals nor breakdown are drawn.
  const view = stats && usageView(stats, choice)
  const isLoading = status === 'loading'
  // Asks the view and not the choice: a month or day that the report doesn't offer comes back
  // undefined, and then the period stays marked.
  const isChosen = view?.month !== undefined || view?.date !== undefined

  return (
    <CardsPage
      title={tr('消耗统计')}
      onBack={onBack}
      busy={isLoading || isReading}
      action={
        view &&
        view.months.length > 0 && (
          <SelectSheet
            className={`${styles.picker} ${styles.inHeader}`}
            ariaLabel={tr('选择月份')}
            placeholder={tr('选择月份')}
            value={view.month}
            options={view.months.map((month) => ({ value: month, label: format.month(`${month}-01`) }))}
            onChange={(month) => setChoice({ period: choice.period, month })}
          />
        )
      }
    >
      <div className={styles.periods}>
        <Segments<UsagePeriod | ''>
          label={tr('统计周期')}
          value={isChosen ? '' : choice.period}
          options={usagePeriods.map(({ id, label }) => ({ value: id, label: tr(label) }))}
          onChange={(period) => period && setChoice({ period })}
        />
      </div>
      {view && <Totals view={view} period={choice.period} isLoading={isLoading} onRefresh={onRefresh} />}
      {!view && isLoading && <InPlace>{tr('加载中…')}</InPlace>}
      {status === 'error' && (
        <Section>
          <Notice tone="danger">
            <span className={styles.notice}>
              {tr(view ? '刷新失败，当前显示上次读到的用量。' : '暂时读不到用量，请重试。')}
              <Button size="small" busy={isReading} onClick={onRefresh}>
                {tr('重试')}
              </Button>
            </span>
          </Notice>
        </Section>
      )}
      {view && (
        <Breakdown
          view={view}
          cards={`${choice.period} ${choice.month}`}
          status={status}
          onDate={(date) => setChoice({ ...choice, date })}
        />
      )}
    </CardsPage>
  )
}

interface TotalsProps {
  view: UsageView
  period: UsagePeriod
  isLoading: boolean
  onRefresh: () => void
}

function Totals({ view, period, isLoading, onRefresh }: TotalsProps) {
  const tr = useTr()
  const format = useUsageFormat()
  const { span, totals, bars, days, month } = view
  const heading = () => {
    // Without a span there are no dates to write, so the period's name has to do. The ! relies on
    // usagePeriods having an entry for each UsagePeriod.
    if (!span) return tr(usagePeriods.find(({ id }) => id === period)!.label)
    // A week from 8 to 10 June is written as two dates with a dash between them, a single day as
    // one date. The formatter takes one argument, so the index that map passes along does no harm.
    const [from, to] = [span.from, span.to].map(format.date)
    return from === to ? from : `${from} – ${to}`
  }
  return (
    <Section>
      <Card>
        <section aria-label={tr('用量合计')}>
          <div className={styles.head}>
            {heading()}
            <IconButton
              icon="refresh"
              tone="dim"
              label={tr('刷新')}
              disabled={isLoading}
              onClick={onRefresh}
            />
          </div>
          <dl className={styles.totals}>
            <div>
              <dt>{tr('消耗积分')}</dt>
              <dd>{format.number(totals.credits)}</dd>
            </div>
            <div>
              <dt>{tr('总 tokens')}</dt>
              <dd className={styles.tokens}>{format.number(totals.tokens)}</dd>
            </div>
          </dl>
          {bars && days && days.length > 0 && <UsageChart key={`${period} ${month}`} bars={bars} />}
        </section>
      </Card>
    </Section>
  )
}

interface BreakdownProps {
  view: UsageView
  /** Another one closes all cards but the first. */
  cards: string
  status: UsageStatus
  /**
   * Undefined takes the day back out of the choice; period and month stay as they are.
   */
  onDate: (date: string | undefined) => void
}

function Breakdown({ view, cards, status, onDate }: BreakdownProps) {
  const tr = useTr()
  const format = useUsageFormat()
  const { span, dates, date, days, rows, totals } = view
  // The order of the cases matters: days win over model rows, and only when both are missing does
  // the status decide. After an error nothing is written here, since the page has its own notice
  // for that.
  const content = () => {
    // Has to come before the next check, because an empty array is truthy and would give a list
    // without cards.
    if (days?.length === 0) return <Words text={tr('这段时间没有消耗记录')} />
    if (days) {
      return (
        <div key={cards} className={styles.days}>
          {days.map((record, at) => (
            <UsageDayCard
              key={record.day}
              record={record}
              date={format.date(record.day)}
              initiallyOpen={at === 0}
              format={format}
            />
          ))}
        </div>
      )
    }
    // An empty list comes this way too; UsageModelRows then says that nothing was recorded, or
    // shows the remainder of the totals.
    if (rows) {
      return (
        <Card>
          <div className={styles.models}>
            <UsageModelRows rows={rows} totals={totals} format={format} />
          </div>
        </Card>
      )
    }
    if (status === 'loading') return <Words text={tr('加载中…')} />
    // No rows at all means that the report has no breakdown, which isn't the same as nothing
    // spent.
    return status === 'ready' && <Words text={tr('当前中继未提供按模型的明细。')} />
  }
  // The day picker and the closing remark exclude each other: the first needs a span, the second
  // appears only without one, and then only with rows and the status ready.
  return (
    <Section
      title={tr(days ? '每日明细' : '按模型明细')}
      label={tr('消耗明细')}
      note={
        span && (
          <SelectSheet
            className={styles.picker}
            ariaLabel={tr('选择日期')}
            value={date}
            options={[
              { value: undefined, label: tr('选择日期') },
              ...dates.map((day) => ({ value: day, label: format.date(day) })),
            ]}
            onChange={onDate}
          />
        )
      }
    >
      {content()}
      {!span && rows && status === 'ready' && (
        <p className={styles.aside}>{tr('当前中继可查周期内各模型用量，逐日明细需更新中继。')}</p>
      )}
    </Section>
  )
}

const Words = ({ text }: { text: string }) => (
  <Card>
    <InPlace>{text}</InPlace>
  </Card>
)
