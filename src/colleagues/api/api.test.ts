/*
 * Checks the test question, the key's life in ApiAccess and the text for copying, with fetch
 * replaced by one mock. Replies are queued and handed out in the order of the requests, so each
 * test has to queue them in the order in which its calls will ask. The fake ctl is always signed
 * in, and its restored link is played by telling the shared listeners.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { ApiAccess } from './ApiAccess.ts'
import { apiKeyCopyText } from './apiKeyText.ts'
import { apiProbeErrorText, probeColleagueApi } from './probeColleagueApi.ts'

/**
 * Shared by all tests here. Restoring the globals doesn't empty its queue, so a test should use up
 * the replies it queues.
 */
const request = vi.fn<typeof fetch>()
/**
 * A string is sent as it stands, which makes it possible to answer with something that isn't JSON;
 * anything else is turned into JSON.
 */
const answer = (body: unknown, status = 200) =>
  request.mockImplementationOnce(
    async () => new Response(typeof body === 'string' ? body : JSON.stringify(body), { status }),
  )

beforeEach(() => vi.stubGlobal('fetch', request))
afterEach(() => vi.unstubAllGlobals())

/**
 * Plays the link to the relay: ApiAccess registers through onLinkRestored, and tell() says that
 * the link is back.
 */
const links = new Listeners()
const ctl = {
  account: 'ann',
  username: 'ann',
  httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
  onLinkRestored: links.add,
}
const says = (content: unknown) => ({ choices: [{ message: { content } }] })
/**
 * Takes a new controller each time, because one that has been aborted stays so.
 */
const probe = () => probeColleagueApi('sk', 'mia', new AbortController())

// The long answer has 301 characters once its spaces are trimmed, one more than is kept, so it is
// cut to 300 and marked. In the last case the raw reply is cut to 200: the 3 characters of <b> and
// 197 of the x. Only the listed properties are compared, so the measured seconds don't matter.
test.each([
  [
    'a long answer',
    says(` ${'字'.repeat(301)} `),
    200,
    { kind: 'ok', text: '字'.repeat(300), truncated: true },
  ],
  ['an empty one', says(''), 200, { kind: 'ok', text: '', truncated: false }],
  [
    'a refusal',
    { error: { message: ' no ', code: 'quota' } },
    402,
    { status: 402, message: 'no', code: 'quota' },
  ],
  ['a plain refusal', { error: 'gone' }, 410, { message: 'gone', code: '' }],
  [
    'an answer of another kind',
    `<b>${'x'.repeat(300)}`,
    200,
    { message: `回包不是 OpenAI 格式的回答：<b>${'x'.repeat(197)}` },
  ],
])('%s is told', async (_, body, status, expected) => {
  answer(body, status)
  expect(await probe()).toMatchObject(expected)
})

test('a question that was broken off tells nothing, a link that fails says where', async () => {
  // The first request aborts the caller's own controller before it throws, which makes the failure
  // count as broken off. The second fails while its signal is still live and so is told as a
  // network error.
  const abort = new AbortController()
  request.mockImplementationOnce(async () => {
    abort.abort()
    throw new DOMException('Aborted', 'AbortError')
  })
  expect(await probeColleagueApi('sk', 'mia', abort)).toBeUndefined()
  request.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const failed = await probe()
  // The comparison narrows the type for apiProbeErrorText. With another kind the value would be
  // false and the match would fail, so the kind is checked as well.
  expect(failed?.kind === 'network' && apiProbeErrorText(failed)).toMatch(
    /^连不上 https?:.*：Failed to fetch$/,
  )
  expect(apiProbeErrorText({ kind: 'http', status: 402, message: 'no', code: 'quota' })).toBe(
    'no（HTTP 402 · quota）',
  )
})

/** Keeps the next request waiting until it is broken off. */
const neverAnswer = () =>
  request.mockImplementationOnce(
    (_, init) =>
      new Promise((_, reject) => {
        // The mock has to reject by itself on abort, as the real fetch does; otherwise the promise
        // would stay open for good.
        init?.signal?.addEventListener('abort', () => reject(new DOMException('Aborted', 'AbortError')))
      }),
  )

test('a colleague who says nothing for two minutes is waited for no longer', async () => {
  // The fake timers must be in place before the question starts, or its time limit would run on
  // the real clock. The 120 seconds advanced here are exactly that limit.
  vi.useFakeTimers()
  neverAnswer()
  const probing = probe()
  await vi.advanceTimersByTimeAsync(120_000)
  vi.useRealTimers()
  expect(await probing).toEqual({ kind: 'timeout' })
})

test('a key that was replaced meanwhile says nothing of the new one, and two taps make one key', async () => {
  const access = new ApiAccess(ctl, 'mia')
  answer({ key: { createdAt: 5 }, secret: 'sk-1' })
  await access.load()
  neverAnswer()
  const probing = access.probe()
  // Forgets the requests made so far, so that the count below is that of the two taps alone.
  request.mockClear()
  answer({ key: { createdAt: 6 }, secret: 'sk-2' })
  // The request of the probe settles only on abort, so waiting for it here also proves that making
  // a new key breaks it off.
  await Promise.all([access.create(), access.create(), probing])
  expect(request).toHaveBeenCalledTimes(1)
  expect(access.snapshot()).toMatchObject({ secret: 'sk-2', probe: undefined })
})

test('a key is made, shown and revoked', async () => {
  const access = new ApiAccess(ctl, 'mia')
  // No key is a state that was read successfully: loaded is true, the secret is empty, and the
  // model falls back to the colleague's id.
  answer({ key: null })
  await access.load()
  expect(access.snapshot()).toMatchObject({ loaded: true, model: 'mia', secret: '' })
  answer({ key: { createdAt: 5 }, secret: 'sk-1', model: 'mia-2', name: ' 小满 ' })
  await access.create()
  expect(access.snapshot()).toMatchObject({ secret: 'sk-1', model: 'mia-2', name: '小满', busy: false })
  answer({})
  await access.revoke()
  expect(access.snapshot()).toMatchObject({ secret: '', key: undefined })
})

// The replies go in pairs, first for the change and then for reading the state. A new secret found
// after a failed creation counts as success and clears the error. A key still there after a failed
// revocation leaves the error but no doubt. When both fail, the old secret stays on show and is
// marked uncertain.
test('after a change without an answer the state is read anew, and doubted when that fails too', async () => {
  const access = new ApiAccess(ctl, 'mia')
  answer({}, 500)
  answer({ key: { createdAt: 5 }, secret: 'sk-2' })
  await access.create()
  expect(access.snapshot()).toMatchObject({ error: '', secret: 'sk-2', uncertain: false })
  answer({}, 500)
  answer({ key: { createdAt: 5 }, secret: 'sk-2' })
  await access.revoke()
  expect(access.snapshot()).toMatchObject({ error: 'HTTP 500', secret: 'sk-2', uncertain: false })
  answer({}, 500)
  answer({}, 500)
  await access.create()
  expect(access.snapshot()).toMatchObject({ error: 'HTTP 500', secret: 'sk-2', uncertain: true })
})

test('whether a key was revoked is known again as soon as the relay is back', async () => {
  const clock = new ManualClock()
  const access = new ApiAccess(ctl, 'mia', { clock, isHidden: () => false, onSeen: () => () => {} })
  // Plays an open sheet, which subscribes in the same way through useStore.
  access.subscribe(() => {})
  request.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await access.load()
  answer({ key: { createdAt: 5 }, secret: 'sk' })
  links.tell()
  // tell() returns before the state has been read, hence the waiting.
  await vi.waitFor(() => expect(access.snapshot()).toMatchObject({ loaded: true, secret: 'sk', error: '' }))
  // A standing answer, unlike the queued ones: both the revocation and the reading after it fail,
  // which leaves the outcome open. The reply queued further down still goes before it.
  request.mockRejectedValue(new TypeError('Failed to fetch'))
  await access.revoke()
  expect(access.snapshot()).toMatchObject({ secret: 'sk', uncertain: true, busy: false })
  answer({ key: null })
  await clock.advance(10_000)
  await vi.waitFor(() => expect(access.snapshot()).toMatchObject({ secret: '', uncertain: false, error: '' }))
  expect(access.snapshot().key).toBeUndefined()
})

test('a key that was tried is no longer unused, and a time that no calendar has breaks nothing', async () => {
  const access = new ApiAccess(ctl, 'mia')
  // A Date reaches to 8.64e15 milliseconds at most, and formatting a larger number throws. Such a
  // time is therefore dropped on reading, which leaves the key as an empty object that still
  // counts as a key.
  answer({ key: { createdAt: 1e300 }, secret: 'sk' })
  await access.load()
  expect(access.snapshot().key).toEqual({})
  answer(says('我是小满'))
  await access.probe()
  expect(access.snapshot().key?.lastUsedAt).toBeGreaterThan(0)
})

test('a relay that is too old says so', async () => {
  const access = new ApiAccess(ctl, 'mia')
  answer('', 404)
  await access.load()
  expect(access.snapshot()).toMatchObject({
    loading: false,
    loaded: false,
    error: expect.stringMatching(/先更新中继服务/),
  })
})

test('the examples survive a quotation mark in the model', () => {
  // The translator returns its input, so the text can be checked in its source language. The same
  // apostrophe needs two spellings, one for each kind of shell.
  const text = apiKeyCopyText({ name: 'Mia', model: "it's", secret: 'sk' }, (chinese) => chinese)
  expect(text).toContain(String.raw`{"model":"it'\''s"`)
  expect(text).toContain(`{"model":"it''s"`)
  expect(text.match(/[①②③④]/g)).toHaveLength(4)
})
