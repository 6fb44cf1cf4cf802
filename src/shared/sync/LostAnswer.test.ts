/*
 * Checks that a sending whose answer got lost is neither repeated nor forgotten. A small fake
 * receiver appends names and can go offline, while its state object plays the storage that
 * outlives one LostAnswer. The table walks one send through its outcomes; the last test carries a
 * doubt over to a second instance.
 */
import { expect, test } from 'vitest'
import { LostAnswer, type LostSending } from './LostAnswer.ts'

const silence = { error: '网络错误' }

/** A receiver of names that has one "a" already, and adds whatever reaches it. */
function receiver() {
  const names = ['a']
  const state = { isOffline: false, lost: undefined as LostSending<string> | undefined }
  const find = async ({ what }: LostSending<string>) => {
    if (state.isOffline) throw new Error('网络不可用')
    // Positions serve as ids, so a second "a" gets id "1", which `earlier: ['0']` lacks; that
    // difference is what proves the arrival.
    return names.flatMap((one, at) => (one === what ? `${at}` : []))
  }
  const begin = () =>
    new LostAnswer<string>({
      find,
      lost: state.lost,
      keep: (lost) => {
        state.lost = lost
      },
    })
  return { names, state, begin }
}

const sending = { what: 'a', earlier: ['0'] }

test.each([
  ['a yes', { ok: {} }, true, true, false],
  ['a refusal', { error: '没有权限', status: 403 }, false, false, false],
  ['a lost yes', silence, true, true, false],
  ['trouble behind the receiver', { error: 'HTTP 502', status: 502 }, true, true, false],
  ['silence without any effect', silence, false, false, true],
])('%s', async (_, reply, arrives, isDone, isInDoubt) => {
  const { begin, names, state } = receiver()
  const answer = await begin().send(sending, async () => {
    if (arrives) names.push('a')
    return reply
  })
  expect(answer).toEqual(isDone ? { ok: {} } : reply)
  expect(state.lost !== undefined).toBe(isInDoubt)
})

test('what arrived unseen is found before the next try, after a new start of the app too', async () => {
  const { begin, names, state } = receiver()
  await begin().send(sending, async () => {
    // Going offline inside the request makes the look within `send()` fail too. That failure is
    // swallowed there, so the doubt stays stored for the next instance.
    state.isOffline = true
    return silence
  })
  const next = begin()
  await expect(next.arrived()).rejects.toThrow('网络不可用')
  state.isOffline = false
  expect(await next.arrived()).toBeUndefined()
  expect(next.isInDoubt).toBe(true)
  names.push('a')
  expect(await next.arrived()).toBe('a')
  expect([next.isInDoubt, state.lost]).toEqual([false, undefined])
})
