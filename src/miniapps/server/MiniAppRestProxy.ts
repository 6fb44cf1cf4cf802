/*
 * Passes requests for small apps to the relay as the signed-in account and turns the replies into
 * records or errors. Each request must find the proxy open and its path allowed, then runs under
 * one signal that follows both `dispose` and the caller. The relay's base address is read before
 * sending and used to rebase the URLs in the answer.
 */
import { tr } from '#i18n/locale.ts'
import { followSignals } from '#relay/cloud/abortable.ts'
import type { Refusal } from '#relay/http/askRelay.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { invalidResponse, MiniAppError } from '../records/MiniAppError.ts'
import { rebaseMiniAppUrls } from './resourceUrls.ts'

interface MiniAppRequestOptions {
  method?: string
  body?: object
  signal?: AbortSignal | undefined
}

/** Asks the relay's API of small apps; fails with a `MiniAppError` when it refuses, or as the line did. */
export type MiniAppRequest = (
  path: string,
  options?: MiniAppRequestOptions,
) => Promise<Record<string, unknown>>

/** The only way to the relay for everything that has to do with small apps: it leads nowhere else. */
export class MiniAppRestProxy {
  readonly #closed = new AbortController()

  constructor(private readonly signIn: Pick<SignedIn, 'ask' | 'ctl'>) {}

  request: MiniAppRequest = async (path, { method = 'GET', body, signal: wanted } = {}) => {
    this.#expectOpen()
    expectAllowed(path)
    const base = this.signIn.ctl.httpAuth()?.base
    if (!base) throw new Error(tr('连接已断开'))
    const { signal, release } = followSignals(this.#closed.signal, wanted)
    try {
      signal.throwIfAborted()
      const answer = await this.signIn.ask(method, path, { as: 'account', body, signal, redirect: 'error' })
      // Checked again after the wait, so an answer that comes after `dispose` is not handed to the
      // next account.
      this.#expectOpen()
      if (!answer) throw accountChanged()
      if (answer.ok) return rebaseMiniAppUrls(answer.ok, base)
      signal.throwIfAborted()
      // An answer without content has no record in `answer.ok`, yet it is a success, so callers
      // get an empty one.
      if (answer.status === 204) return {}
      throw failureOf(answer)
    } finally {
      release()
    }
  }

  /** Ends every request, and refuses all that come later. */
  dispose = () => this.#closed.abort(accountChanged())

  #expectOpen() {
    if (this.#closed.signal.aborted) throw accountChanged()
  }
}

const accountChanged = () => new DOMException('Account changed', 'AbortError')

function expectAllowed(path: string) {
  // The query is cut off first, so a search such as `?query=a..b` isn't refused for its dots.
  const [place = ''] = path.split('?')
  if (!/^\/app\/miniapps(?:\/|$)/.test(place) || place.includes('..'))
    throw new Error('Invalid mini app endpoint')
  if (/^\/app\/miniapps\/[^/]+\/network(?:\/|$)/.test(place))
    throw new MiniAppError('Server network forwarding is unavailable', 'network_unsupported')
}

function failureOf({ error, status, body = {} }: Refusal) {
  if (status === undefined) return new Error(error)
  // A success status that still ended as a refusal, say 200, means an unusable answer; 204 has
  // been dealt with before.
  if (status >= 200 && status < 300) return invalidResponse('Invalid mini app response', status)
  const message = typeof body.error === 'string' ? body.error : `HTTP ${status}`
  return new MiniAppError(message, typeof body.code === 'string' ? body.code : undefined, status)
}
