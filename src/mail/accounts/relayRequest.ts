import type { Clock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { parseUrl } from '#shared/text/links.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { isNoReply } from './errors.ts'

/** What the clients of the relay's mail services reach it with. */
export interface Line {
  fetch: typeof fetch
  clock: Clock
}

export interface Reply {
  status: number
  ok: boolean
  text: string
}

const limitMs = 20_000

/** The whole reply to a request; fails when there is none in time. */
export const replyTo = ({ fetch, clock }: Line, url: string, init: RequestInit): Promise<Reply> =>
  timedRequest(clock, limitMs, async (signal) => {
    const response = await fetch(url, { ...init, cache: 'no-store', signal })
    return { status: response.status, ok: response.ok, text: await response.text() }
  })

/** Sends the very same request again when the line broke; nobody waits twice for a relay that is silent. */
export async function repeatedOnce<Answer>(clock: Clock, ask: () => Promise<Answer>): Promise<Answer> {
  const begun = clock.now()
  try {
    return await ask()
  } catch (error) {
    if (!isNoReply(error) || clock.now() - begun >= limitMs) throw error
    return ask()
  }
}

/** Why mail secrets don't go to an address: it is none, it isn't encrypted, or it says more than where the relay is. */
export function addressProblem(base: string): 'invalid' | 'insecure' | 'overfull' | undefined {
  const url = parseUrl(base)
  if (!url) return 'invalid'
  const isLocal = ['localhost', '127.0.0.1', '[::1]'].includes(url.hostname)
  if (url.protocol !== 'https:' && !(url.protocol === 'http:' && isLocal)) return 'insecure'
  return url.username || url.password || url.search || url.hash ? 'overfull' : undefined
}

export const withoutSlashes = (base: string) => withoutEnding(base.trim(), '/')
