/*
 * Runs the dial client against a relay in a sandbox, so that lines, answers, cancelling and
 * hanging up meet the states of a whole call. Each use of caller signs in a new account and
 * returns its client together with order, which plays the callee and other events at the relay.
 * Where the network has to fail or answer oddly, fetch is replaced for a while. The last test does
 * without the relay and gives the client a fixed reply and a clock moved by hand.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { DialClient, dialClientFor } from './DialClient.ts'

const relay = testPhone(startSandbox)

/** Somebody whose assistant has a call placed; nobody at the other end does anything by himself. */
async function caller() {
  const account = relay.newAccount()
  const order = (action: string, more: object = {}) =>
    relay.sandbox.control({ action, account: account.username, ...more }) as { id: string }
  // Comes before any call is placed, so that picking up and asking happen only when a test orders
  // them.
  order('callees', { awake: false })
  const ctl = await relay.signIn(account)
  const client = dialClientFor(ctl)
  const dial = async (id: string) => {
    const read = await client.read(id)
    return read.state === 'found' ? read.value : undefined
  }
  return { client, ctl, dial, order }
}

test('a call takes a line, an answer and its end, and says no in its own words', async () => {
  const { client, dial, order } = await caller()
  const { id } = order('placeCall')
  client.dials.subscribe(id, () => {})
  const refused = { ok: false, isOver: false }
  // Dialled but not picked up, the call refuses both: a line needs it connected, and cancelling
  // needs it not yet dialled.
  expect(await client.say(id, '快')).toEqual({ ...refused, message: '电话还没接通,接通后才能插话' })
  expect(await client.cancel(id)).toEqual({ ...refused, message: '电话已经拨出去了;要结束请挂断' })

  order('pickUp')
  expect(await client.say(id, '门口好停车')).toEqual({ ok: true })
  // Read straight after say, the line already stands in the snapshot. That it was delivered shows
  // only later, hence the waiting below.
  expect(client.dials.snapshot(id).value?.turns.at(-1)).toMatchObject({ content: '门口好停车', by: 'owner' })
  await vi.waitFor(async () =>
    expect((await dial(id))?.turns).toContainEqual(
      expect.objectContaining({ role: 'owner', delivered: true }),
    ),
  )

  order('calleeAsks', { question: '什么颜色？' })
  const question = (await dial(id))!.pendingQuestion!
  expect(question).toMatchObject({ text: '什么颜色？' })
  expect(await client.answer(id, question.id, '白的')).toEqual({ ok: true })
  expect(await client.answer(id, question.id, '白的')).toEqual({
    ...refused,
    message: '这个问题已经回答过了',
  })

  expect(await client.hangup(id)).toEqual({ ok: true })
  await vi.waitFor(async () => expect(await dial(id)).toMatchObject({ final: true, hangupBy: 'user' }))
  // Here isOver is true, unlike in the refusals above: nothing more can be done with this call,
  // whereas those left it going.
  expect(await client.hangup(id)).toEqual({ ok: false, isOver: true, message: '这通电话已经结束了' })
  expect(client.dials.snapshot(id)).toMatchObject({ final: true })
})

test('a line whose receipt was lost is said once, however often it is sent', async () => {
  const { client, dial, order } = await caller()
  const { id } = order('placeCall')
  order('pickUp')
  // Taken before the spy is set, since the mock passes requests on and would otherwise call
  // itself.
  const { fetch } = globalThis
  const line = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    // The request does reach the relay and only its reply is thrown away, so the client can't know
    // that the line was taken.
    await fetch(...request)
    throw new TypeError('offline')
  })
  const say = () => client.say(id, '门口好停车')
  expect(await say()).toMatchObject({ ok: false })
  // Now posting works and other requests fail, which still isn't enough for the client to report
  // success.
  line.mockImplementation((address, request) =>
    request?.method === 'POST' ? fetch(address, request) : Promise.reject(new TypeError('offline')),
  )
  expect(await say()).toMatchObject({ ok: false })
  line.mockRestore()
  expect(await say()).toEqual({ ok: true })
  // Three sends of the same text have left one turn.
  expect((await dial(id))?.turns.filter(({ content }) => content === '门口好停车')).toHaveLength(1)
})

test('a call that is planned can be called off, and one that is forgotten can’t be found', async () => {
  const { client, dial, order } = await caller()
  // An hour ahead the call is still only planned, so the answers are the reverse of those for a
  // dialled one: hanging up is refused and cancelling works.
  const { id } = order('placeCall', { inMs: 3_600_000 })
  expect(await client.hangup(id)).toEqual({ ok: false, isOver: false, message: '这通电话还没拨出' })
  expect(await client.cancel(id)).toEqual({ ok: true })
  expect(await dial(id)).toMatchObject({ status: 'cancelled' })
  order('forgetDial')
  expect(await client.read(id)).toEqual({ state: 'missing' })
  expect(await client.cancel(id)).toEqual({ ok: false, isOver: false, message: '没有这通电话' })
})

test('a relay that can’t be reached or understood is told apart from a call that is over', async () => {
  const { client, ctl } = await caller()
  const reply = vi.spyOn(globalThis, 'fetch')
  reply.mockRejectedValueOnce(new TypeError('offline'))
  expect(await client.hangup('d')).toMatchObject({ message: '没连上服务器，没能挂断，请再试一次。' })
  // A 200 with a body of the wrong shape means that the request went through, so the message
  // doesn't ask for another try as the one for 502 does.
  for (const [status, message] of [
    [200, '已经请求挂断，但服务器的答复读不懂；请留意通话状态。'],
    [401, '登录已失效，请重新登录。'],
    [502, '服务器没能挂断（HTTP 502），请再试一次。'],
  ] as const) {
    reply.mockResolvedValueOnce(new Response('[]', { status }))
    expect(await client.hangup('d')).toEqual({ ok: false, isOver: false, message })
  }
  reply.mockResolvedValueOnce(new Response('{}', { status: 401 }))
  expect(await client.read('d')).toEqual({ state: 'signedOut' })
  // A dial with nothing but its id isn't passed on as found; it counts as unavailable, which is
  // kept apart from missing.
  reply.mockResolvedValueOnce(Response.json({ dial: { id: 'd' } }))
  expect(await client.read('d')).toEqual({ state: 'unavailable' })
  reply.mockRestore()
  ctl.close()
})

test('by a clock that is slow, a callee waits no longer for an answer either', async () => {
  const clock = new ManualClock(1_000_000)
  // The relay's time is 720 seconds ahead of the client's. Taken as it stands, the deadline would
  // be 780 seconds away instead of 60.
  const askedAt = clock.now() + 720_000
  const pendingQuestion = { id: 'q1', text: '什么颜色？', askedAt, expiresAt: askedAt + 60_000 }
  const dial = { id: 'd1', to: '1', status: 'in_call', createdAt: askedAt, turns: [], pendingQuestion }
  const client = new DialClient({ ask: async () => ({ ok: { dial } }) as never }, clock)
  // The 60 seconds between asking and expiry are counted from the client's own time at the first
  // read: 1,000,000 + 60,000.
  const end = { state: 'found', value: { pendingQuestion: { id: 'q1', expiresAt: 1_060_000 } } }
  expect(await client.read('d1')).toMatchObject(end)
  await clock.advance(30_000)
  // Reading the same question again 30 seconds later must not start the minute anew, which would
  // give 1,090,000.
  expect(await client.read('d1')).toMatchObject(end)
})
