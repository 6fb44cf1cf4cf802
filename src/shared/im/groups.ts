import type { Organization } from '../office/orgDirectory.ts'
import { isNumberBetween } from '../records.ts'
import { counted, type Translate } from '../text/translate.ts'

/** After how many days a temporary group may dissolve itself. */
export const minGroupDissolveDays = 1
export const maxGroupDissolveDays = 365

export const isValidDissolveDays = (days: unknown): days is number =>
  Number.isInteger(days) && isNumberBetween(days, minGroupDissolveDays, maxGroupDissolveDays)

export function groupKind({
  dissolveAt,
  orgId,
}: {
  dissolveAt?: number | string | null
  orgId?: string | null
}): 'temp' | 'org' | 'personal' {
  if (Number(dissolveAt) > 0) return 'temp'
  return orgId ? 'org' : 'personal'
}

/** The time that a temporary group has left, in whole minutes. */
export function dissolveCountdown(dissolveAt: number, now: number) {
  const left = dissolveAt - now
  if (!(dissolveAt > 0 && left > 0)) return { days: 0, hours: 0, minutes: 0, ended: true }
  const minutes = Math.floor(left / 60_000)
  return {
    days: Math.floor(minutes / 1440),
    hours: Math.floor((minutes % 1440) / 60),
    minutes: minutes % 60,
    ended: false,
  }
}

/** Tells company groups from personal ones, to people who have both. */
export function groupOrgBadge({
  kind,
  orgId,
  myOrgs,
}: {
  kind?: string
  orgId?: string | null
  myOrgs: readonly Organization[]
}): { kind: 'personal' } | { kind: 'org'; orgName?: string } | undefined {
  if (kind !== 'group' || orgId === undefined || orgId === null || myOrgs.length === 0) return
  return orgId === ''
    ? { kind: 'personal' }
    : { kind: 'org', orgName: myOrgs.find(({ id }) => id === orgId)?.name }
}

/** The organisation of a group, for people with several of them: each may have a group of the same name. */
export function groupOrgName(orgId: string | undefined, myOrgs: readonly Organization[]): string | undefined {
  const badge = myOrgs.length > 1 ? groupOrgBadge({ kind: 'group', orgId, myOrgs }) : undefined
  return badge?.kind === 'org' ? badge.orgName : undefined
}

const mostOwners = 2

/** What else happened when someone left a company: the groups left, and who owns theirs now. */
export function leftCompanyGroupsText(
  result: { removed?: number; transferred?: readonly { to: string }[] } | null | undefined,
  tr: Translate,
): string {
  const { removed = 0, transferred = [] } = result ?? {}
  if (!(removed > 0)) return ''
  const left = `${tr('已同时退出')} ${counted(removed, tr('个公司群'))}`
  const owners = [...new Set(transferred.map(({ to }) => to).filter(Boolean))]
  if (owners.length === 0) return left
  const names = owners.slice(0, mostOwners).join('、') + (owners.length > mostOwners ? '…' : '')
  return `${left},${counted(transferred.length, tr('个群的群主已转给'))} ${names}`
}
