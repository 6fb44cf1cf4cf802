/*
 * Drives an `AuthorizationKeeper` through its life with two hand-moved clocks and a fake
 * `authorize`: shared questions, renewal, refusal, timeout, expiry and the end of the run. Each
 * test builds its parts with `keep`, moves time with `pass`, and then looks at which promise
 * failed and how often `onInvalid` was called.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { RuntimeAuthorization } from '../records/authorization.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { AuthorizationKeeper } from './AuthorizationKeeper.ts'

const session = {
  launchId: 'l',
  app: { id: 'a' },
  version: { id: 'v', manifest: { networkOrigins: ['https://a.example.com'] } },
  permissions: ['storage', 'login'],
} as unknown as MiniAppLaunch

/**
 * The permissions stand in another order than in the session and still count as the same. The
 * origins are empty because the session lacks `network`, whatever its manifest lists.
 */
const granted = {
  ...{ appId: 'a', versionId: 'v', launchId: 'l', permissions: ['login', 'storage'], networkOrigins: [] },
  ...{ issuedAt: 0, expiresAt: 60_000 },
} as unknown as RuntimeAuthorization

function keep(answer: () => Promise<RuntimeAuthorization> = async () => granted) {
  const [clock, steady] = [new ManualClock(), new ManualClock()]
  // The keeper's timers run on `clock`, so `steady` moves first: a renewal fired by the second
  // advance then reads a steady time that has already caught up.
  const pass = async (ms: number) => {
    await steady.advance(ms)
    await clock.advance(ms)
  }
  const authorize = vi.fn(answer)
  const onInvalid = vi.fn()
  const run = new AbortController()
  const keeper = new AuthorizationKeeper(
    { session, client: { authorize }, signal: run.signal, onInvalid },
    clock,
    steady,
  )
  return { authorize, clock, keeper, onInvalid, pass, run, steady }
}

test('all who wait share one question, which is asked again in time', async () => {
  const { authorize, keeper, onInvalid, pass } = keep()
  await Promise.all([keeper.ensure(), keeper.ensure()])
  expect(authorize).toHaveBeenCalledTimes(1)
  await pass(30_000)
  expect(authorize).toHaveBeenCalledTimes(2)
  // This brings the time to 75,000 ms, longer than the 60,000 of one grant, so the run can only
  // still be valid because a renewal moved its end.
  await pass(45_000)
  await keeper.ensure()
  expect(onInvalid).not.toHaveBeenCalled()
})

test.each([
  ['gets another permission', { permissions: ['login', 'network', 'storage'] }, 'invalid_response'],
  ['becomes another version', { versionId: 'w' }, 'invalid_response'],
  ['gets no time at all', { expiresAt: 0 }, 'session_expired'],
])('a run that %s ends', async (_, change, code) => {
  const { keeper, onInvalid } = keep(async () => ({ ...granted, ...change }) as RuntimeAuthorization)
  await expect(keeper.ensure()).rejects.toMatchObject({ code })
  expect(onInvalid.mock.calls).toEqual([[expect.objectContaining({ code })]])
  // Whatever ended the run, a later question fails with `session_expired`, and `onInvalid` isn't
  // called a second time.
  await expect(keeper.check()).rejects.toMatchObject({ code: 'session_expired' })
  expect(onInvalid).toHaveBeenCalledTimes(1)
})

test('one refused renewal ends a run, and so does a relay that says nothing for ten seconds', async () => {
  const banned = keep()
  await banned.keeper.check()
  banned.authorize.mockRejectedValue(new MiniAppError('Banned', 'miniapp_banned', 410))
  await banned.pass(30_000)
  expect(banned.onInvalid).toHaveBeenCalledWith(expect.objectContaining({ code: 'miniapp_banned' }))

  const silent = keep(() => new Promise(() => {}))
  // The expectation is attached before time moves, so the rejection at 10,000 ms finds a handler.
  const waiting = expect(silent.keeper.ensure()).rejects.toMatchObject({
    code: 'runtime_authorization_unavailable',
  })
  await silent.pass(10_000)
  await waiting
  // The timeout also aborts the signal given to `authorize`, so the question is called off and not
  // merely ignored.
  expect(silent.authorize.mock.calls[0]).toMatchObject(['a', 'l', { aborted: true }])
})

test('what an app asks for while the relay is asked anew waits for the answer', async () => {
  const { authorize, keeper, pass } = keep()
  await keeper.check()
  let refuse = (_: Error) => {}
  authorize.mockReturnValue(new Promise((_, reject) => (refuse = reject)))
  await pass(30_000)
  // The first grant isn't over yet, but `ensure` joins the renewal under way and fails along with
  // it.
  const waiting = keeper.ensure()
  refuse(new MiniAppError('Banned', 'miniapp_banned', 410))
  await expect(waiting).rejects.toMatchObject({ code: 'miniapp_banned' })
})

test.each(['clock', 'steady'] as const)(
  'a run ends when it was asleep too long by the %s alone',
  async (name) => {
    const kept = keep()
    await kept.keeper.check()
    // Timers stand still meanwhile.
    vi.spyOn(kept[name], 'now').mockReturnValue(kept[name].now() + 60_000)
    // One clock now stands exactly at the end of the grant. The keeper compares strictly, so
    // reaching the end on either clock is enough.
    await expect(kept.keeper.ensure()).rejects.toMatchObject({ code: 'session_expired' })
    expect(kept.onInvalid).toHaveBeenCalledTimes(1)
  },
)

test('what the relay took to answer is not given to the app', async () => {
  let answer = (_: RuntimeAuthorization) => {}
  const { keeper, onInvalid, pass } = keep(() => new Promise((resolve) => (answer = resolve)))
  const waiting = keeper.ensure()
  await pass(4000)
  answer({ ...granted, expiresAt: 5000 })
  await waiting
  // Of 5000 ms the answer took 4000, which leaves 1000: after 999 the run still holds, and one
  // more ends it. The renewal tried halfway gets no answer, so it doesn't move the end.
  await pass(999)
  expect(onInvalid).not.toHaveBeenCalled()
  await pass(1)
  expect(onInvalid).toHaveBeenCalledTimes(1)
})

test('a run that is over needs nobody to end it', async () => {
  const { clock, keeper, onInvalid, run } = keep()
  await keeper.check()
  run.abort()
  // The abort stops the keeper, which cancels both its renewal and its expiry timer.
  expect(clock.pending).toBe(0)
  await expect(keeper.ensure()).rejects.toMatchObject({ code: 'session_expired' })
  expect(onInvalid).not.toHaveBeenCalled()

  let answer = (_: RuntimeAuthorization) => {}
  const late = keep(() => new Promise((resolve) => (answer = resolve)))
  const waiting = late.keeper.check()
  late.run.abort()
  // The grant itself is good but comes after the end, so it is dropped before it can set new
  // timers.
  answer(granted)
  await expect(waiting).rejects.toMatchObject({ code: 'session_expired' })
  expect(late.clock.pending).toBe(0)
})
