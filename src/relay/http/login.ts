/*
 * Signs a user in or registers one at the relay, and ends sign-ins that are no longer needed.
 * Login makes a single timed request and reports success and failure alike in its result; a status
 * is there only if the relay's own reply was read. Signing out runs in the background and repeats
 * itself, ever more slowly, until a reply below 500 comes.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { type AccountIdentity, parseAccountIdentity } from '#shared/account/identity.ts'
import type { ClientHints } from '#shared/account/requestHints.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { readErrorShape } from '../errors.ts'
import { relayHttpBase } from './addresses.ts'
import { isForeignPage } from './isForeignPage.ts'
import { isTimeout, timedRequest } from './timedRequest.ts'

const loginTimeoutMs = 20_000

/**
 * Login itself doesn't read `hints`: what it sends of them has to come in as ready headers.
 */
export interface LoginOptions {
  consentVersion?: string
  surface?: string
  lang?: string
  /** The client hints of this very request; otherwise those that the controller sends with every one. */
  hints?: ClientHints
}

export type LoginResult =
  | { token: string; username?: string; status?: number; identity?: AccountIdentity; error?: undefined }
  | { error: string; code?: string; status?: number; token?: undefined }

interface LoginRequest extends LoginOptions {
  url: string
  username: string
  password: string
  register: boolean
}

/**
 * The timeout is asked for first, so its own message never shows. An error without a message gets
 * the general text.
 */
const errorOf = (error: unknown) => ({
  error: isTimeout(error) ? '请求超时' : (error instanceof Error && error.message) || '无法连接中继服务',
})

/** Signs in, or registers; whatever goes wrong stands in the result. */
export async function login(
  { url, username, password, register, consentVersion, surface, lang }: LoginRequest,
  hintHeaders: Record<string, string>,
  request: typeof fetch,
  clock: Clock = systemClock,
): Promise<LoginResult> {
  const ask = async (signal: AbortSignal) => {
    const reply = await request(`${relayHttpBase(url)}/${register ? 'register' : 'login'}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...hintHeaders },
      body: JSON.stringify({
        username,
        password,
        ...(consentVersion && { consentVersion }),
        ...(surface && { surface }),
        ...(lang && { lang }),
      }),
      signal,
    })
    const text = await reply.text()
    // Thrown rather than returned, so that it passes through errorOf and carries no status.
    if (reply.ok && isForeignPage(text)) throw new Error(`HTTP ${reply.status} (not JSON)`)
    return { ok: reply.ok, status: reply.status, json: parseJson(text) }
  }
  const reply = await timedRequest(clock, loginTimeoutMs, ask).catch(errorOf)
  // What `ask` returns has no `error` key, so its presence marks a request that failed on the way.
  if ('error' in reply) return reply
  const { json, ok, status } = reply
  const body = isRecord(json) ? json : {}
  // An empty token counts as none: a 200 with an empty body gives "HTTP 200 (no token)".
  if (!ok || typeof body.token !== 'string' || !body.token) {
    const { message, code } = readErrorShape(json)
    return { error: message ?? `HTTP ${status}${ok ? ' (no token)' : ''}`, ...(code && { code }), status }
  }
  const identity = parseAccountIdentity(body.identity)
  // A name or an identity that can't be read is left out and doesn't spoil the sign-in.
  return {
    token: body.token,
    ...(typeof body.username === 'string' && body.username && { username: body.username }),
    status,
    ...(identity && { identity }),
  }
}

const endTimeoutMs = 5000

/** Has the relay end a sign-in that nobody needs any more, as soon as it can be reached. Nobody waits for it. */
export function endSignIn(url: string, token: string, clock: Clock = systemClock, waitMs = 5000) {
  const ask = async (signal: AbortSignal) => {
    const headers = { authorization: `Bearer ${token}` }
    const { status } = await fetch(`${relayHttpBase(url)}/logout`, { method: 'POST', headers, signal })
    // Any status below 500 counts as heard, even a 401; a 502 leads to another try.
    return status < 500
  }
  void timedRequest(clock, endTimeoutMs, ask)
    .catch(() => false)
    .then((isHeard) => {
      // The wait doubles up to a minute: 5, 10, 20, 40, 60, 60 seconds. The tries have no limit in
      // number and exist only in the clock.
      if (!isHeard) clock.after(waitMs, () => endSignIn(url, token, clock, Math.min(2 * waitMs, 60_000)))
    })
}
