/** A failure that a mini app may hear of, or whoever runs it: `code` is for programs, the message is English. */
export class MiniAppError extends Error {
  override readonly name = 'MiniAppError'

  constructor(
    message: string,
    readonly code = 'request_failed',
    /** The HTTP status behind it, 0 when there is none. */
    readonly status = 0,
  ) {
    super(message)
  }
}

export const invalidResponse = (message: string, status = 0) =>
  new MiniAppError(message, 'invalid_response', status)
