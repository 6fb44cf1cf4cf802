import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { AiConsentDeclinedError } from '#shared/account/AiConsentStore.ts'
import { Recaps } from './Recaps.ts'
import { type AiRecapResult, requestAiRecap } from './requestAiRecap.ts'

const clock = new ManualClock()
const relay = vi.fn<typeof fetch>()
const ensureConsent = vi.fn(async () => {})
const ask = (token: string | null = 't1') =>
  requestAiRecap(() => (token ? { base: 'https://relay.example.org', token } : null), 'g:1', 119, {
    clock,
    ensureConsent,
    fetch: relay,
  })

beforeEach(() => {
  relay.mockReset()
  ensureConsent.mockReset()
})

test.each<[number, string, AiRecapResult]>([
  [200, '{"text":" - 改到三点 ","count":200,"omitted":35}', { text: '- 改到三点', count: 200, omitted: 35 }],
  [200, '{"text":"好","count":"12"}', { text: '好' }],
  [200, '{"text":"   "}', { error: '模型没有产出' }],
  [200, 'null', { error: '模型没有产出' }],
  [404, '<html>', { error: '服务器暂不支持 AI 速览(中继还没更新)' }],
  [404, '{"code":"conversation_unknown","error":"会话不存在"}', { error: '会话不存在' }],
  [502, '', { error: 'HTTP 502' }],
])('%i %s', async (status, body, result) => {
  relay.mockResolvedValue(new Response(body, { status }))
  expect(await ask()).toEqual(result)
  expect(JSON.parse(String(relay.mock.calls[0]![1]!.body))).toEqual({ conv: 'g:1', sinceSeq: 119 })
})

test('a relay that doesn’t answer is given up, a missing network told', async () => {
  relay.mockImplementationOnce((_, init) => {
    const { signal } = init!
    return new Promise((_resolve, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))
  })
  const late = ask()
  await vi.waitFor(() => expect(relay).toHaveBeenCalled())
  await clock.advance(90_000)
  expect(await late).toEqual({ error: 'AI 速览超时,请稍后再试' })
  relay.mockRejectedValue(new TypeError('Failed to fetch'))
  expect(await ask()).toEqual({ error: '网络错误: Failed to fetch' })
})

test('nothing leaves the phone without a sign-in or the user’s agreement', async () => {
  expect(await ask(null)).toEqual({ error: '请先登录' })
  ensureConsent.mockRejectedValueOnce(new AiConsentDeclinedError('no'))
  expect(await ask()).toEqual({ declined: true })
  ensureConsent.mockRejectedValueOnce(new Error('同意卡打不开'))
  expect(await ask()).toEqual({ error: '同意卡打不开' })
  expect(relay).not.toHaveBeenCalled()
})

function recapsOf(result: Promise<AiRecapResult>) {
  const user = { chat: 'g:1', isSignedIn: true }
  const told: string[] = []
  const request = vi.fn(() => result)
  const recaps = new Recaps({
    request,
    openChat: () => user.chat,
    isCurrent: () => user.isSignedIn,
    tell: (text) => told.push(text),
  })
  return { recaps, request, told, user }
}

const unread = { conv: 'g:1', seq: 120, title: '产品周会' }

test('one recap runs at a time, and waits in the chat that it is about', async () => {
  const { recaps, request, user } = recapsOf(Promise.resolve({ text: '改到三点' }))
  const running = recaps.runAiRecap(unread)
  void recaps.runAiRecap({ ...unread, conv: 'g:2' })
  expect(recaps.snapshot().busy).toBe('g:1')
  user.chat = 'g:2'
  await running
  expect(request.mock.calls).toEqual([['g:1', 119]])
  expect(recaps.snapshot()).toEqual({ busy: undefined, card: { conv: 'g:1', text: '改到三点' } })
  recaps.close()
  expect(recaps.snapshot().card).toBeUndefined()
})

test.each([
  ['g:1', ['超时']],
  ['g:2', ['产品周会: 超时']],
])('a failure told in %s says which chat it is about', async (chat, texts) => {
  const { recaps, told, user } = recapsOf(Promise.resolve({ error: '超时' }))
  user.chat = chat
  await recaps.runAiRecap(unread)
  expect([told, recaps.snapshot()]).toEqual([texts, { busy: undefined, card: undefined }])
})

test('whoever has signed out gets nothing', async () => {
  const { recaps, told, user } = recapsOf(Promise.resolve({ text: '改到三点' }))
  user.isSignedIn = false
  await recaps.runAiRecap(unread)
  expect([told, recaps.snapshot().card]).toEqual([[], undefined])
})
