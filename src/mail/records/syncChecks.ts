import { parseJson } from '#shared/json.ts'
import { hasOnlyKeys, isRecord } from '#shared/records.ts'
import { hasControlCharacter } from '#shared/text/controlCharacters.ts'
import { parseUrl } from '#shared/text/links.ts'

/** A record of the account sync that isn't as agreed; the message is for the user. */
export class MailAccountSyncProtocolError extends Error {
  override readonly name = 'MailAccountSyncProtocolError'

  constructor(message = '邮件账号同步数据格式不正确') {
    super(message)
  }
}

/** An id that the server gives; it has small letters only. */
export const isUuid = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(value)

export const isCount = (value: unknown, least = 0): value is number =>
  Number.isSafeInteger(value) && Number(value) >= least

/** One clean line without blanks at its ends. */
export const isBoundedText = (value: unknown, max: number): value is string =>
  typeof value === 'string' &&
  value.length > 0 &&
  value.length <= max &&
  value === value.trim() &&
  !hasControlCharacter(value)

export function normalizeEmail(value: unknown): string | undefined {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : ''
  return email.length <= 320 && /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(email) ? email : undefined
}

/** A page on which the user may sign in: encrypted, or on this machine. */
export function isSafeAuthUrl(value: unknown, max = 16_384): value is string {
  const url = isBoundedText(value, max) && parseUrl(value)
  if (!url) return false
  const { protocol, hostname, username, password } = url
  const isLocal = ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
  return (protocol === 'https:' || (protocol === 'http:' && isLocal)) && !username && !password
}

/** Fails unless the value is a record with exactly these members. */
export function exactRecord<Key extends string>(value: unknown, keys: readonly Key[]): Record<Key, unknown> {
  if (!isRecord(value) || Object.keys(value).length !== keys.length || !hasOnlyKeys(value, keys)) {
    throw new MailAccountSyncProtocolError()
  }
  return value as Record<Key, unknown>
}

/** The object in a JSON text of limited length. */
export function parseJsonObjectText(text: unknown, max: number): Record<string, unknown> | undefined {
  const value = typeof text === 'string' && text.length <= max ? parseJson(text) : undefined
  return isRecord(value) ? value : undefined
}
