import { filledText, finiteNumber, isNumberBetween, isRecord, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { repeated } from '#shared/text/repeated.ts'

/** How much leave of one kind somebody has. */
export interface LeaveQuota {
  /** Missing for somebody whose quota can't be changed any more. */
  memberId: string
  username: string
  name: string
  kind: string
  isFormer: boolean
  /** Missing while nobody has said what the old numbers mean. */
  hours?: { total: number; used: number; left: number } | undefined
  legacyTotal?: number | undefined
  legacyUsed?: number | undefined
}

/** Whoever isn't the only one of their name has the account behind it. */
export function quotasApart(quotas: readonly LeaveQuota[]): LeaveQuota[] {
  const names = new Map(quotas.map(({ memberId, name, username }) => [memberId || username, name]))
  const shared = repeated(names.values())
  return quotas.map((quota) => {
    const { name, username } = quota
    const isNamed = shared.has(name) && username !== '' && username !== name
    return isNamed ? { ...quota, name: `${name} (${username})` } : quota
  })
}

/** How hours are shown as days, the same for a whole organisation. */
export interface LeaveDisplay {
  hoursPerDay: number
  canManage: boolean
}

export const mostHoursPerDay = 168

export function parseLeaveDisplay(value: unknown): LeaveDisplay | undefined {
  if (!isRecord(value)) return undefined
  const { canManage, hoursPerDay } = value
  if (!isNumberBetween(hoursPerDay, 0, mostHoursPerDay) || hoursPerDay === 0) return undefined
  return typeof canManage === 'boolean' ? { hoursPerDay, canManage } : undefined
}

export function readLeaveQuota(value: unknown): LeaveQuota | undefined {
  if (!isRecord(value) || !isRecord(value.who) || !filledText(value.kind)) return undefined
  const { kind, memberId, membership, unit, who } = value
  const username = textOf(who.username)
  const [total, used, left] = [value.totalHours, value.usedHours, value.leftHours].map(finiteNumber)
  const isMigrated = unit === 'hours' && total !== undefined && used !== undefined && left !== undefined
  return {
    memberId: typeof memberId === 'number' ? String(memberId) : textOf(memberId),
    username,
    name: givenName(who.realName) ?? username,
    kind: textOf(kind),
    isFormer: membership === 'former',
    hours: isMigrated ? { total, used, left } : undefined,
    legacyTotal: finiteNumber(value.legacyTotal),
    legacyUsed: finiteNumber(value.legacyUsed),
  }
}
