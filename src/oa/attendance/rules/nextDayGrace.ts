import { hasOnlyKeys, isRecord } from '#shared/records.ts'
import { attendanceRuleMinute } from '../attendanceDay.ts'

/** Whoever left at that time or later may come that late the next day. */
export interface GraceTier {
  checkoutAt: string
  latestArrival: string
}

/** The setting of an attendance group; the relay applies it. */
export interface NextDayGrace {
  enabled: boolean
  /** When the next day is a rest day: it lapses, or goes over to the next working day. */
  restDayPolicy: 'discard' | 'next_workday'
  /** The earliest time to leave first. */
  tiers: readonly GraceTier[]
}

type Part = 'checkoutAt' | 'config' | 'enabled' | 'latestArrival' | 'restDayPolicy' | 'tiers'

/** Says which part of the setting is wrong, so that an editor can mark it. */
export class NextDayGraceError extends RangeError {
  readonly code = 'att_bad_next_day_grace'
  readonly field: string

  constructor(part: Part) {
    super(`Invalid next-day attendance grace: ${part}`)
    this.field = `nextDayGrace.${part}`
  }
}

function refuse(part: Part): never {
  throw new NextDayGraceError(part)
}

const mostTiers = 10
const earliestArrival = '04:00'

interface WorkingHours {
  workStart?: string
  workEnd?: string
}

/** Checks the setting against the group's hours; it throws a `NextDayGraceError`. Arrivals are compared as texts. */
export function parseNextDayGrace(config: unknown, hours: WorkingHours = {}): NextDayGrace {
  if (config === undefined) return { enabled: false, restDayPolicy: 'discard', tiers: [] }
  if (!isRecord(config) || !hasOnlyKeys(config, ['enabled', 'restDayPolicy', 'tiers'])) refuse('config')
  const { enabled, restDayPolicy, tiers: given } = config
  if (typeof enabled !== 'boolean') refuse('enabled')
  if (restDayPolicy !== 'discard' && restDayPolicy !== 'next_workday') refuse('restDayPolicy')
  if (!Array.isArray(given) || given.length > mostTiers || (enabled && given.length === 0)) refuse('tiers')

  const tiers = given.map((tier: unknown) => readTier(tier, enabled ? hours : {}))
  tiers.sort((a, b) => attendanceRuleMinute(a.checkoutAt) - attendanceRuleMinute(b.checkoutAt))
  for (const [at, tier] of tiers.entries()) {
    const before = tiers[at - 1]
    if (!before) continue
    if (tier.checkoutAt === before.checkoutAt) refuse('checkoutAt')
    if (tier.latestArrival < before.latestArrival) refuse('latestArrival')
  }
  return { enabled, restDayPolicy, tiers }
}

function readTier(tier: unknown, { workEnd, workStart }: WorkingHours): GraceTier {
  if (!isRecord(tier) || !hasOnlyKeys(tier, ['checkoutAt', 'latestArrival'])) refuse('tiers')
  const checkoutAt = readTime(tier.checkoutAt, 'checkoutAt')
  const latestArrival = readTime(tier.latestArrival, 'latestArrival')
  const isTooEarly = latestArrival < earliestArrival || (workStart !== undefined && latestArrival < workStart)
  if (isTooEarly || (workEnd !== undefined && latestArrival >= workEnd)) refuse('latestArrival')
  return { checkoutAt, latestArrival }
}

function readTime(text: unknown, part: Part): string {
  try {
    attendanceRuleMinute(text as string)
    return text as string
  } catch {
    return refuse(part)
  }
}
