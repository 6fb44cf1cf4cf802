import { beforeAll, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { smsCode } from '../../../sandbox/sms.ts'
import { ConsentAgreement } from '../login/ConsentAgreement.ts'
import { PhoneBinding } from './PhoneBinding.ts'

const phone = testPhone(startSandbox, { speed: 1000 })

beforeAll(() => {
  setLocale('zh')
})

const clock = { now: Date.now, after: () => () => {}, every: () => () => {} }

function setUp(purpose: 'bind' | 'change', traits: object, consentVersion?: string) {
  const { username, password } = phone.sandbox.control({ action: 'account', ...traits }) as Record<
    string,
    string
  >
  const token = phone.sandbox.world.tokens.issue(phone.sandbox.world.accounts.get(username!)!)
  const ctl = { httpAuth: () => ({ base: phone.sandbox.url, token }) }
  const agreement = new ConsentAgreement(
    () => {},
    async () => true,
  )
  const onDone = vi.fn()
  const form = new PhoneBinding({ ctl, purpose, agreement, consentVersion, onDone }, clock)
  const prove = async (number: string) => {
    form.code.setPhone(number)
    if (!(await form.code.send())) return
    form.code.setCode(smsCode)
    await form.code.verify()
  }
  return { form, agreement, onDone, password, prove }
}

test('terms that changed meanwhile are agreed to anew, and the number is bound', async () => {
  const { form, agreement, onDone, prove } = setUp('bind', { bindRequired: true }, 'outdated')
  await prove('13100131001')
  expect(form.code.snapshot().error).toBe('用户协议已更新，请重新阅读并同意')
  expect(agreement.snapshot().agreed).toBe(false)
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
  expect(onDone).toHaveBeenCalledWith({ kind: 'already-bound', phoneMasked: '131****1002' })
  expect(form.code.snapshot().error).toBe('')
})

test('a new number takes the password', async () => {
  const { form, onDone, password, prove } = setUp('change', { phone: '+8613100131004' })
  await prove('13100131005')
  expect(form.code.snapshot().error).toBe('请先输入当前登录密码')
  form.setPassword(password!)
  await prove('13100131005')
  expect(onDone).toHaveBeenCalledWith({ kind: 'changed', phoneMasked: '131****1005' })
})
