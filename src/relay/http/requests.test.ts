/*
 * Pins down what account and office requests send and what they make of each kind of reply. The
 * global `fetch` is replaced by one mock, which is reset before each test; `answer` and
 * `neverAnswer` set how it behaves, and the assertions read either the returned result or the
 * arguments of the last call. Real timers and the Chinese default language are put back after each
 * test, because both are shared by the whole module.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onIdentityRequired } from './identityRequired.ts'
import { setRequestLanguage } from './requestLanguage.ts'
import { accountRelayKey, accountRequest, oaRequest } from './requests.ts'

/**
 * The spaces and the capital letter are there for the last test, which expects the key to hold the
 * plain "ann".
 */
const ctl = {
  username: ' Ann ',
  account: 'account-1',
  httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
}
const signedOut = { httpAuth: () => null }
const request = vi.fn<typeof fetch>()

beforeEach(() => {
  request.mockReset()
  vi.stubGlobal('fetch', request)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  setRequestLanguage({ locale: () => 'zh', tr: (text) => text })
})

/**
 * Each call gets a new Response, since a body can be read only once and some tests ask more than
 * once.
 */
const answer = (body: string | object, status = 200) =>
  request.mockImplementation(
    async () => new Response(typeof body === 'string' ? body : JSON.stringify(body), { status }),
  )

/** Like the platform: never answers, and fails with the reason of its signal. */
const neverAnswer = () =>
  request.mockImplementation(
    (_, options) =>
      new Promise((_, reject) => {
        // The signal's own reason is passed on, so a time limit arrives as the "TimeoutError" that
        // `isTimeout` looks for.
        const { signal } = options ?? {}
        signal?.addEventListener('abort', () => reject(signal.reason))
      }),
  )

test('an account request says who asks and in which language', async () => {
  answer({ done: true })
  expect(await accountRequest(ctl, 'POST', '/account/x', { a: 1 })).toEqual({
    ok: true,
    status: 200,
    body: { done: true },
  })
  const [url, options] = request.mock.lastCall!
  expect(url).toBe('https://relay.example.org/account/x')
  expect(options).toMatchObject({ method: 'POST', body: '{"a":1}', cache: 'no-store' })
  expect(options?.headers).toEqual({
    authorization: 'Bearer token',
    'accept-language': 'zh-CN',
    'content-type': 'application/json',
  })
  // Without a body there is no content type, and an anonymous request carries no token although
  // the controller has one.
  await accountRequest(ctl, 'GET', '/account/x', undefined, { lang: 'en', anonymous: true, hints: true })
  expect(request.mock.lastCall?.[1]?.headers).toEqual({
    'accept-language': 'en',
    'x-tovra-hints': expect.stringContaining('pf=web'),
  })
})

// An empty outer code gives way to the inner one, and a blank message to the status: the third row
// ends as `inner` with "HTTP 400". With status 200, anything but a JSON object is a failure as
// well.
test.each([
  ['{"code":"taken","error":"Taken","resendAt":5}', 409, { code: 'taken', error: 'Taken', resendAt: 5 }],
  [
    '{"error":{"code":"password_changed","message":"Again"}}',
    401,
    { code: 'password_changed', error: 'Again' },
  ],
  ['{"code":"","error":{"code":"inner","message":" "}}', 400, { code: 'inner', error: 'HTTP 400' }],
  ['<html>', 500, { code: 'http_500', error: 'HTTP 500 (not JSON)', body: {} }],
  ['', 404, { code: 'http_404', error: 'HTTP 404', body: {} }],
  ['', 200, { code: 'bad_response', error: '服务器的回复看不懂：HTTP 200 (not a JSON object)' }],
  ['<html>', 200, { code: 'bad_response', error: '服务器的回复看不懂：HTTP 200 (not JSON)' }],
])('%s with status %i is a failure', async (body, status, failure) => {
  answer(body, status)
  expect(await accountRequest(ctl, 'GET', '/x')).toMatchObject({ ok: false, status, ...failure })
})

test('without an answer the user reads why', async () => {
  const english: Record<string, string> = { '连不上服务器：{cause}': "Couldn't reach the server: {cause}" }
  setRequestLanguage({ locale: () => 'en', tr: (text) => english[text] ?? text })
  // `$&` has a special meaning in a replacement string; the user must read it unchanged.
  request.mockRejectedValue(new TypeError('$& failed'))
  expect(await accountRequest(ctl, 'GET', '/x')).toEqual({
    ok: false,
    code: 'network',
    error: "Couldn't reach the server: $& failed",
  })
  // The table above has no entry for this text, so it comes back in Chinese.
  expect(await accountRequest(signedOut, 'GET', '/x')).toEqual({
    ok: false,
    code: 'not_signed_in',
    error: '请先登录',
  })
  // Only the first request got as far as `fetch`; without a sign-in nothing is sent.
  expect(request).toHaveBeenCalledTimes(1)
})

test.each([
  [undefined, 20_000],
  [400, 400],
])('with the limit %s it is given up', async (timeoutMs, ms) => {
  // Fake timers have to be in place before the requests start, because each one sets its limit
  // right away.
  vi.useFakeTimers()
  neverAnswer()
  const options = timeoutMs ? { timeoutMs } : {}
  // Both are started before time moves, so that one step of the clock ends them together.
  const results = [accountRequest, oaRequest].map((ask) => ask(ctl, 'GET', '/x', undefined, options))
  await vi.advanceTimersByTimeAsync(ms)
  expect(await Promise.all(results)).toMatchObject([
    { code: 'network', error: '连不上服务器：请求超时' },
    { error: '网络错误: 请求超时' },
  ])
})

test('the demand for a phone number is told to the whole app', async () => {
  vi.stubGlobal('window', new EventTarget())
  const heard = vi.fn()
  const stop = onIdentityRequired(heard)
  answer({ code: 'phone_binding_required', error: 'Bind first', action: '/account/phone' }, 451)
  expect(await accountRequest(ctl, 'GET', '/x')).toMatchObject({
    code: 'phone_binding_required',
    error: 'Bind first',
  })
  expect(await oaRequest(ctl, 'GET', '/x')).toEqual({ error: 'Bind first', status: 451 })
  const detail = { code: 'phone_binding_required', message: 'Bind first', action: '/account/phone' }
  expect(heard.mock.calls).toEqual([[{ ...detail, source: 'account' }], [{ ...detail, source: 'oa' }]])
  stop()
  await accountRequest(ctl, 'GET', '/x')
  // The relay made its demand a third time, but the listener was gone by then.
  expect(heard).toHaveBeenCalledTimes(2)
})

const unreadable = '服务器的回复看不懂：HTTP 200 (not JSON)'

// A change may be answered with a bare "OK" or with nothing, while a GET needs JSON. `false` is
// valid JSON, yet it is handed on as an empty object. A web page counts as a failure for a POST
// too, and its result carries no status.
test.each([
  ['POST', '{"a":1}', 200, { ok: { a: 1 } }],
  ['GET', '[]', 200, { ok: [] }],
  ['POST', '', 204, { ok: {} }],
  ['POST', 'OK', 200, { ok: {} }],
  ['DELETE', 'false', 200, { ok: {} }],
  ['GET', 'OK', 200, { error: unreadable, status: 200 }],
  ['POST', '\n<html>', 200, { error: unreadable }],
  ['POST', '{"error":"No"}', 403, { error: 'No', status: 403 }],
  ['POST', '{"error":{}}', 500, { error: 'HTTP 500', status: 500 }],
])('an office %s that brings %s with status %i', async (method, body, status, result) => {
  // A Response with status 204 must have a null body; even an empty string makes the constructor
  // throw.
  request.mockResolvedValue(new Response(body || null, { status }))
  expect(await oaRequest(ctl, method, '/x')).toEqual(result)
})

test('an office request without an answer', async () => {
  request.mockRejectedValue(new TypeError('fetch failed'))
  expect(await oaRequest(ctl, 'GET', '/x')).toEqual({ error: '网络错误: fetch failed' })
  expect(await oaRequest(signedOut, 'GET', '/x')).toEqual({ error: '请先登录' })
})

test('an operation belongs to a user on a relay', () => {
  expect(accountRelayKey(ctl)).toBe('["ann","https://relay.example.org"]')
  // Without a user name the account id takes its place, and without a sign-in the relay is an
  // empty string.
  expect(accountRelayKey({ username: '', account: 'A1', ...signedOut })).toBe('["a1",""]')
})
