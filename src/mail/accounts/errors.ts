/** A failure of the account list; without a `status` the relay gave no answer at all. */
export class MailAccountSyncClientError extends Error {
  override readonly name = 'MailAccountSyncClientError'

  constructor(
    readonly code: string,
    message: string,
    readonly status?: number,
    /** The version of the account that is in the way of a change. */
    readonly currentVersion?: number,
  ) {
    super(message)
  }
}

/** A failure of the sign-in with a provider; `httpStatus` is 0 when the relay had no part in it. */
export class MailOAuthClientError extends Error {
  override readonly name = 'MailOAuthClientError'

  constructor(
    readonly code: string,
    message: string,
    readonly httpStatus = 0,
  ) {
    super(message)
  }
}

export const noReply = () =>
  new MailAccountSyncClientError(
    'mail_account_sync_unavailable',
    '邮件账号同步暂时不可用，稍后会在本机保留现场并重试',
  )

export const invalidResponse = (message: string) =>
  new MailAccountSyncClientError('mail_account_invalid_response', message)

export const accountDeleted = () =>
  new MailAccountSyncClientError('mail_account_tombstoned', '已删除的邮箱账号不能复活，请使用新 ID', 409)

/** The relay was silent, be it for want of a network. */
export const isNoReply = (error: unknown) =>
  error instanceof MailAccountSyncClientError &&
  error.code === 'mail_account_sync_unavailable' &&
  error.status === undefined

/** The relay was silent, or said that it can't at the moment: nobody knows whether it has acted. */
export function isRelayAway(error: unknown) {
  const { code, status, httpStatus } = error as { code?: unknown; status?: number; httpStatus?: number }
  const isSilent = code === 'mail_account_sync_unavailable' || code === 'mail_oauth_network'
  return isSilent || (status ?? httpStatus ?? 0) >= 500
}

export const codeOf = (error: unknown) =>
  error instanceof MailAccountSyncClientError || error instanceof MailOAuthClientError
    ? error.code
    : undefined
