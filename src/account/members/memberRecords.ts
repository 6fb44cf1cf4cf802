import { sumCredits } from '#shared/models/sumCredits.ts'
import { finiteNumber, isCount, isRecord, readRows } from '#shared/records.ts'
import { subAccountNamePattern } from './memberNames.ts'

/** An account that a main account has made for somebody of its team. */
export interface SubAccount {
  id: string
  /** With the main account's name: "main:alice". */
  username: string
  note: string
  /** What it may spend in a month, in credits; 0 for as much as it likes. */
  quotaMonthly: number
  monthUsed: number
  todayUsed: number
  disabled: boolean
  createdAt: number
  phoneVerified?: boolean
}

/** How many members there are, and how many there may be. */
export interface SubAccountCapacity {
  used: number
  effectiveLimit: number
}

interface SubAccountList {
  subs: readonly SubAccount[]
  capacity?: SubAccountCapacity
  total: number
  limit: number
  offset: number
  /** Members who haven't verified a phone number. */
  unverifiedCount?: number
}

const amount = (value: unknown) => finiteNumber(value) ?? 0

function readSubAccount(row: unknown): SubAccount | undefined {
  if (!isRecord(row) || row.id === undefined || typeof row.username !== 'string') return
  const { id, username, note, phoneVerified } = row
  return {
    id: String(id),
    username,
    note: typeof note === 'string' ? note : '',
    quotaMonthly: amount(row.quotaMonthly),
    monthUsed: amount(row.monthUsed),
    todayUsed: amount(row.todayUsed),
    disabled: row.disabled === true,
    createdAt: amount(row.createdAt),
    ...(typeof phoneVerified === 'boolean' && { phoneVerified }),
  }
}

export function parseSubAccountCapacity(value: unknown): SubAccountCapacity | undefined {
  const { used, effectiveLimit } = isRecord(value) ? value : {}
  return isCount(used) && isCount(effectiveLimit) ? { used, effectiveLimit } : undefined
}

/** A page of members; what the relay doesn't say of it stood in the request. */
export function parseSubAccountList(
  reply: Record<string, unknown>,
  asked: { limit: number; offset: number },
): SubAccountList {
  const subs = readRows(reply.subs, readSubAccount)
  const capacity = parseSubAccountCapacity(reply.capacity)
  return {
    subs,
    ...(capacity && { capacity }),
    total: isCount(reply.total) ? reply.total : subs.length,
    limit: isCount(reply.limit) ? reply.limit : asked.limit,
    offset: isCount(reply.offset) ? reply.offset : asked.offset,
    ...(isCount(reply.unverifiedCount) && { unverifiedCount: reply.unverifiedCount }),
  }
}

/** The first page replaces what was there; a later one adds whom it has not named yet. */
export function mergeSubAccountList(rows: readonly SubAccount[], { subs, offset }: SubAccountList) {
  const byId = new Map((offset === 0 ? [] : rows).map((row) => [row.id, row]))
  for (const row of subs) if (!byId.has(row.id)) byId.set(row.id, row)
  return [...byId.values()]
}

export function filterSubAccounts(rows: readonly SubAccount[], text: string): readonly SubAccount[] {
  const wanted = text.trim().toLowerCase()
  if (!wanted) return rows
  return rows.filter((row) => [row.username, row.note].some((words) => words.toLowerCase().includes(wanted)))
}

export const isAtCapacity = (capacity: SubAccountCapacity | undefined) =>
  capacity !== undefined && capacity.used >= capacity.effectiveLimit

type Quota = Pick<SubAccount, 'quotaMonthly' | 'monthUsed'>

export const subAccountQuotaState = ({ quotaMonthly, monthUsed }: Quota) =>
  quotaMonthly === 0 ? 'unlimited' : monthUsed >= quotaMonthly ? 'over' : 'ok'

/** How much of its month a member has spent, in percent. */
export const subAccountQuotaPercent = ({ quotaMonthly, monthUsed }: Quota) =>
  quotaMonthly > 0 ? Math.min(100, Math.max(0, Math.round((monthUsed / quotaMonthly) * 100))) : 0

export const subAccountTotals = (rows: readonly SubAccount[]) => ({
  monthUsed: sumCredits(rows.map(({ monthUsed }) => monthUsed)),
  todayUsed: sumCredits(rows.map(({ todayUsed }) => todayUsed)),
  active: rows.filter(({ disabled }) => !disabled).length,
})

export const subAccountNoteLength = 60
export const subAccountPasswordLength = 8

/** What is typed as a monthly cap, in whole credits; 0 for none. */
export const parseMonthlyCap = (text: string) => (isMonthlyCap(text) ? Number(text.trim()) : 0)

/** Digits alone: "10.000" is ten thousand to some, and ten to others. */
export const isMonthlyCap = (text: string) =>
  /^\d*$/.test(text.trim()) && Number.isSafeInteger(Number(text.trim()))

export interface SubAccountForm {
  name: string
  password: string
  cap: string
  note: string
}

export const memberNameOf = ({ name }: Pick<SubAccountForm, 'name'>) => name.trim().toLowerCase()

/** The first field of the form that can't be sent. */
export function validateSubAccountForm(form: SubAccountForm): 'name' | 'password' | 'quota' | undefined {
  if (!subAccountNamePattern.test(memberNameOf(form))) return 'name'
  if (form.password.length < subAccountPasswordLength) return 'password'
  return isMonthlyCap(form.cap) ? undefined : 'quota'
}
