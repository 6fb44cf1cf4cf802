/*
 * Drives the password form against a sandbox relay, so that both the messages and the password the
 * relay ends up with can be checked. Each test makes its own account, changes fields through one
 * helper and reads the error left in the form. Besides the plain course, the tests cover another
 * user signing in meanwhile, a failed reconnection and a request that reaches the relay twice.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { PasswordChange } from './PasswordChange.ts'

const phone = testPhone(startSandbox, { speed: 1000 })

beforeAll(() => {
  setLocale('zh')
})

/**
 * With `first` the account has no password and the form doesn't ask for the current one.
 */
function setUp({ first = false } = {}) {
  const { username, password } = phone.newAccount()
  const account = phone.sandbox.world.accounts.get(username!)!
  if (first) account.password = ''
  const token = phone.sandbox.world.tokens.issue(account)
  // Puts the last sign-in far into the past, which is what makes the relay refuse a first password
  // below.
  account.signedInAt = 0
  const ctl = {
    username: username!,
    account: username!,
    httpAuth: () => ({ base: phone.sandbox.url, token }),
    login: vi.fn(),
  }
  const onDone = vi.fn(async () => {})
  const form = new PasswordChange({ ctl, requireCurrent: !first, onDone })
  // Only the given fields are typed; the others keep their values from earlier calls. That lets a
  // test correct one mistake at a time.
  const change = async (typed: Parameters<PasswordChange['type']>[0]) => {
    form.type(typed)
    await form.submit()
    return form.snapshot().error
  }
  return { ctl, account, password, change, onDone }
}

test('a new password is checked before the relay is asked, and then taken over', async () => {
  const { account, password, change, onDone } = setUp()
  // The checks run in order: current password, length, repetition. Seven characters are too few,
  // but the missing current password is reported first.
  expect(await change({ password: '1234567' })).toBe('请输入当前密码')
  expect(await change({ current: 'wrong' })).toBe('新密码至少 8 位')
  expect(await change({ password: '12345678' })).toBe('两次输入的新密码不一样')
  expect(account.password).toBe(password)
  // Now the form finds nothing wrong, so this refusal of 'wrong' is the relay's own.
  expect(await change({ repetition: '12345678' })).toBe('当前密码不对')
  expect(await change({ current: password })).toBe('')
  expect(account.password).toBe('12345678')
  expect(onDone).toHaveBeenCalledWith({
    username: account.name,
    password: '12345678',
    token: expect.any(String),
  })
})

test('a new password is not taken over by whoever signs in meanwhile', async () => {
  const { ctl, password, change, onDone } = setUp()
  // Not awaited: submit runs up to its request and has read the username by the time the next line
  // changes it.
  const changing = change({ current: password, password: '12345678', repetition: '12345678' })
  ctl.username = 'somebody-else'
  await changing
  expect(onDone).not.toHaveBeenCalled()
})

test('whoever sets a first password has to have signed in lately', async () => {
  const { change } = setUp({ first: true })
  expect(await change({ password: '12345678', repetition: '12345678' })).toBe(
    '请重新登录后再试 请先用 Google 重新登录一次。',
  )
})

test('a password that was changed is never called unchanged', async () => {
  const { password, change, onDone } = setUp()
  // Stands for a reconnection that fails after the relay has already taken the new password.
  onDone.mockRejectedValueOnce(new Error('offline'))
  expect(await change({ current: password, password: '12345678', repetition: '12345678' })).toBe(
    '密码已更新，但用新密码重新连接失败：offline',
  )
})

test('a browser that asks once more, since the line broke, doesn’t make a new password a failure', async () => {
  const { account, ctl, password, change, onDone } = setUp()
  // Gives out a token only for the password the account has at that moment, so 'next' proves that
  // the new one was taken.
  ctl.login.mockImplementation(async (_, __, password) => ({
    token: password === account.password && 'next',
  }))
  // The real fetch is fetched before the spy replaces it; calling the global one inside the mock
  // would recurse without end.
  const { fetch } = globalThis
  // Every request is sent twice and only the second answer is handed on. By then the first has
  // changed the password, so the current password in the repeat is out of date.
  const twice = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    await fetch(...request)
    return fetch(...request)
  })
  onTestFinished(() => twice.mockRestore())
  expect(await change({ current: password, password: '12345678', repetition: '12345678' })).toBe('')
  expect(onDone).toHaveBeenCalledWith({ username: account.name, password: '12345678', token: 'next' })
})
