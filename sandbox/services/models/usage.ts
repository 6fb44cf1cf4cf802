/*
 * Computes what an account spent from the number of each day, without recording anything. usageOf
 * builds the days back from the world's clock, cuts them into today, this week and this month, and
 * adds them up by total and by model. The detail that an order sets for the world decides how much
 * of this goes out.
 */
import { type Orders, order } from '../../core/order.ts'
import { object, oneOf } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { hostedModels } from './catalogue.ts'

const dayMs = 86_400_000
/**
 * Longer than any month, so the month's sum is complete; the remaining days serve the history.
 */
const coveredDays = 64

interface UsageTotals {
  credits: number
  tokens: number
}

interface UsageRow extends UsageTotals {
  model: string
  modelId?: string
  provider?: string
  inputTokens?: number
  outputTokens?: number
  cacheReadTokens?: number
}

interface UsageDay extends UsageTotals {
  /** "2026-11-02", in UTC. */
  day: string
  models: UsageRow[]
}

/** How much the relay can tell: older ones know no days, the oldest no models either. */
const detailOf = stateOf((_: World) => ({ detail: 'days' as 'days' | 'models' | 'totals' }))

export const usageOrders: Orders = {
  usage: order(object({ detail: oneOf('days', 'models', 'totals') }), ({ detail }, world) => {
    detailOf(world).detail = detail
  }),
}

/** What the account spent: the same figures for the same day, whenever they are asked for. */
export function usageOf(world: World, daily: boolean) {
  const now = new Date(world.clock.now())
  const { detail } = detailOf(world)
  const today = dayName(now.getTime())
  // Newest first, which is why the history takes its start from the last entry.
  const days = Array.from({ length: coveredDays }, (_, back) => usageDay(now.getTime() - back * dayMs))
  // Counts the days since Monday: Monday is 1 and gives 0, Wednesday is 3 and gives 2, Sunday is 0
  // and gives 6.
  const monday = now.getTime() - ((now.getUTCDay() + 6) % 7) * dayMs
  const weekStart = dayName(monday)
  // Day names in this form sort as text in the order of time, so comparing strings is enough.
  const since = (start: string) => days.filter(({ day }) => day >= start)
  const periods = { today: since(today), week: since(weekStart), month: since(`${today.slice(0, 7)}-01`) }
  return {
    today: total(periods.today),
    week: total(periods.week),
    month: total(periods.month),
    ...(detail !== 'totals' && {
      byModel: {
        today: mergeRows(periods.today),
        week: mergeRows(periods.week),
        month: mergeRows(periods.month),
      },
    }),
    ...(daily && detail === 'days' && { history: { from: days.at(-1)!.day, today, weekStart, days } }),
  }
}

const dayName = (time: number) => new Date(time).toISOString().slice(0, 10)

function usageDay(time: number): UsageDay {
  const day = dayName(time)
  const seed = Math.floor(time / dayMs)
  const models: UsageRow[] = hostedModels.slice(0, 3).map(({ id, label, creditsPerToken, provider }, i) => {
    // Each model has its own multiplier: 37, 48, 59. Seed 100 gives the first one 3700 % 90 = 10,
    // so 9,000 input, 1,500 output and 18,000 cached tokens, and 28,500 × 0.002 = 57 credits.
    const inputTokens = ((seed * (37 + i * 11)) % 90) * 900
    const outputTokens = Math.round(inputTokens / 6)
    const cacheReadTokens = inputTokens * 2
    const tokens = inputTokens + outputTokens + cacheReadTokens
    const credits = Math.round(tokens * creditsPerToken * 10) / 10
    return {
      model: label,
      modelId: id,
      provider: provider.name,
      credits,
      tokens,
      inputTokens,
      outputTokens,
      cacheReadTokens,
    }
  })
  if (seed % 3 === 0) models.push({ model: 'web_search', credits: 4, tokens: 0 })
  // A model whose input came to 0 costs nothing and drops out, which leaves the total as it is.
  return { day, ...total(models), models: models.filter(({ credits }) => credits > 0) }
}

const total = (rows: UsageTotals[]): UsageTotals => ({
  credits: Math.round(rows.reduce((sum, row) => sum + row.credits, 0) * 10) / 10,
  tokens: rows.reduce((sum, row) => sum + row.tokens, 0),
})

function mergeRows(days: UsageDay[]) {
  const rows = new Map<string, UsageRow>()
  for (const row of days.flatMap(({ models }) => models)) {
    const sum = rows.get(row.model)
    // Builds a new object instead of adding to the old one, because the same rows also feed the
    // other periods and the history.
    rows.set(row.model, sum ? { ...sum, ...total([sum, row]) } : row)
  }
  return [...rows.values()]
}
