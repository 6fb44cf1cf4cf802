/*
 * Carries the steps of a provider sign-in to the relay: start, status, completion, refresh and
 * revocation. Each method checks its input before anything is sent, then #ask makes the request
 * and passes the body to a reader. Readers answer undefined for what they can't accept, and #ask
 * turns that into an error. Nothing is kept between calls; the sign-in and the address are read
 * afresh for each request.
 */
import type { HttpAuth } from '#relay/link.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { type MailAccountAck, parseMailAccountAck } from '../records/accountRecords.ts'
import {
  isOAuthMailProvider,
  type MailCredentialBundle,
  type MailOAuthCompletion,
  type MailOAuthCredential,
  mailOAuthCompleteRequest,
  parseMailCredentialBundle,
  parseMailOAuthRevokeResult,
  parseMailOAuthStart,
  parseMailOAuthStatus,
} from '../records/oauthRecords.ts'
import { isBoundedText } from '../records/syncChecks.ts'
import { MailOAuthClientError } from './errors.ts'
import { addressProblem, type Line, type Reply, replyTo, withoutSlashes } from './relayRequest.ts'

/**
 * Compared with the length of the text, so it counts UTF-16 units and not bytes.
 */
const replyMaxLength = 1_048_576

/**
 * Turns the parser's exception into undefined, the sign by which #ask knows an unusable answer.
 */
function ackOf(value: unknown): MailAccountAck | undefined {
  try {
    return parseMailAccountAck(value)
  } catch {
    return undefined
  }
}

/**
 * What is sent is the parser's result, not the bundle that was passed in. The callers are async,
 * so a failure here reaches them as a rejection.
 */
const checkedBundle = (bundle: MailCredentialBundle) => {
  const checked = parseMailCredentialBundle(bundle)
  if (!checked)
    throw new MailOAuthClientError('mail_oauth_credential_invalid', 'Mail credential envelope is invalid')
  return checked
}

/** The relay's service that signs mailboxes in with their providers. */
export class MailOAuthClient {
  constructor(
    private readonly auth: () => HttpAuth | null,
    private readonly line: Line,
  ) {}

  async start(request: { provider: MailOAuthCredential['provider']; accountId?: string }) {
    const { provider, accountId } = request
    if (!isOAuthMailProvider(provider) || (accountId !== undefined && !isBoundedText(accountId, 128)))
      throw new MailOAuthClientError('mail_oauth_invalid', 'Invalid mail OAuth request')
    // An empty accountId that passes the check is left out of the request, just like a missing
    // one.
    return this.#ask('start', parseMailOAuthStart, { provider, ...(accountId && { accountId }) })
  }

  async status(sessionId: string) {
    if (!isBoundedText(sessionId, 256))
      throw new MailOAuthClientError('mail_oauth_invalid', 'Invalid mail OAuth session id')
    // Encoding keeps characters such as & or # in the id from changing the query.
    return this.#ask(`status?id=${encodeURIComponent(sessionId)}`, parseMailOAuthStatus)
  }

  async complete(completion: MailOAuthCompletion) {
    const body = mailOAuthCompleteRequest(completion)
    if (!body) throw new MailOAuthClientError('mail_oauth_invalid', 'Invalid mail OAuth completion')
    return this.#ask('complete', ackOf, body)
  }

  refresh = async (bundle: MailCredentialBundle) =>
    this.#ask('refresh', parseMailCredentialBundle, checkedBundle(bundle))

  revoke = async (bundle: MailCredentialBundle) =>
    this.#ask('revoke', parseMailOAuthRevokeResult, checkedBundle(bundle))

  /**
   * The body decides the method: status has none and is a GET, the others are POSTs.
   */
  async #ask<Answer>(path: string, read: (value: unknown) => Answer | undefined, body?: object) {
    const { base, token } = this.#signedIn()
    let reply: Reply
    try {
      reply = await replyTo(this.line, `${base}/mail/oauth/${path}`, {
        method: body ? 'POST' : 'GET',
        headers: {
          accept: 'application/json',
          authorization: `Bearer ${token}`,
          ...(body && { 'content-type': 'application/json' }),
        },
        ...(body && { body: JSON.stringify(body) }),
        redirect: 'error',
        credentials: 'omit',
      })
    } catch {
      throw new MailOAuthClientError('mail_oauth_network', 'Mail OAuth relay could not be reached')
    }
    // The result isn't needed: this drops a reply that arrives after the user has signed out.
    this.#signedIn()
    // Text that is too long counts as no body. A 500 with such a text still fails with its status,
    // as mail_oauth_http.
    const value = reply.text.length <= replyMaxLength ? parseJson(reply.text) : undefined
    if (!reply.ok) throw refusal(reply.status, isRecord(value) ? value : undefined)
    const answer = read(value)
    if (answer !== undefined) return answer
    throw new MailOAuthClientError(
      'mail_oauth_invalid_response',
      'Mail OAuth relay returned an invalid response',
      reply.status,
    )
  }

  #signedIn(): HttpAuth {
    // Without a sign-in the token is undefined, so the 401 comes before the empty address is
    // looked at.
    const { base = '', token } = this.auth() ?? {}
    if (!isBoundedText(token, 16_384))
      throw new MailOAuthClientError('mail_oauth_unauthorized', 'Relay sign-in is required', 401)
    const problem = addressProblem(base)
    if (problem) {
      const message = problem === 'invalid' ? 'Relay URL is invalid' : 'Relay URL must use HTTPS'
      throw new MailOAuthClientError('mail_oauth_invalid_base', message)
    }
    return { base: withoutSlashes(base), token }
  }
}

function refusal(status: number, body: Record<string, unknown> | undefined) {
  const { code, error } = body ?? {}
  // Callers choose their next step by codes such as mail_oauth_consumed, so the relay's code is
  // passed on only in this form; another one gives way to a general code.
  const isOwn = typeof code === 'string' && /^mail_(?:oauth|account)_[a-z\d_]{1,80}$/.test(code)
  // A 404 with no error text, or with just "Not Found", is taken for a relay without this route.
  // With a text like "no such session" it stays mail_oauth_http, and a code of the accepted form
  // goes before both.
  const isRouteMissing =
    status === 404 && (!error || (typeof error === 'string' && /^\s*not found\s*$/i.test(error)))
  // The relay's text is used up to 500 characters; an empty, longer or non-string one is replaced
  // by a message with the status.
  const message =
    typeof error === 'string' && error && error.length <= 500
      ? error
      : `Mail OAuth request failed (HTTP ${status})`
  const other = isRouteMissing ? 'mail_oauth_route_missing' : 'mail_oauth_http'
  return new MailOAuthClientError(isOwn ? code : other, message, status)
}
