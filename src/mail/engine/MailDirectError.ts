import { isRelayAway } from '../accounts/errors.ts'

/** A failure of reading or sending mail. Screens know its `code`; the message is for what has none. */
export class MailDirectError extends Error {
  override readonly name = 'MailDirectError'

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

export const mailCodeOf = (error: unknown) => {
  const code = (error as { code?: unknown } | undefined)?.code
  return typeof code === 'string' ? code : undefined
}

const cutOffCodes = ['UNREACHABLE', 'MAIL_DNS_UNAVAILABLE', 'MAIL_DIRECT_TIMEOUT']

/** It may have failed for want of a network only. */
export const isCutOff = (error: unknown) =>
  isRelayAway(error) || cutOffCodes.includes(mailCodeOf(error) ?? '')

/** Whatever has failed, with a code. */
export function toMailDirectError(error: unknown): MailDirectError {
  if (error instanceof MailDirectError) return error
  const message = error instanceof Error ? error.message : String(error ?? '')
  return new MailDirectError(mailCodeOf(error) ?? 'PROTOCOL_ERROR', message || 'Native mail operation failed')
}

/** The server has given the mails of a folder other numbers: only a sync finds them again. */
export const isRenumbered = (error: unknown) =>
  ['MAIL_UIDVALIDITY_CHANGED', 'MAIL_UIDVALIDITY_UNAVAILABLE'].includes(mailCodeOf(error) ?? '')

/** Something else was asked for meanwhile: what was under way ended without a fault. */
export const isGivenUp = (error: unknown) =>
  ['MAIL_DIRECT_STALE', 'MAIL_DIRECT_CANCELLED'].includes(mailCodeOf(error) ?? '')

export const staleError = (message = 'Mail account changed') =>
  new MailDirectError('MAIL_DIRECT_STALE', message)
