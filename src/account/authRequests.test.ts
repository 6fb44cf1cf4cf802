/*
 * Checks what becomes of a relay's replies without a network. The first table hands authPost a
 * fetch of its own, the second replaces the global fetch under two exported calls, and the last
 * gives parseChallenge a fixed clock.
 */
import { expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { parseChallenge } from './authReplies.ts'
import { authPost, completePhoneSignUp, verifyPhoneCode } from './authRequests.ts'

/**
 * Makes a new Response for each call, since a body can be read only once and one test sends two
 * requests. A string goes out unencoded, so a row can send a page that isn't JSON.
 */
const answer = (status: number, body: unknown) => async () =>
  new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })

test.each([
  ['a refusal in its own words', 400, { error: { code: 'taken', message: 'Taken' } }, 'taken', 'Taken'],
  ['one without words', 400, { error: ' ' }, 'http_400', 'HTTP 400'],
  ['a list in place of an object', 200, [], 'bad_response', /HTTP 200 \(not a JSON object\)/],
  ['a page in place of an object', 200, '<html>', 'bad_response', /HTTP 200 \(not JSON\)/],
])('a sign-in request reports %s', async (_, status, body, code, error) => {
  setLocale('zh')
  const reply = await authPost('wss://relay.test', '/x', {}, { fetchImpl: answer(status, body) })
  expect(reply).toMatchObject({ ok: false, code, error: expect.stringMatching(error) })
})

test.each([
  ['no token', { kind: 'authenticated' }, 'bad_response'],
  ['a web page that goes on', { kind: 'authenticated', next: '/x' }, 'server_outdated'],
  ['no pending phone', { kind: 'binding-required' }, 'bad_response'],
  ['an unknown kind', { kind: 'other' }, 'bad_response'],
])('a sign-in with %s is no success', async (_, body, code) => {
  // Neither call below takes a fetchImpl, so the global one has to be replaced.
  vi.stubGlobal('fetch', answer(200, body))
  const request = { mode: 'link', pending: 'p', username: 'u', password: 'x', completionId: 'c' } as const
  expect(await verifyPhoneCode('wss://relay.test', { challenge: 'c', code: '1' })).toMatchObject({ code })
  expect(await completePhoneSignUp('wss://relay.test', request)).toMatchObject({ ok: false })
  vi.unstubAllGlobals()
})

// The numbers are the relay's time less the phone's: 30 s is kept, 780 s is cut to 60 s, and -660
// s, already past, becomes the full 60 s.
test.each([
  ['agrees with the relay’s', 30_000, 30_000],
  ['is 12 minutes slow', 780_000, 60_000],
  ['is 12 minutes fast', -660_000, 60_000],
])('the next code waits no longer than a minute by a clock that %s', (_, named, waits) => {
  const now = 1_000_000
  const reply = parseChallenge(200, { challenge: 'c', resendAt: now + named, expiresAt: now - 1 }, now)
  expect(reply).toMatchObject({ challenge: { resendAt: now + waits, expiresAt: now + 600_000 } })
})
