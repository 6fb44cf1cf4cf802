/*
 * Turns untyped values into account records, with one reader building on the other, and compares
 * mailboxes by address. A reader answers undefined for a row that it can't use instead of
 * throwing.
 */
import { definedFields } from '#shared/definedFields.ts'
import { filledText, isRecord, trimmedText } from '#shared/records.ts'
import type { MailAccountView } from '../../accounts/MailAccountDirectory.ts'
import { parseMailAccountIcon } from '../../records/accountIcon.ts'
import { normalizeEmail } from '../../records/syncChecks.ts'

/** An account whose servers were entered on this phone. */
export interface DeviceAccount extends MailAccountView {
  /** No other device knows it. */
  localOnly: boolean
}

export function readMailAccount(value: unknown): MailAccountView | undefined {
  if (!isRecord(value)) return undefined
  // Id and address are both required; a row without either is dropped, whatever else it holds.
  const [id, email] = [filledText(value.id), normalizeEmail(value.email)]
  if (!id || !email) return undefined
  const { label, providerHint, icon } = value
  const shown = {
    label: trimmedText(label),
    providerHint: trimmedText(providerHint),
    icon: parseMailAccountIcon(icon),
  }
  return { id, email, ...definedFields(shown) }
}

export function readDeviceAccount(value: unknown): DeviceAccount | undefined {
  const account = readMailAccount(value)
  // Only a literal true counts as local; a missing flag or the text "true" gives false.
  return account && { ...account, localOnly: isRecord(value) && value.localOnly === true }
}

/**
 * Without a first mailbox the left side is undefined, which never equals a string, so the answer
 * is false.
 */
export const isSameMailbox = (one: { email: string } | undefined, other: { email: string }) =>
  one?.email.trim().toLowerCase() === other.email.trim().toLowerCase()
