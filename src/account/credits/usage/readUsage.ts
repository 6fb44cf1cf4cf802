/*
 * Rebuilds the details of a usage report from values whose shape isn't certain. The three totals
 * pass through untouched, while byModel and history are read field by field. readRow and readDay
 * answer undefined for an entry without a usable name or date, and readRows collects what they
 * accept.
 */
import type { UsageDay, UsageHistory, UsageReport, UsageRow } from '#shared/models/usage.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'

/**
 * Whatever isn't a finite number counts as 0, so credits sent as the text '1' become 0, not 1.
 */
const amount = (value: unknown) => finiteNumber(value) ?? 0
/**
 * The pattern settles the form and Date.parse turns away months that don't exist: 2026-13-01 fits
 * the pattern but parses to NaN.
 */
const day = (value: unknown) =>
  typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value) && !Number.isNaN(Date.parse(value))
    ? value
    : undefined

function readRow(value: unknown): UsageRow | undefined {
  const row: Record<string, unknown> = isRecord(value) ? value : {}
  const model = filledText(row.model)
  if (!model) return
  return {
    model,
    provider: filledText(row.provider),
    credits: amount(row.credits),
    tokens: amount(row.tokens),
    inputTokens: amount(row.inputTokens),
    outputTokens: amount(row.outputTokens),
    cacheReadTokens: amount(row.cacheReadTokens),
    ...(row.service === true && { service: true }),
  }
}

function readDay(value: unknown): UsageDay | undefined {
  const record: Record<string, unknown> = isRecord(value) ? value : {}
  const name = day(record.day)
  if (!name) return
  const { credits, tokens, models } = record
  return { day: name, credits: amount(credits), tokens: amount(tokens), models: readRows(models, readRow) }
}

function readHistory(value: unknown): UsageHistory | undefined {
  if (!isRecord(value)) return
  // All three dates are needed. If one is missing or malformed the whole history goes, even if its
  // days could be read.
  const [from, today, weekStart] = [value.from, value.today, value.weekStart].map(day)
  return from && today && weekStart
    ? { from, today, weekStart, days: readRows(value.days, readDay) }
    : undefined
}

/** The details of a report as they can be drawn; its totals have been checked already. */
export function readUsage({ today, week, month, byModel, history }: UsageReport): UsageReport {
  const days = readHistory(history)
  return {
    today,
    week,
    month,
    ...(isRecord(byModel) && {
      byModel: {
        today: readRows(byModel.today, readRow),
        week: readRows(byModel.week, readRow),
        month: readRows(byModel.month, readRow),
      },
    }),
    ...(days && { history: days }),
  }
}
