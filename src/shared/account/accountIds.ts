import { isRecord } from '../records.ts'
import { normalizeAccount } from './names.ts'

export type AccountIdKind = 'username' | 'phone' | 'email'

const mainlandPhone = /^(?:\+?86)?1[3-9]\d{9}$/

/** What was typed or pasted to find somebody: a phone's contacts part the digits, with invisible marks around them. */
export function writtenAccountId(input: string): string {
  const text = input.replace(/\p{Cf}/gu, '').trim()
  const digits = text.replace(/[\s-]/g, '')
  return mainlandPhone.test(digits) ? digits : text
}

/** What someone is looked up by, and in which form. */
export function classifyAccountId(input: unknown): { kind: AccountIdKind; value: string } {
  const text = typeof input === 'string' ? writtenAccountId(input) : ''
  if (text.includes('@')) return { kind: 'email', value: text.toLowerCase() }
  if (mainlandPhone.test(text)) return { kind: 'phone', value: `+86${text.slice(-11)}` }
  return { kind: 'username', value: text.toLowerCase() }
}

/** The names that lead to an account, whether it has them or not. */
export const accountBindings = (profile: unknown) =>
  (['username', 'phone', 'email'] as const).map((kind) => {
    const field = isRecord(profile) ? profile[kind] : undefined
    const value = typeof field === 'string' ? field.trim() : ''
    return { kind, value, bound: value !== '' }
  })

/** A mobile number of mainland China in groups of 3, 4 and 4 digits; others as they are. */
export function formatMainlandPhone(value: unknown): string {
  const text = typeof value === 'string' ? value.trim() : ''
  const groups = /^(\d{3})(\d{4})(\d{4})$/.exec(text.replace(/^\+?86/, ''))
  return groups ? groups.slice(1).join(' ') : text
}

/** The account behind a profile, else the one that was asked for. */
export function profileAccountKey(profile: unknown, fallback: unknown): string {
  const username = isRecord(profile) && profile.username
  if (typeof username === 'string' && username.trim()) return normalizeAccount(username)
  return typeof fallback === 'string' ? normalizeAccount(fallback) : ''
}
