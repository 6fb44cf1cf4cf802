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

/** Nobody knows whether the relay has acted. */
export const isNoReply = (error: unknown) =>
  error instanceof MailAccountSyncClientError &&
  error.code === 'mail_account_sync_unavailable' &&
  error.status === undefined

export const codeOf = (error: unknown) =>
  error instanceof MailAccountSyncClientError || error instanceof MailOAuthClientError
    ? error.code
    : undefined
