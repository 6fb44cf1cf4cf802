/*
 * Checks how a relay's sign-in configuration is fetched and what that reveals about client hints.
 * The helper `ask` plays a relay with a queue of answers and adds the number of requests to the
 * result. Failures must leave the default configuration together with an error text.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { defaultSignInConfig } from '#shared/account/loginConfig.ts'
import { fetchLoginConfig } from './loginConfig.ts'

const config = {
  region: 'other',
  presentation: 'overseas',
  methods: { password: true, phone: false, google: true },
  phoneCountries: [],
}
const hints = { 'x-tovra-hints': 'pf=web' }
const unreachable = () => Promise.reject(new TypeError('fetch failed'))
const served = async () => Response.json(config)

/** Asks a relay that answers in turn; gives the result and the number of requests. */
async function ask(headers: Record<string, string>, ...answers: (() => Promise<Response>)[]) {
  // Each request takes the next answer, so a test lists exactly as many as it expects requests.
  const request = vi.fn<typeof fetch>(() => answers.shift()!())
  // The spaces, the wss scheme and the last slash are there on purpose: the line below expects a
  // clean https address.
  const result = await fetchLoginConfig(' wss://relay.example.org/ ', request, () => headers)
  expect(request.mock.calls[0]?.[0]).toBe('https://relay.example.org/auth/login/config')
  return { ...result, requests: request.mock.calls.length }
}

test('a relay that answers has taken the hints that went along', async () => {
  expect(await ask(hints, served)).toMatchObject({
    source: 'server',
    presentation: 'overseas',
    hintsAccepted: true,
  })
  // Without hint headers there was nothing to accept, though the relay did answer.
  expect(await ask({}, served)).toMatchObject({ source: 'server', hintsAccepted: false })
})

test('a relay that can only be reached without hints has refused them', async () => {
  // The first try, with hints, gets no reply and the second, without them, does: that counts as a
  // refusal of the hints.
  expect(await ask(hints, unreachable, served)).toMatchObject({
    source: 'server',
    hintsAccepted: false,
    hintsRejected: true,
    requests: 2,
  })
})

test.each([
  ['a failed status', hints, [async () => new Response('', { status: 502 })], 'HTTP 502'],
  ['a page instead of an answer', hints, [async () => new Response('<html>')], /^HTTP 200 \(.+\)$/],
  ['no way there', {}, [unreachable], 'fetch failed'],
  ['no way there, with or without hints', hints, [unreachable, unreachable], 'fetch failed'],
])('%s leaves the default', async (_, headers, answers, error) => {
  // A 502 or a page is a reply, so one request is enough even with hints; a second follows only
  // when a try with hints gets none.
  const requests = answers.length
  expect(await ask(headers, ...answers)).toEqual({
    ...defaultSignInConfig,
    error: expect.stringMatching(error),
    requests,
  })
})

test('a relay that stays silent is given eight seconds', async () => {
  const clock = new ManualClock()
  const silent: typeof fetch = (_, options) =>
    new Promise((_, reject) => options?.signal?.addEventListener('abort', () => reject(new Error('aborted'))))
  const result = fetchLoginConfig('https://relay.example.org', silent, () => hints, clock)
  // Hints go along here too, yet the result is there after 8 s in all: no second full wait follows
  // the timeout.
  await clock.advance(8000)
  expect(await result).toEqual({ ...defaultSignInConfig, error: '请求超时' })
})
