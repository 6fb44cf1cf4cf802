/*
 * Runs `verifyApplePurchase` against a stubbed `fetch` and a controller that tests may change
 * midway. The cases look at the returned word, at whether the purchase is finished at the store,
 * and at whether a grant reaches the listeners. `ctl` and `grants` are made anew before each test,
 * while `request` and `finish` are shared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { verifyApplePurchase } from './applePurchase.ts'
import { type CreditsGrant, creditListeners } from './creditGrants.ts'

const request = vi.fn<typeof fetch>()
const finish = vi.fn(async () => undefined)
let grants: CreditsGrant[]
let ctl: ReturnType<typeof controller>

const controller = () => ({
  username: 'ann',
  account: '',
  balance: 1,
  auth: { base: 'https://relay.example.org/', token: 'token' } as { base: string; token: string } | null,
  // Reads the variable `ctl` at call time, so a test that replaces `ctl.auth` changes the sign-in
  // even while a check is running.
  httpAuth: () => ctl.auth,
  fetchHosted: vi.fn(async () => {
    // The jump from 1 to 101 shows whether the balance was read again.
    ctl.balance = 101
  }),
})

beforeEach(() => {
  ctl = controller()
  grants = []
  finish.mockClear()
  vi.stubGlobal('fetch', request)
  creditListeners.add((grant) => grants.push(grant))
})
// The listener set belongs to the module: a listener left behind would push each later grant a
// second time.
afterEach(() => {
  vi.unstubAllGlobals()
  creditListeners.clear()
})

/**
 * Queues one reply for one call.
 */
const verify = (body: object, status = 200, id: string | undefined = 't1') => {
  request.mockImplementationOnce(async () => Response.json(body, { status }))
  return verifyApplePurchase(ctl, 'signed', id, { finish })
}

test('a credited purchase is finished and announced with the new balance', async () => {
  expect(await verify({ credited: true, credits: 100 })).toBe('credited')
  expect(finish).toHaveBeenCalledWith({ transactionId: 't1' })
  expect(grants).toMatchObject([
    { scope: '["https://relay.example.org","ann"]', id: 'apple:t1', credits: 100 },
  ])
  // Resolves only after `fetchHosted`, hence 101 and not 1.
  expect(await grants[0]?.refreshed).toBe(101)
})

// No grant is announced, yet the balance is still read again, so it ends at 101.
test('a purchase that was credited before is finished without a word', async () => {
  expect(await verify({ credited: true, credits: 100, duplicate: true })).toBe('credited')
  expect([finish.mock.calls.length, grants.length, ctl.balance]).toEqual([1, 0, 101])
})

// The status is judged before the body, so `credited: true` with 500 still fails. Only the 400
// passes on the relay's own text, and `credited: 1` is not `true`.
test.each([
  [{ credited: true }, 500, 'failed'],
  [{ error: 'Bad gateway' }, 502, 'failed'],
  [{ error: 'Too many requests' }, 429, 'failed'],
  [{ error: 'Sign in again' }, 401, 'failed'],
  [{ credited: 1 }, 200, 'failed'],
  [{ error: 'Revoked' }, 400, 'Revoked'],
])('%j with status %i is %s and stays in the queue', async (body, status, result) => {
  expect(await verify(body, status)).toBe(result)
  expect(finish).not.toHaveBeenCalled()
})

test('a token that is renewed meanwhile changes nothing', async () => {
  // `finish` runs after the reply and before the sign-in is compared, so a change made here falls
  // right between the two.
  finish.mockImplementationOnce(async () => {
    ctl.auth = { base: 'https://relay.example.org/', token: 'next' }
    return undefined
  })
  expect(await verify({ credited: true, credits: 100 })).toBe('credited')
  expect(grants).toHaveLength(1)
})

test('credits of an account that was left meanwhile are not announced', async () => {
  finish.mockImplementationOnce(async () => {
    ctl.username = 'bob'
    return undefined
  })
  expect(await verify({ credited: true, credits: 100 })).toBe('credited')
  expect([grants.length, ctl.fetchHosted.mock.calls.length]).toEqual([0, 0])
  ctl.auth = null
  expect(await verifyApplePurchase(ctl, 'signed')).toBe('failed')
})
