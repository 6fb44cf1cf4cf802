/*
 * Gets the account's end-to-end key from the relay over HTTP, under a time limit. A refused reply
 * becomes an `AccountKeyError` that carries its status, and an accepted one must hold the base64
 * of exactly 32 bytes.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { wsToHttpUrl } from '../http/addresses.ts'
import { requestLanguage } from '../http/requestLanguage.ts'
import { timedRequest } from '../http/timedRequest.ts'

const keyBytes = 32
const fetchTimeoutMs = 15_000

/** The relay didn't hand out the account's end-to-end key. */
export class AccountKeyError extends Error {
  constructor(
    readonly status: number,
    /** The password was changed on another device: only a new sign-in helps. */
    readonly passwordChanged = false,
  ) {
    const { tr } = requestLanguage()
    super(fillPlaceholders(tr('账号通道密钥不可用（HTTP {status}）'), { status }))
  }
}

/** Fetches the 32 bytes with which everything between this phone and the user's computers is encrypted. */
export async function fetchAccountKey(
  url: string,
  token: string,
  request: typeof fetch = (input, init) => fetch(input, init),
  clock: Clock = systemClock,
) {
  // The body is read inside the callback too, so it belongs to the timed work.
  return timedRequest(clock, fetchTimeoutMs, async (signal) => {
    const reply = await request(`${wsToHttpUrl(url)}/account/e2e-key`, {
      headers: { authorization: `Bearer ${token}` },
      cache: 'no-store',
      redirect: 'error',
      signal,
    })
    if (!reply.ok) throw await accountKeyError(reply)
    const body: unknown = await reply.json()
    // A missing key and one that isn't text become undefined, which fails the length check below
    // just as 31 bytes would.
    const key = isRecord(body) && typeof body.key === 'string' ? base64ToBytes(body.key) : undefined
    if (key?.length !== keyBytes) throw new Error(requestLanguage().tr('无效的账号通道密钥'))
    return key
  })
}

async function accountKeyError(reply: Response) {
  // A refusal needn't carry JSON; without this catch the parse error would hide the HTTP status.
  const body: unknown = await reply.json().catch(() => undefined)
  // A code at the top wins over one inside `error`.
  const code = isRecord(body)
    ? (body.code ?? (isRecord(body.error) ? body.error.code : undefined))
    : undefined
  return new AccountKeyError(reply.status, reply.status === 401 && code === 'password_changed')
}
