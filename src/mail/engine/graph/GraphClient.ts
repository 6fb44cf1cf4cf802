/*
 * Sends requests for one account to Microsoft Graph and turns refusals, lost connections and
 * unusable replies into errors with a code. `send` checks the address, renews the token after a
 * 401 and returns the raw response. `get` and `post` read JSON through it, and `pages` follows the
 * links of a list with `get`. A renewed token is kept for the client's later requests.
 */
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { parseUrl } from '#shared/text/links.ts'

const service = 'https://graph.microsoft.com'
const replyMaxLength = 25_165_824
const linkMaxLength = 16_384

export class MobileGraphError extends Error {
  override readonly name = 'MobileGraphError'

  constructor(
    readonly code: string,
    message: string,
    /** That of a refusal. */
    readonly status?: number,
  ) {
    super(message)
  }
}

export const graphCancelled = () => new MobileGraphError('MAIL_DIRECT_CANCELLED', 'Mail request cancelled')

const protocolError = (message: string) => new MobileGraphError('PROTOCOL_ERROR', message)

/**
 * A status that isn't listed, such as 503, becomes `PROTOCOL_ERROR`; the error's `status` still
 * tells it apart.
 */
const refusals: Record<number, string> = {
  401: 'MAIL_GRAPH_REAUTH_REQUIRED',
  403: 'MAIL_GRAPH_PERMISSION_DENIED',
  404: 'MESSAGE_NOT_FOUND',
  429: 'MAIL_GRAPH_THROTTLED',
}

/** The address of a path, or of a link to what follows; the token goes nowhere else. */
function addressOf(place: string): string {
  // `/me` gets the service and `/v1.0` put before it, while a full link is taken as it is. Both
  // are checked after parsing.
  const url = parseUrl(place.startsWith('/') ? `${service}/v1.0${place}` : place)
  const isOwn = url?.origin === service && url.pathname.startsWith('/v1.0/')
  if (!isOwn || url.username || url.password || url.hash)
    throw protocolError('Invalid Microsoft Graph continuation URL')
  return url.href
}

/** Microsoft's mail service, asked for one account until the signal ends it. */
export class GraphClient {
  /** The token in place of one that was refused. */
  #renewed: Promise<string> | undefined

  constructor(
    private readonly fetch: typeof globalThis.fetch,
    private readonly token: string,
    private readonly renew: (refused: string) => Promise<string>,
    readonly signal: AbortSignal,
  ) {}

  async send(method: 'DELETE' | 'GET' | 'PATCH' | 'POST', place: string, body?: object): Promise<Response> {
    const address = addressOf(place)
    // Read before the request goes out. If two requests start with the old token and both get 401,
    // they share one renewal; a request that began with the renewed token gets no second try.
    const former = this.#renewed
    let response = await this.#reply(await (former ?? this.token), method, address, body)
    if (response.status === 401 && !former) {
      // By a phone's clock that is slow, a token that has ended is still good.
      this.#renewed ??= this.renew(this.token)
      response = await this.#reply(await this.#renewed, method, address, body)
    }
    if (response.ok) return response
    const code = refusals[response.status] ?? 'PROTOCOL_ERROR'
    throw new MobileGraphError(code, 'Microsoft mail request was rejected', response.status)
  }

  async #reply(token: string, method: string, address: string, body: object | undefined) {
    // The request may have been given up during the wait for a renewed token.
    this.signal.throwIfAborted()
    // A redirect makes the fetch fail, so the token doesn't follow it; the caller sees
    // `UNREACHABLE`.
    return this.fetch(address, {
      method,
      headers: {
        authorization: `Bearer ${token}`,
        prefer: 'IdType="ImmutableId"',
        ...(body && { 'content-type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
      redirect: 'error',
      cache: 'no-store',
      credentials: 'omit',
      signal: this.signal,
    }).catch(() => this.#noReply())
  }

  get = (place: string) => this.#ask('GET', place)

  post = (place: string, body: object) => this.#ask('POST', place, body)

  async #ask(method: 'GET' | 'POST', place: string, body?: object): Promise<Record<string, unknown>> {
    const response = await this.send(method, place, body)
    const text = await response.text().catch(() => this.#noReply())
    this.signal.throwIfAborted()
    if (text.length > replyMaxLength) throw protocolError('Microsoft mail response exceeds its limit')
    const value = parseJson(text)
    if (value === undefined) throw protocolError('Microsoft mail response is invalid')
    // Valid JSON that is no record becomes an empty one, in which `pages` then finds no list.
    return isRecord(value) ? value : {}
  }

  /** The pages of a list, one after another. */
  async *pages(first: string, atMost: number, texts: { endless: string; tooMany: string; noList: string }) {
    // Finds circles and counts pages. With `atMost` 2, two pages are yielded and a third link
    // throws. What was yielded before stays with the caller.
    const seen = new Set<string>()
    for (let place = first; place; ) {
      if (seen.has(place)) throw protocolError(texts.endless)
      if (seen.size >= atMost) throw protocolError(texts.tooMany)
      seen.add(place)
      const { value, '@odata.nextLink': next } = await this.get(place)
      if (!Array.isArray(value)) throw protocolError(texts.noList)
      yield value.filter(isRecord)
      place = typeof next === 'string' ? next.slice(0, linkMaxLength) : ''
    }
  }

  #noReply(): never {
    // An abort makes the fetch fail too. Its reason goes first, or a cancelled request would look
    // like a lost connection.
    this.signal.throwIfAborted()
    throw new MobileGraphError('UNREACHABLE', 'Microsoft mail service is temporarily unreachable')
  }
}
