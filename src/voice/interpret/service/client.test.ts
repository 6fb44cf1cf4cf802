/*
 * Runs the client against a stubbed fetch and a clock that stands still. Answers are queued before
 * the calls that use them up, in order. The tests look at which addresses and tokens are used, and
 * at what makes an offer or a start fail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { InterpretationStaleError } from './failures.ts'
import type { SessionListener } from './InterpretationSession.ts'
import { createInterpreterClient } from './InterpreterClient.ts'

const request = vi.fn<typeof fetch>()
beforeEach(() => vi.stubGlobal('fetch', request))
afterEach(() => {
  vi.unstubAllGlobals()
  // Also drops queued answers that no request took, which would otherwise reach the next test.
  request.mockReset()
})

const pair = { source: 'zh', target: 'en', mode: 's2t' }
const answer = (body: object, status = 200) => request.mockResolvedValueOnce(Response.json(body, { status }))

function phone() {
  const ctl = {
    account: '',
    username: 'ann',
    token: 'first',
    httpAuth: () => ({ base: 'https://relay.example.org:6868/cn', token: ctl.token }),
    onLinkRestored: () => () => {},
  }
  // A bare event target never says that it is ready, so a session that gets this far stays in its
  // start and keeps the client busy.
  const connect = vi.fn((_: string) => new EventTarget() as WebSocket)
  const openOutput = vi.fn()
  const microphone = async () => ({ stop: () => {} })
  const client = createInterpreterClient(ctl, microphone, { clock: new ManualClock(), connect, openOutput })
  const { signal } = new AbortController()
  const start = () => client.start(pair, {} as SessionListener, { signal, release: signal })
  return { ctl, connect, start, offer: () => client.capabilities(signal) }
}

test('the service is asked at the root of the relay, always with the newest token', async () => {
  const { ctl, connect, start, offer } = phone()
  answer({ pairs: [pair], price: '4' })
  await offer()
  ctl.token = 'second'
  answer({ ticket: 'a b' })
  // Not awaited, since it would never resolve here.
  void start()
  await settled()
  const asked = request.mock.calls.map(([url, init]) => [
    String(url),
    new Headers(init?.headers).get('authorization'),
  ])
  expect(asked).toEqual([
    ['https://relay.example.org:6868/v1/voice/interpretation/capabilities', 'Bearer first'],
    ['https://relay.example.org:6868/v1/voice/interpretation/ticket', 'Bearer second'],
  ])
  // The path /cn is gone, https has become wss, and the space in the ticket is encoded as a plus.
  expect(connect).toHaveBeenCalledWith('wss://relay.example.org:6868/v1/voice/interpretation?ticket=a+b')
  await expect(start()).rejects.toThrow('麦克风正在使用，请稍后重试。')
})

test('somebody else has to ask for an offer of their own', async () => {
  const { ctl, start, offer } = phone()
  await expect(start()).rejects.toThrow(InterpretationStaleError)
  answer({ pairs: [pair], price: '4' })
  await offer()
  // Unlike the new token in the test above, a new name makes the remembered sign-in stale.
  ctl.username = 'ben'
  await expect(start()).rejects.toThrow(InterpretationStaleError)
})

// The last row succeeds as a request, but without a price readCapabilities returns nothing.
test.each([
  [503, { error: '维护中' }, '同传服务暂不可用 (HTTP 503) · 维护中'],
  [500, { error: 1 }, '同传服务暂不可用 (HTTP 500)'],
  [200, { pairs: [] }, '无法获取同传报价。'],
])('an answer with status %i that offers nothing: %j', async (status, body, message) => {
  answer(body, status)
  await expect(phone().offer()).rejects.toThrow(message)
})
