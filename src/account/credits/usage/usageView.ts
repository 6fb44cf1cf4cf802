import { sumCredits } from '#shared/models/sumCredits.ts'
import {
  markMeteredService,
  monthUsage,
  type UsageDay,
  type UsageReport,
  type UsageRow,
  type UsageTotals,
  usageDays,
  usageMonths,
} from '#shared/models/usage.ts'

/** The labels are translated when they are drawn. */
export const usagePeriods = [
  { id: 'today', label: '今日' },
  { id: 'week', label: '本周' },
  { id: 'month', label: '本月' },
] as const

export type UsagePeriod = (typeof usagePeriods)[number]['id']

/** What the user wants to see: a period, or a month or day of their own choice. */
export interface UsageChoice {
  period: UsagePeriod
  /** YYYY-MM */
  month?: string
  /** YYYY-MM-DD */
  date?: string
}

export interface UsageBar {
  day: string
  /** Nothing for a day that is still to come. */
  credits?: number
  isToday: boolean
}

export interface UsageView {
  /** What can be chosen, newest first. */
  months: readonly string[]
  dates: readonly string[]
  /** The choice, as far as it is offered. */
  month?: string
  date?: string
  /** The days that the figures are of; an older relay knows the period only. */
  span?: { from: string; to: string }
  totals: UsageTotals
  /** Day by day, for more than one day. */
  days?: readonly UsageDay[]
  /** The same days in order, with those of the week or month that are still to come. */
  bars?: readonly UsageBar[]
  /** Else by model, if the relay knows. */
  rows?: readonly UsageRow[]
}

const dayMs = 86_400_000

/** What the page shows of a report for a choice. */
export function usageView(report: UsageReport, choice: UsageChoice): UsageView {
  const { history, byModel } = report
  const { period } = choice
  if (!history) {
    const rows = byModel?.[period].map(markMeteredService)
    return { months: [], dates: [], totals: withoutServices(report[period], rows), ...(rows && { rows }) }
  }

  const { today, weekStart } = history
  const months = usageMonths(history)
  const month = months.find((name) => name === choice.month)
  const chosen = month === undefined ? undefined : monthUsage(history, month)
  const dates = usageDays(chosen?.start ?? history.from, chosen?.end ?? today)
  const date = dates.find((day) => day === choice.date)
  const shared = { months, dates, month, date }

  const periodStart = { today: undefined, week: weekStart, month: `${today.slice(0, 7)}-01` }[period]
  const start = date ? undefined : (chosen?.start ?? periodStart)
  if (start) {
    const span = { from: start, to: chosen?.end ?? today }
    const days = chosen?.days ?? history.days.filter(({ day }) => day >= start)
    const isWeek = !chosen && period === 'week'
    return {
      ...shared,
      span,
      totals: chosen?.totals ?? report[period],
      days,
      bars: barsOf(days, start, isWeek ? 7 : daysOfMonth(start), today),
    }
  }
  const day = date ?? today
  const record = history.days.find((record) => record.day === day)
  return {
    ...shared,
    span: { from: day, to: day },
    totals: date ? (record ?? { credits: 0, tokens: 0 }) : report[period],
    rows: record?.models.map(markMeteredService) ?? [],
  }
}

const tokensOf = (rows: readonly UsageRow[], isService: boolean) =>
  rows.reduce((sum, row) => sum + ((row.service ?? false) === isService ? row.tokens : 0), 0)

/** Older relays count the tokens of metered services as if models had used them. */
const withoutServices = ({ credits, tokens }: UsageTotals, rows: readonly UsageRow[] = []) => ({
  credits,
  tokens: Math.max(0, tokens - tokensOf(rows, true)),
})

/** What the rows leave unexplained of their totals. */
export function unclassified(totals: UsageTotals, rows: readonly UsageRow[]): UsageTotals | undefined {
  const credits = Math.max(0, sumCredits([totals.credits, ...rows.map((row) => -row.credits)]))
  const tokens = Math.max(0, totals.tokens - tokensOf(rows, false))
  return credits > 0 || tokens > 0 ? { credits, tokens } : undefined
}

function barsOf(days: readonly UsageDay[], from: string, count: number, today: string) {
  const spent = new Map(days.map(({ day, credits }) => [day, credits]))
  return Array.from({ length: count }, (_, at): UsageBar => {
    const day = new Date(Date.parse(from) + at * dayMs).toISOString().slice(0, 10)
    const isToday = day === today
    return day > today ? { day, isToday } : { day, isToday, credits: spent.get(day) ?? 0 }
  })
}

function daysOfMonth(first: string) {
  const [year, month] = first.split('-').map(Number)
  return new Date(Date.UTC(year!, month!, 0)).getUTCDate()
}
