/*
 * Checks signing in, registering and signing out against fake fetch functions. Login gets its fake
 * as an argument, while endSignIn uses the global fetch, which is stubbed for it. A clock moved by
 * hand covers the time limit and the repeated tries.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { endSignIn, login } from './login.ts'

const credentials = { url: 'wss://relay.example.org', username: 'ann', password: 'secret', register: false }

/**
 * Gives a fetch that answers with `body`, a string as it stands and anything else as JSON, and
 * notes the last request in `asked`.
 */
function answering(body: unknown, status = 200) {
  const asked: { url?: string; body?: unknown; headers?: unknown } = {}
  const request = async (url: unknown, init?: RequestInit) => {
    Object.assign(asked, { url, headers: init?.headers, body: JSON.parse(String(init?.body)) })
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })
  }
  return { asked, request: request as typeof fetch }
}

test('a sign-in sends what was given and brings the token', async () => {
  const { asked, request } = answering({ token: 't', username: 'Ann', identity: 'nonsense' })
  // The empty `lang` must be missing from the body sent, and the unreadable identity from the
  // result.
  const result = await login({ ...credentials, consentVersion: '3', lang: '' }, { 'x-hint': 'a' }, request)
  expect(result).toEqual({ token: 't', username: 'Ann', status: 200 })
  expect(asked).toEqual({
    url: 'https://relay.example.org/login',
    headers: { 'content-type': 'application/json', 'x-hint': 'a' },
    body: { username: 'ann', password: 'secret', consentVersion: '3' },
  })
})

test('registering has an address of its own', async () => {
  const { asked, request } = answering({ token: 't' })
  await login({ ...credentials, register: true }, {}, request)
  expect(asked.url).toBe('https://relay.example.org/register')
})

// A 200 without a token is a failure that keeps its status, but a page with 200 has none, as it
// isn't the relay's answer. A nested code is found even beside an outer code that is no string,
// and a blank message gives way to the status.
test.each([
  [{}, 200, { error: 'HTTP 200 (no token)', status: 200 }],
  ['', 200, { error: 'HTTP 200 (no token)', status: 200 }],
  ['<html>', 502, { error: 'HTTP 502', status: 502 }],
  ['<html>', 200, { error: 'HTTP 200 (not JSON)' }],
  [
    { error: '密码错误', code: 'bad_password' },
    401,
    { error: '密码错误', code: 'bad_password', status: 401 },
  ],
  [{ error: { message: 'no', code: 'x' } }, 401, { error: 'no', code: 'x', status: 401 }],
  [{ error: { message: 'no', code: 'x' }, code: 7 }, 401, { error: 'no', code: 'x', status: 401 }],
  [{ error: ' ', code: '' }, 500, { error: 'HTTP 500', status: 500 }],
])('%j with %i', async (body, status, expected) => {
  expect(await login(credentials, {}, answering(body, status).request)).toEqual(expected)
})

test('an answer that breaks off is none', async () => {
  // The status 200 has arrived by the time the body breaks, yet the result doesn't mention it.
  const body = new ReadableStream({ start: (stream) => stream.error(new TypeError('network error')) })
  expect(await login(credentials, {}, async () => new Response(body))).toEqual({ error: 'network error' })
})

test.each([
  [new TypeError('Failed to fetch'), 'Failed to fetch'],
  [new Error(''), '无法连接中继服务'],
])('no reply at all: %s', async (failure, error) => {
  const failing = (async () => {
    throw failure
  }) as typeof fetch
  expect(await login(credentials, {}, failing)).toEqual({ error })
})

test('an answer that never comes is awaited for twenty seconds', async () => {
  const clock = new ManualClock()
  // Rejects without a reason, so the text about the timeout can't stem from the error of this
  // fetch.
  const silent = ((_, init) =>
    new Promise((_, reject) => init?.signal?.addEventListener('abort', () => reject()))) as typeof fetch
  const result = login(credentials, {}, silent, clock)
  await clock.advance(20_000)
  expect(await result).toEqual({ error: '请求超时' })
})

test('a sign-in that ends without a network is ended once the relay can be reached', async () => {
  const clock = new ManualClock()
  // A thrown error and a 502 both lead to another try; the plain Response has status 200 and ends
  // them.
  const replies = [new Error('offline'), new Response(null, { status: 502 }), new Response()]
  const ask = vi.fn(async () => {
    const reply = replies.shift()
    if (reply instanceof Error) throw reply
    return reply
  })
  vi.stubGlobal('fetch', ask)
  endSignIn('wss://relay.example.org', 't', clock)
  // The tries wait 5 s and then 10 s, so all three fit easily into two minutes.
  await clock.advance(120_000)
  // Nothing pending means that neither another try nor a time limit is left in the clock.
  expect([ask.mock.calls.length, clock.pending]).toEqual([3, 0])
  vi.unstubAllGlobals()
})
