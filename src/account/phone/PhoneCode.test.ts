/*
 * Checks how typed numbers and codes are read, and how the `PhoneCode` form sends, awaits and
 * verifies a code. `setUp` builds the form on mocked services and a `ManualClock` and opens it at
 * once, so waits and looks at the delivery go on only when a test advances the clock. Passing the
 * same `KeptCode` to a second `setUp` plays an app that was ended and started again.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { AuthFailure } from '../authReplies.ts'
import { normalizeCnMobile } from './cnMobile.ts'
import { codeAfterEdit } from './codeInput.ts'
import { KeptCode } from './KeptCode.ts'
import { PhoneCode, type PhoneCodeRoad } from './PhoneCode.ts'

/**
 * Only 'network' comes without a status. Tests use it for a request whose answer never arrived,
 * which the form treats differently from a refusal.
 */
const refusal = (code: string, more: Partial<AuthFailure> = {}): AuthFailure => ({
  ok: false,
  ...(code !== 'network' && { status: 400 }),
  code,
  error: `refused: ${code}`,
  ...more,
})

function setUp(road: Partial<PhoneCodeRoad<string>> = {}, clock = new ManualClock(), kept?: KeptCode) {
  // The request's id serves as the challenge, so a verification can be traced to its send. The
  // empty `maskedPhone` makes the form mask the number itself.
  const challenge = (id: string) => ({
    challenge: id,
    maskedPhone: '',
    status: 'queued',
    expiresAt: clock.now() + 600_000,
    resendAt: clock.now() + 60_000,
  })
  const services = {
    agree: vi.fn(async () => true),
    send: vi.fn<PhoneCodeRoad<string>['send']>(async (_, id) => ({ ok: true, challenge: challenge(id) })),
    status: vi.fn<PhoneCodeRoad<string>['status']>(async () => ({
      ok: true,
      delivery: { status: 'delivered' },
    })),
    verify: vi.fn<PhoneCodeRoad<string>['verify']>(async () => ({ ok: true, result: 'account' })),
    proven: vi.fn(),
    ...road,
  }
  const form = new PhoneCode<string>(services, clock, kept)
  return { form, clock, close: form.open(), ...services }
}

// What remains must be eleven digits beginning with 1, after spaces, hyphens and the prefix 86,
// +86 or 0086 are gone. '23800138000' has the length but the wrong first digit.
test.each([
  ['138 0013 8000', '13800138000'],
  ['+86 138-0013-8000', '13800138000'],
  ['0086 13800138000', '13800138000'],
  ['8613800138000', '13800138000'],
  ['23800138000', undefined],
  ['1380013800', undefined],
])('the number in %s is %s', (typed, number) => expect(normalizeCnMobile(typed)).toBe(number))

// The second text is what the field held before: with '111111' there, '111111246810' leaves the
// new '246810'. In the message the year, the month and the minutes must not be taken for the code.
test.each([
  ['a message with other figures', '【Pemberlo】2026 年 10 月，验证码 246810，10 分钟内有效', '', '246810'],
  ['a code pasted after the old one', '111111246810', '111111', '246810'],
  ['full-width digits', '２４６８', '246', '2468'],
  ['letters', '24a', '24', '24'],
])('of %s the field keeps the code', (_, input, previous, code) =>
  expect(codeAfterEdit(input, previous)).toBe(code),
)

test('a code is sent, waited for and proves the number', async () => {
  const { form, clock, send, verify, proven } = setUp()
  form.setPhone('138 0013 8000')
  expect(await form.send()).toBe(true)
  expect(send).toHaveBeenCalledWith('13800138000', expect.any(String))
  expect(form.snapshot()).toMatchObject({ secondsLeft: 60, sent: { maskedPhone: '138****8000' } })
  // The wait for another code has 60 seconds left, so this gives false without a request.
  expect(await form.send()).toBe(false)
  await clock.advance(2000)
  expect(form.snapshot()).toMatchObject({ secondsLeft: 58, sent: { status: 'delivered' } })
  form.setCode('246810')
  expect(await form.verify()).toBe(true)
  expect(verify).toHaveBeenCalledWith(expect.any(String), '246810')
  expect(proven).toHaveBeenCalledWith('account')
  // With the message delivered and the wait run out, no timer may be left behind.
  await clock.advance(60_000)
  expect(clock.pending).toBe(0)
})

test('a send without an answer is repeated as the same one, any other is new', async () => {
  const lost = refusal('network')
  const { form, send } = setUp({ send: vi.fn(async () => lost) })
  const ids = () => vi.mocked(send).mock.calls.map(([, id]) => id)
  form.setPhone('13800138000')
  await form.send()
  await form.send()
  expect(form.snapshot()).toMatchObject({ error: lost.error, wrong: undefined })
  // No answer came to the first send, so the second carries the same request id and the relay can
  // tell that it is the same one.
  expect(new Set(ids()).size).toBe(1)
  form.setPhone('13900139000')
  await form.send()
  expect(new Set(ids()).size).toBe(2)
  // The first of these two sends repeats the unanswered request for the 139 number and is now
  // answered. Only the second draws a new id, which makes three.
  vi.mocked(send).mockResolvedValue(refusal('phone_invalid'))
  await form.send()
  await form.send()
  expect(new Set(ids()).size).toBe(3)
})

test('a refusal that names a time starts the wait', async () => {
  const clock = new ManualClock()
  // The refusal's `resendAt` lies 30 seconds ahead, and the form counts down to it just as after a
  // successful send.
  const { form } = setUp({ send: async () => refusal('sms_too_soon', { resendAt: clock.now() + 30_000 }) })
  form.setPhone('13800138000')
  await form.send()
  expect(form.snapshot()).toMatchObject({ secondsLeft: 30, error: 'refused: sms_too_soon' })
})

test('what is missing is said at its field, without a request', async () => {
  const { form, clock, send, verify } = setUp({ verify: vi.fn(async () => refusal('code_wrong')) })
  const told = () => [form.snapshot().error, form.snapshot().wrong]
  form.setPhone('12345')
  await form.send()
  expect(told()).toEqual(['请输入 11 位中国大陆手机号', 'phone'])
  await form.verify()
  expect(told()).toEqual(['请先获取验证码', 'code'])
  form.setPhone('13800138000')
  await form.send()
  await form.verify()
  expect(told()).toEqual(['请输入短信里的验证码', 'code'])
  form.setCode('111111')
  // The code was sent to the other number. That is noticed before a request is made, and the typed
  // code stays.
  form.setPhone('13900139000')
  await form.verify()
  expect(told()).toEqual(['号码改过了，请重新获取验证码', 'code'])
  expect([vi.mocked(send).mock.calls.length, vi.mocked(verify).mock.calls.length]).toEqual([1, 0])

  // Back at the number that the code went to, the same code may be tried without sending another.
  form.setPhone('13800138000')
  await form.verify()
  expect(told()).toEqual(['refused: code_wrong', 'code'])
  expect(form.snapshot().code).toBe('111111')
  await clock.advance(60_000)
})

test('a code still counts after the phone has ended the app, until it was used or is over', async () => {
  const clock = new ManualClock()
  const kept = new KeptCode(memoryKeyValue(), 'code')
  const start = () => setUp({}, clock, kept)
  const first = start()
  first.form.setPhone('13800138000')
  await first.form.send()
  // The end of the wait is kept as a point in time, so after 20 of 60 seconds the next start shows
  // 40.
  await clock.advance(20_000)

  const second = start()
  expect(second.form.snapshot()).toMatchObject({ phone: '138 0013 8000', secondsLeft: 40 })
  second.form.setCode('246810')
  // A right code is forgotten in the store, so the third start begins with an empty form.
  await second.form.verify()
  expect(second.verify).toHaveBeenCalledWith(first.form.snapshot().sent?.challenge, '246810')
  const third = start()
  expect(third.form.snapshot()).toMatchObject({ phone: '', sent: undefined })

  third.form.setPhone('13800138000')
  await third.form.send()
  // Exactly at `expiresAt` nothing is left, and a kept code needs more than 0 ms to count.
  await clock.advance(600_000)
  expect(start().form.snapshot()).toMatchObject({ phone: '', sent: undefined })
})

test('a clock that was set back since the last code holds up no new one', async () => {
  const kept = new KeptCode(memoryKeyValue(), 'code')
  const { form, clock } = setUp({}, undefined, kept)
  form.setPhone('13800138000')
  await form.send()
  // Seen from a clock one hour back, the code would run for another 70 minutes. That is longer
  // than a code can be valid, so it is dropped and its wait with it.
  const later = setUp({}, new ManualClock(clock.now() - 3_600_000), kept)
  expect(later.form.snapshot()).toMatchObject({ secondsLeft: 0, sent: undefined })
})

test('a failed look at the message ends the looking; a closed form hears nothing more', async () => {
  const { form, clock, status, close } = setUp({ status: vi.fn(async () => refusal('network')) })
  form.setPhone('13800138000')
  await form.send()
  // Ten seconds leave room for several looks. The failed one sets the status to '', which isn't a
  // pending state, so no other follows.
  await clock.advance(10_000)
  expect(status).toHaveBeenCalledTimes(1)
  expect(form.snapshot().sent?.status).toBe('')
  // 50 seconds of the wait are still to go; closing must cancel that timer too.
  close()
  expect(clock.pending).toBe(0)
})
