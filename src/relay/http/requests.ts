/*
 * Sends requests to the relay's HTTP API and turns what comes back into a result that callers tell
 * apart by `ok`. Sign-in and language are read anew at each call, and `timedRequest` limits both
 * the sending and the reading of the body. The account side leaves its reply to `readReply`; the
 * office side reads its own and accepts looser answers. Both pass a refused reply to
 * `reportIdentityRequired`, so that a demand for identity reaches listeners beyond the caller. The
 * keys at the end name the user and the relay, to notice a switch of either.
 */
import { systemClock } from '#platform/clock.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { requestHintsHeader } from '#shared/account/requestHints.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { errorMessage, readErrorShape } from '../errors.ts'
import type { HttpAuth } from '../link.ts'
import { deviceHints } from './DeviceHints.ts'
import { reportIdentityRequired } from './identityRequired.ts'
import { isForeignPage } from './isForeignPage.ts'
import { requestLanguage } from './requestLanguage.ts'
import { isTimeout, timedRequest } from './timedRequest.ts'

type Fields = Record<string, unknown>

interface SignedIn {
  httpAuth(): HttpAuth | null
}

export type AccountResult =
  | { ok: true; status: number; body: Fields }
  | {
      ok: false
      /** The relay's own code, or what went wrong on the way. */
      code: string
      /** For the user, in their language. */
      error: string
      /**
       * Missing when no reply arrived, as with `network` and `not_signed_in`.
       */
      status?: number
      /** When a code may be sent again. */
      resendAt?: number
      /**
       * Present only for a reply with an error status; it is an empty object when that reply held
       * no JSON object.
       */
      body?: Fields
    }

interface AccountRequestOptions {
  /** Tells the relay about this device. */
  hints?: boolean
  lang?: string
  timeoutMs?: number | undefined
  signal?: AbortSignal | undefined
  fetchImpl?: typeof fetch
  /** Leaves out who is asking. */
  anonymous?: boolean
  redirect?: 'error' | undefined
}

const accountRequestTimeoutMs = 20_000

/**
 * Asks the relay's account API, for the sign-in itself and for whoever hasn't signed in yet; all others use `SignedIn`.
 * It never fails: whatever goes wrong stands in the result.
 */
export async function accountRequest(
  ctl: SignedIn,
  method: string,
  path: string,
  body?: object,
  options: AccountRequestOptions = {},
): Promise<AccountResult> {
  const { tr, locale } = requestLanguage()
  const auth = ctl.httpAuth()
  if (!auth) return { ok: false, code: 'not_signed_in', error: tr('请先登录') }
  const { hints, lang = locale(), timeoutMs = accountRequestTimeoutMs, anonymous, redirect } = options
  const { fetchImpl = fetch, signal: cancelled } = options
  // The headers below are built without waiting, so the id has to be loaded first. This wait comes
  // before the time limit starts.
  if (hints) await deviceHints.loadBundleId()
  const request: RequestInit = {
    method,
    headers: {
      ...(!anonymous && { authorization: `Bearer ${auth.token}` }),
      'accept-language': lang === 'en' ? 'en' : 'zh-CN',
      ...(body && { 'content-type': 'application/json' }),
      ...(hints && requestHintsHeader(deviceHints.requestHints())),
    },
    ...(body && { body: JSON.stringify(body) }),
    cache: 'no-store',
    ...(redirect && { redirect }),
  }
  const causeOf = (error: unknown) => (isTimeout(error) ? tr('请求超时') : nameOf(error))
  try {
    const ask = async (signal: AbortSignal) => {
      const reply = await fetchImpl(withoutEnding(auth.base, '/') + path, { ...request, signal })
      // A body that breaks off is caught inside `readReply`, out of reach of the catch in
      // `timedRequest`. The signal's reason is therefore looked up here, or a timeout would be
      // reported as a mere abort.
      return await readReply(reply, (error) => causeOf(signal.aborted ? signal.reason : error))
    }
    return await timedRequest(systemClock, timeoutMs, ask, cancelled)
  } catch (error) {
    // A cancelled request ends here too: the caller gets a `network` result and no rejection.
    return { ok: false, code: 'network', error: withCause(tr('连不上服务器：{cause}'), causeOf(error)) }
  }
}

async function readReply(reply: Response, causeOf: (error: unknown) => string): Promise<AccountResult> {
  const { ok, status } = reply
  let cause = ''
  // A body that can't be read counts as empty, but its cause is kept for the message; the status
  // is still worth reporting.
  const text = await reply.text().catch((error: unknown) => {
    cause = causeOf(error)
    return ''
  })
  const json = parseJson(text)
  // Only a text that isn't empty is blamed for not being JSON, which leaves the cause of a failed
  // read in place.
  if (text && json === undefined) cause = 'not JSON'
  if (ok && isRecord(json)) return { ok, status, body: json }
  if (ok) {
    const reason = `HTTP ${status} (${cause || 'not a JSON object'})`
    const error = withCause(requestLanguage().tr('服务器的回复看不懂：{cause}'), reason)
    return { ok: false, code: 'bad_response', error, status }
  }
  const body = isRecord(json) ? json : {}
  const required = reportIdentityRequired(status, body, 'account')
  const { message, code } = readErrorShape(body)
  // The demand for identity goes first, then the relay's own words, then the status: a 500 with a
  // web page gives `http_500` and "HTTP 500 (not JSON)".
  return {
    ok,
    code: required?.code ?? code ?? `http_${status}`,
    error: required?.message ?? message ?? `HTTP ${status}${cause && ` (${cause})`}`,
    status,
    ...(typeof body.resendAt === 'number' && { resendAt: body.resendAt }),
    body,
  }
}

/**
 * The function keeps `$&` and the like in the cause from being taken as replacement patterns.
 */
const withCause = (text: string, cause: string) => text.replace('{cause}', () => cause)

const nameOf = (error: unknown) => errorMessage(error) || (error instanceof Error ? error.name : '')

/** What an office request brings back: the relay's answer, or a text for the user. */
type OaResult<Reply = unknown> =
  { ok: Reply; error?: undefined; status?: undefined } | { error: string; status?: number; ok?: undefined }

/** Asks the relay's office API; it never fails either. */
export async function oaRequest<Reply = unknown>(
  ctl: SignedIn,
  method: string,
  path: string,
  body?: object,
  options: Pick<AccountRequestOptions, 'signal' | 'timeoutMs'> = {},
): Promise<OaResult<Reply>> {
  const { signal: cancelled, timeoutMs = accountRequestTimeoutMs } = options
  const { tr } = requestLanguage()
  const auth = ctl.httpAuth()
  if (!auth) return { error: tr('请先登录') }
  const headers = {
    authorization: `Bearer ${auth.token}`,
    ...(body && { 'content-type': 'application/json' }),
  }
  try {
    const ask = async (signal: AbortSignal): Promise<OaResult<Reply>> => {
      const content = body && { body: JSON.stringify(body) }
      const reply = await fetch(auth.base + path, { method, headers, ...content, signal })
      const { status } = reply
      const text = await reply.text()
      const json = parseJson(text)
      if (reply.ok) {
        // A POST answered with "OK" passes: it is no JSON, but neither a GET nor a page. The same
        // text fails for a GET, whose caller needs the data.
        const isPage = isForeignPage(text)
        // Some say no more than "OK" to a change.
        const isYes = json !== undefined || !text || (method !== 'GET' && !isPage)
        // `false`, `null` and an empty body all become `{}`, so a caller can test `ok` for truth.
        if (isYes) return { ok: (json || {}) as Reply }
        const error = withCause(tr('服务器的回复看不懂：{cause}'), `HTTP ${status} (not JSON)`)
        return { error, ...(!isPage && { status }) }
      }
      const { error } = isRecord(json) ? json : {}
      const required = reportIdentityRequired(status, json, 'oa')
      // Only a text is shown to the user; `{"error":{}}` with status 500 reads "HTTP 500".
      return { error: required?.message ?? (typeof error === 'string' ? error : `HTTP ${status}`), status }
    }
    return await timedRequest(systemClock, timeoutMs, ask, cancelled)
  } catch (error) {
    return { error: `${tr('网络错误')}: ${isTimeout(error) ? tr('请求超时') : errorMessage(error)}` }
  }
}

interface Named {
  username: string
  account: string
}

/** The signed-in user as caches and prompts name them. */
export const accountKeyOf = ({ username, account }: Named) => normalizeAccount(username || account)

/** Taken when an operation starts: its result is dropped when user or relay have changed since. */
export const accountRelayKey = (ctl: Named & SignedIn) =>
  JSON.stringify([accountKeyOf(ctl), ctl.httpAuth()?.base ?? ''])
