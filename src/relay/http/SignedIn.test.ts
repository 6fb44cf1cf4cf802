/*
 * Tests how long a sign-in lasts and what its requests answer. A fake controller changes its relay
 * and token by hand, endGeneration plays the signing out, and a stubbed global fetch plays the
 * relay. The first tests follow the relay being found, lost and found again; the later ones cover
 * tokens, late answers, refusals, time limits and giving up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Listeners } from '#shared/Listeners.ts'
import { guardedJsonRequest } from './guardedJsonRequest.ts'
import { perSignIn } from './perSignIn.ts'
import { relayNodes } from './relayNodes.ts'
import { signedInTo } from './SignedIn.ts'
import { endGeneration } from './signIn.ts'

/**
 * Two addresses of the same service; the replacement turns ws into http and wss into https.
 */
const [oneRegion, otherRegion] = relayNodes.map(({ ws }) => ws.replace(/^ws/, 'http'))

/**
 * Setting base directly changes what httpAuth gives without telling anybody, while connect also
 * tells the status listeners. The tests need both ways.
 */
function phone(base?: string) {
  const status = new Listeners()
  return {
    account: '',
    username: 'ann',
    base,
    token: 'first',
    httpAuth() {
      return this.base ? { base: this.base, token: this.token } : null
    },
    onImStatus: status.add,
    connect(base?: string) {
      this.base = base
      status.tell()
    },
  }
}

const request = vi.fn<typeof fetch>()
beforeEach(() => vi.stubGlobal('fetch', request))
afterEach(() => {
  vi.unstubAllGlobals()
  request.mockReset()
})

// No relay is known at first, so the passing address counts as current but isn't recorded. The
// first connect records the service and tells the listener; the second region belongs to the same
// service and isn't news. Another service then ends the sign-in.
test('the relay that is found after the start is told once, and asking alone settles nothing', () => {
  const ctl = phone()
  const signIn = signedInTo(ctl)
  const heard = vi.fn()
  signIn.onRelayKnown(heard)
  ctl.base = 'https://passing.example.org'
  expect(signIn.isCurrent()).toBe(true)
  ctl.connect(oneRegion!)
  ctl.connect(otherRegion!)
  expect([signIn.isCurrent(), heard.mock.calls.length]).toEqual([true, 1])
  ctl.connect('https://other.example.org')
  expect(signIn.isCurrent()).toBe(false)
})

// endGeneration makes the first sign-in stale, so the second call creates a new one. When the
// relay goes, the first stops listening and the second notes the loss. The next region is a find
// for the second, the one after it isn't, hence the counts 0 and 1.
test('the relay is told again when it went and returned, but not to whoever has left', () => {
  const ctl = phone(oneRegion)
  const signIns = [signedInTo(ctl)]
  endGeneration()
  // Whoever asks before the former link is closed knows the relay by it.
  signIns.push(signedInTo(ctl))
  const heard = signIns.map((signIn) => {
    const listener = vi.fn()
    signIn.onRelayKnown(listener)
    return listener
  })
  const counts = () => heard.map(({ mock }) => mock.calls.length)
  ctl.connect(undefined)
  expect(counts()).toEqual([0, 0])
  ctl.connect(otherRegion)
  ctl.connect(oneRegion)
  expect([signedInTo(ctl), ...counts()]).toEqual([signIns[1], 0, 1])
})

// Both the token and the region change here without a new store; ending the generation is what
// makes storeFor build another.
test('what belongs to a sign-in outlives a new token and another region, but not the sign-in', () => {
  const storeFor = perSignIn((_: ReturnType<typeof phone>, account, signIn) => ({ account, signIn }))
  const ctl = phone(oneRegion)
  const store = storeFor(ctl)
  ctl.token = 'second'
  ctl.base = otherRegion
  expect(storeFor(ctl)).toBe(store)
  expect(store).toEqual({ account: 'ann', signIn: signedInTo(ctl) })
  endGeneration()
  expect(storeFor(ctl)).not.toBe(store)
})

test('each request has the token of its moment, and an answer for somebody who has left is none', async () => {
  const ctl = phone('https://relay.example.org')
  const signIn = signedInTo(ctl)
  ctl.token = 'second'
  request.mockImplementation(async () => new Response('{"a":1}'))
  expect(await signIn.ask('POST', '/x', { body: { b: 2 } })).toEqual({ ok: { a: 1 } })
  expect(request.mock.lastCall![1]).toMatchObject({
    headers: { authorization: 'Bearer second' },
    body: '{"b":2}',
  })
  // Replaced by the promise's resolver once fetch is called. A GET first waits for a task, so the
  // test has to wait for the second request before it can give the answer.
  let give = (_: Response) => {}
  request.mockImplementationOnce(() => new Promise((resolve) => (give = resolve)))
  const late = signIn.ask('GET', '/x')
  await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2))
  endGeneration()
  give(new Response('{}'))
  // The late answer is dropped by the check after the request; the new question stops at the check
  // before it, so the count stays at 2.
  expect([await late, await signIn.ask('GET', '/x')]).toEqual([undefined, undefined])
  expect(request).toHaveBeenCalledTimes(2)
})

// The rows show which fields each way of asking yields, and that own texts may be keyed by the
// relay's code or by the status. toMatchObject lets further fields pass, so a row pins just what
// it names.
test.each([
  [{}, { error: 'Taken', code: 'taken', status: 409 }],
  [{ as: 'oa' }, { error: 'Taken', status: 409 }],
  [{ as: 'account' }, { error: 'Taken', code: 'taken', status: 409, resendAt: 5 }],
  [{ texts: { taken: '已被使用' } }, { error: '已被使用', status: 409 }],
  [
    { as: 'account', texts: { 409: '已被使用' } },
    { error: '已被使用', status: 409 },
  ],
] as const)('a refusal reads the same however it is asked for: %j', async (question, refusal) => {
  request.mockImplementation(
    async () => new Response('{"error":"Taken","code":"taken","resendAt":5}', { status: 409 }),
  )
  const signIn = signedInTo(phone('https://relay.example.org'))
  expect(await signIn.ask('GET', '/x', question)).toMatchObject(refusal)
})

// guardedJsonRequest throws where ask would return an error or nothing. In the last row the
// sign-in ends during the request, so even a reply with status 200 is rejected.
test.each([
  ['the relay’s own text', '{"error":"Taken"}', false, 'Taken'],
  ['a status', '<html>', false, '操作失败 (502)'],
  ['that somebody else is here', '{}', true, '账号或连接节点已变化，请重新打开。'],
])('whoever goes on with the record only is told %s', async (_, body, leaves, text) => {
  request.mockImplementation(async () => {
    if (leaves) endGeneration()
    return new Response(body, { status: leaves ? 200 : 502 })
  })
  await expect(guardedJsonRequest(phone('https://relay.example.org'), 'GET', '/x')).rejects.toThrow(text)
})

test.each(['account', 'im', 'oa'] as const)('nobody has to wait for %s', async (as) => {
  request.mockImplementation(
    (_, options) =>
      new Promise((_, reject) => {
        // This fetch settles by its signal alone, so a request that ignored cancelling or its time
        // limit would hang the test.
        options!.signal!.addEventListener('abort', () => reject(options!.signal!.reason))
      }),
  )
  const signIn = signedInTo(phone('https://relay.example.org'))
  const leaving = new AbortController()
  // The abort comes while this GET still waits for its task, so it gets the network text without
  // reaching fetch. The later one is sent and runs into its 5 ms limit.
  const left = signIn.ask('GET', '/x', { as, signal: leaving.signal, texts: { network: '离线' } })
  leaving.abort()
  const late = signIn.ask('GET', '/x', { as, timeoutMs: 5, texts: { network: '离线' } })
  expect([await left, await late]).toMatchObject([{ error: '离线' }, { error: '离线' }])
  // What was given up before it left is never sent.
  expect(request).toHaveBeenCalledTimes(1)
})
