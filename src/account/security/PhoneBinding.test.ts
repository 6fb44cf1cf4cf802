/*
 * Takes the phone binding through its steps against a sandbox relay: set a number, have a code
 * sent, enter the code, verify. The tests cover what can come between the relay and the user, such
 * as outdated terms, a number bound earlier, a missing password, lost or misleading answers and a
 * restart. Success is judged by what onDone receives, and failure by the error of the code step.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { testPhone } from '#relay/testPhone.ts'
import { parseAccountSecurity } from '#shared/account/identity.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { securityOf } from '../../../sandbox/services/account/identity.ts'
import { smsCode } from '../../../sandbox/sms.ts'
import { ConsentAgreement } from '../login/ConsentAgreement.ts'
import { KeptCode } from '../phone/KeptCode.ts'
import { PhoneBinding } from './PhoneBinding.ts'

const phone = testPhone(startSandbox, { speed: 1000 })

beforeAll(() => {
  setLocale('zh')
})

/**
 * The time is real, but nothing scheduled on this clock ever runs: both functions ignore the
 * callback and return a cancel that does nothing.
 */
const clock = { now: Date.now, after: () => () => {}, every: () => () => {} }

function setUp(purpose: 'bind' | 'change', traits: object, consentVersion?: string, kept?: KeptCode) {
  const { username, password } = phone.sandbox.control({ action: 'account', ...traits }) as Record<
    string,
    string
  >
  const account = phone.sandbox.world.accounts.get(username!)!
  const token = phone.sandbox.world.tokens.issue(account)
  // Has just the parts of a controller that the form is given. fetchHosted reads the account from
  // the sandbox again, so authMethods then shows what the relay really stored, even if its answer
  // was lost. It works on `this` and has to be called as a method of ctl.
  const ctl = {
    authMethods: parseAccountSecurity(securityOf(account)),
    httpAuth: () => ({ base: phone.sandbox.url, token }),
    async fetchHosted() {
      this.authMethods = parseAccountSecurity(securityOf(account))
    },
  }
  const agreement = new ConsentAgreement(
    () => {},
    async () => true,
  )
  const onDone = vi.fn()
  // Each call makes a new form over the same controller, agreement and kept code, which is how a
  // restart of the app is imitated.
  const start = () => new PhoneBinding({ ctl, purpose, agreement, consentVersion, kept, onDone }, clock)
  const form = start()
  const prove = async (number: string) => {
    form.code.setPhone(number)
    // When no code is sent, the steps end here and the error stays in the snapshot for the test to
    // read.
    if (!(await form.code.send())) return
    form.code.setCode(smsCode)
    await form.code.verify()
  }
  return { ctl, form, start, agreement, onDone, password, prove }
}

test('terms that changed meanwhile are agreed to anew, and the number is bound', async () => {
  const { form, agreement, onDone, prove } = setUp('bind', { bindRequired: true }, 'outdated')
  await prove('13100131001')
  expect(form.code.snapshot().error).toBe('用户协议已更新，请重新阅读并同意')
  expect(agreement.snapshot().agreed).toBe(false)
  // The same number goes through the same form once more, and this time the identity that comes
  // back no longer requires a binding.
  await prove('13100131001')
  expect(onDone).toHaveBeenCalledWith({
    kind: 'bound',
    phoneMasked: '131****1001',
    identity: expect.objectContaining({ bindRequired: false }),
  })
})

test('a number that is bound already is no failure', async () => {
  const { form, onDone, prove } = setUp('bind', { phone: '+8613100131002' })
  await prove('13100131003')
  // The account keeps the number it had: the result names the one ending in 1002, not the 1003
  // just entered.
  expect(onDone).toHaveBeenCalledWith({ kind: 'already-bound', phoneMasked: '131****1002' })
  expect(form.code.snapshot().error).toBe('')
})

test('a new number takes the password', async () => {
  const { form, onDone, password, prove } = setUp('change', { phone: '+8613100131004' })
  await prove('13100131005')
  // The change is refused until a password is set, after which the same number is accepted.
  expect(form.code.snapshot().error).toBe('请先输入当前登录密码')
  form.setPassword(password!)
  await prove('13100131005')
  expect(onDone).toHaveBeenCalledWith({ kind: 'changed', phoneMasked: '131****1005' })
})

/**
 * Imitates a connection that breaks after the request has arrived: fetch fails with a TypeError.
 */
const lost = () => {
  throw new TypeError('Failed to fetch')
}
/** The browser has asked twice, and the code was used up by then. */
const repeated = () => new Response('{}', { status: 410 })

// Both purposes are tried with both kinds of bad answer. The last column is the end of the number:
// '1007' gives 13100131007, reported as 131****1007.
test.each([
  ['without an answer', 'bind', lost, {}, 'bound', '1007'],
  ['without an answer', 'change', lost, { phone: '+8613100131006' }, 'changed', '1008'],
  ['though its code is called expired', 'bind', repeated, {}, 'bound', '1009'],
  ['though its code is called expired', 'change', repeated, { phone: '+8613100131010' }, 'changed', '1011'],
] as const)('a number that the relay took is no failure %s: %s', async (...row) => {
  const [, purpose, answer, traits, kind, end] = row
  const { form, onDone, password, prove } = setUp(purpose, traits)
  form.setPassword(password!)
  const { fetch } = globalThis
  // The real request is made first, so the relay has taken the number before its answer is
  // replaced. Only addresses ending in phone/verify or phone/change are affected; the sending of
  // the code gets its true reply.
  const losing = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const reply = await fetch(...request)
    return /phone\/(verify|change)$/.test(String(request[0])) ? answer() : reply
  })
  onTestFinished(() => losing.mockRestore())
  await prove(`1310013${end}`)
  expect(form.code.snapshot().error).toBe('')
  expect(onDone).toHaveBeenCalledWith({ kind, phoneMasked: `131****${end}` })
})

// The bound 13100131012 and the refused 13111131012 are both masked as 131****1012. Comparing the
// masks alone would report the refused number as changed.
test('a refused number isn’t taken for the one before it that looks like it', async () => {
  const kept = new KeptCode(memoryKeyValue(), 'code')
  const { form, start, onDone, prove } = setUp('change', { phone: '+8613100131012' }, undefined, kept)
  // The wrong password is what makes the relay refuse the number.
  form.setPassword('wrong')
  await prove('13111131012')
  // The second form is given no number and sends no code; it has to go on from what the first left
  // in `kept`. Only the password and the code are entered again.
  const afterRestart = start()
  afterRestart.setPassword('wrong')
  afterRestart.code.setCode(smsCode)
  await afterRestart.code.verify()
  // Both forms must end with an error, the one that sent the code and the one that took it up
  // after the restart.
  for (const { code } of [form, afterRestart]) expect(code.snapshot().error).not.toBe('')
  expect(onDone).not.toHaveBeenCalled()
})
