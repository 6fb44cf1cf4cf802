/*
 * Speaks to the relay over HTTP about suggestions: the account's preference, a suggestion that may
 * already be there, and a request to write one. The public methods share one private request
 * method, which adds the sign-in, a time limit and a bound on the reply's size, and then pass the
 * reply to a reader that checks its fields. Failures come out as rejections, while a suggestion
 * text that doesn't fit is merely left out.
 */
import { systemClock } from '#platform/clock.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, givenCount, isRecord } from '#shared/records.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { type SuggestionContext, suggestionLimits } from './suggestionContext.ts'

const quickMs = 10_000
/** The relay lets a model write it meanwhile. */
const writingMs = 315_000
const largestReply = 16_384
const largestRequest = 32_768
const longestSuggestion = 240
const longestNote = 160

export interface SuggestionPreference {
  enabled: boolean
  /** Of the setting: a suggestion that was made under another one doesn't count. */
  generation?: number
}

export interface NextMessageSuggestion {
  suggestion?: string
  /** Both by the relay's clock, which may be another than the phone's. */
  createdAt?: number
  expiresAt?: number
  generation?: number
  /** "none", "expired" and "pending" say how it stands; anything else that there will be none. */
  reason?: string
}

export type SuggestionController = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

/** The relay's guesses of what the user writes next. Every failure is the caller's. */
export class SuggestionClient {
  /**
   * The default is a wrapper because send is called as a member of this client, and browsers
   * refuse their own fetch when it is called on another object.
   */
  constructor(
    private readonly ctl: SuggestionController,
    private readonly send: typeof fetch = (...request) => fetch(...request),
  ) {}

  /**
   * An arrow property, so that SuggestionSetting can pass it to catch without the client and this
   * still holds.
   */
  getPreference = async () => readPreference(await this.#ask('GET', '/account/next-message-suggestion'))

  setPreference = async (enabled: boolean) =>
    readPreference(await this.#ask('PATCH', '/account/next-message-suggestion', { body: { enabled } }))

  async read(scope: string, turn: string, signal?: AbortSignal) {
    const query = new URLSearchParams({ scope, turn })
    return readSuggestion(await this.#ask('GET', `/app/next-message-suggestion?${query}`, { signal }))
  }

  async suggest(scopeKey: string, { turnId, messages }: SuggestionContext, signal?: AbortSignal) {
    const body = { scopeKey, turnId, messages }
    const length = messages.reduce((sum, { content }) => sum + countCodePoints(content), 0)
    const size = new TextEncoder().encode(JSON.stringify(body)).length
    // Neither bound implies the other: 6000 times U+0001 passes the first, but JSON writes each as
    // six bytes, and 36,000 is more than 32,768.
    if (length > suggestionLimits.characters || size > largestRequest)
      throw new Error('Suggestion context too large')
    const path = '/app/next-message-suggestion'
    return readSuggestion(await this.#ask('POST', path, { body, signal, limitMs: writingMs }))
  }

  async #ask(
    method: string,
    path: string,
    { body, signal, limitMs = quickMs }: { body?: object; signal?: AbortSignal; limitMs?: number } = {},
  ) {
    const auth = this.ctl.httpAuth()
    if (!auth) throw new Error('Suggestion account unavailable')
    // Taken before the request goes out, so that an answer which arrives under another sign-in is
    // thrown away below.
    const isSame = sameSignIn(this.ctl)
    const reply = await timedRequest(systemClock, limitMs, async (late) => {
      // Joins the time limit and the caller's signal into one for fetch. A signal that is already
      // aborted fires no event, hence the check; once ended is aborted, its own signal also takes
      // the listeners off.
      const ended = new AbortController()
      const end = () => ended.abort()
      for (const reason of [late, signal]) {
        if (reason?.aborted) end()
        reason?.addEventListener('abort', end, { once: true, signal: ended.signal })
      }
      const answer = await this.send(withoutEnding(auth.base, '/') + path, {
        method,
        headers: { authorization: `Bearer ${auth.token}`, 'content-type': 'application/json' },
        ...(body && { body: JSON.stringify(body) }),
        redirect: 'error',
        signal: ended.signal,
      })
      if (!answer.ok) throw new Error('Suggestion unavailable')
      return parseJson(await shortText(answer))
    })
    if (signal?.aborted || !isSame()) throw new Error('Suggestion expired')
    if (!isRecord(reply)) throw new Error('Invalid suggestion response')
    return reply
  }
}

/** The text of a reply, which is given up as soon as it gets longer than any suggestion is. */
async function shortText(reply: Response) {
  // Fatal decoding throws on malformed UTF-8 instead of putting in replacement characters. With
  // stream, a character split between two chunks is held back until its rest comes, and the last
  // decode throws if it never does.
  const decoder = new TextDecoder('utf-8', { fatal: true })
  const reader = reply.body?.getReader()
  let size = 0
  let text = ''
  for (let next = await reader?.read(); next && !next.done; next = await reader!.read()) {
    size += next.value.length
    // Counts bytes: 16,384 still pass, and one more cancels the reading without waiting for the
    // cancel to finish.
    if (size > largestReply) {
      void reader!.cancel()
      throw new Error('Invalid suggestion response')
    }
    text += decoder.decode(next.value, { stream: true })
  }
  return text + decoder.decode()
}

function readPreference({ enabled, generation }: Record<string, unknown>): SuggestionPreference {
  if (typeof enabled !== 'boolean') throw new Error('Suggestion preference unavailable')
  return { enabled, generation: givenCount(generation) }
}

/** One line, as it may go into the field. */
const isLine = (text: string) =>
  !isBlank(text) && countCodePoints(text) <= longestSuggestion && !/[\p{Cc}\u2028\u2029]/u.test(text)

function readSuggestion(reply: Record<string, unknown>): NextMessageSuggestion {
  // A text that is too long or has a line break inside becomes undefined and isn't cut; the other
  // fields stay, so the reason can still be read.
  const text = filledText(reply.suggestion)?.trim()
  return {
    suggestion: text && isLine(text) ? text : undefined,
    createdAt: givenCount(reply.createdAt),
    expiresAt: givenCount(reply.expiresAt),
    generation: givenCount(reply.generation),
    reason: filledText(reply.reason)?.slice(0, longestNote),
  }
}
