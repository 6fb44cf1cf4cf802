import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiAccess } from './ApiAccess.ts'
import { apiKeyCopyText } from './apiKeyText.ts'
import { apiProbeErrorText, probeColleagueApi } from './probeColleagueApi.ts'

const request = vi.fn<typeof fetch>()
const answer = (body: unknown, status = 200) =>
  request.mockImplementationOnce(
    async () => new Response(typeof body === 'string' ? body : JSON.stringify(body), { status }),
  )

beforeEach(() => vi.stubGlobal('fetch', request))
afterEach(() => vi.unstubAllGlobals())

const ctl = { httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }) }
const says = (content: unknown) => ({ choices: [{ message: { content } }] })
const probe = () => probeColleagueApi('sk', 'mia', new AbortController())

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
  const abort = new AbortController()
  request.mockImplementationOnce(async () => {
    abort.abort()
    throw new DOMException('Aborted', 'AbortError')
  })
  expect(await probeColleagueApi('sk', 'mia', abort)).toBeUndefined()
  request.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const failed = await probe()
  expect(failed?.kind === 'network' && apiProbeErrorText(failed)).toMatch(
    /^连不上 https?:.*：Failed to fetch$/,
  )
  expect(apiProbeErrorText({ kind: 'http', status: 402, message: 'no', code: 'quota' })).toBe(
    'no（HTTP 402 · quota）',
  )
})

test('a key is made, shown and revoked', async () => {
  const access = new ApiAccess(ctl, 'mia')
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

test('after a change without an answer the state is read anew, and doubted when that fails too', async () => {
  const access = new ApiAccess(ctl, 'mia')
  answer({}, 500)
  answer({ key: { createdAt: 5 }, secret: 'sk-2' })
  await access.create()
  expect(access.snapshot()).toMatchObject({ error: 'HTTP 500', secret: 'sk-2', uncertain: false })
  answer({}, 500)
  answer({}, 500)
  await access.create()
  expect(access.snapshot()).toMatchObject({ secret: 'sk-2', uncertain: true })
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
  const text = apiKeyCopyText({ name: 'Mia', model: "it's", secret: 'sk' }, (chinese) => chinese)
  expect(text).toContain(String.raw`{"model":"it'\''s"`)
  expect(text).toContain(`{"model":"it''s"`)
  expect(text.match(/[①②③④]/g)).toHaveLength(4)
})
