/*
 * Drives `SignIn` and the SMS form against a sandbox relay, with real requests and a controller of
 * two mocks. `login` passes on to the real HTTP call unless a test replaces it, and
 * `connectWithKey` just records, so a call to it is the sign that somebody was signed in. All
 * tests share one sandbox, which is why they make their own accounts and numbers and why the
 * version of the terms is put back before each of them. Tests that replace `fetch` or
 * `localStorage` have to restore them.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { login } from '#relay/http/login.ts'
import { fetchLoginConfig } from '#relay/http/loginConfig.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type Sandbox, startSandbox } from '../../../sandbox/server.ts'
import { smsCode } from '../../../sandbox/sms.ts'
import { keptSignInCode } from '../phone/KeptCode.ts'
import { testSession } from '../testSession.ts'
import { LoginConfigLoader } from './LoginConfigLoader.ts'
import { SignIn } from './SignIn.ts'
import { SmsSignIn } from './sms/SmsSignIn.ts'

// The relay's real regions are far away.
vi.mock('#relay/http/probe.ts', () => ({ pickFastestRelay: async (url: string) => url }))

let sandbox: Sandbox

beforeAll(async () => {
  // The tests compare messages word for word in Chinese.
  setLocale('zh')
  sandbox = await startSandbox({ speed: 1000 })
})
afterAll(() => {
  // What went wrong inside the relay fails the run here, even if no test noticed it.
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

/**
 * The time is real, but nothing scheduled ever runs: `after` and `every` drop their callback and
 * return a cancel function that does nothing. No timer can fire in the middle of a test.
 */
const clock = { now: Date.now, after: () => () => {}, every: () => () => {} }

/**
 * Counted up before use, so the first number is 13700001001. A number used twice could already be
 * linked to the account of an earlier test. `makeAccount` wants it with +86 in front, the form
 * without.
 */
let lastNumber = 13_700_001_000
const newNumber = () => String(++lastNumber)
const makeAccount = (traits: object = {}) =>
  sandbox.control({ action: 'account', ...traits }) as { username: string; password: string }

/**
 * `entries` is what the browser had stored beforehand. It must be there before `SignIn` is made,
 * whose constructor reads the user, the password and the tick for remembering once.
 */
async function setUp(entries: Record<string, string> = {}) {
  const stored = testSession(entries)
  const ctl = {
    login: vi.fn((url: string, username: string, password: string, register: boolean, options: object) =>
      login({ url, username, password, register, ...options }, {}, fetch),
    ),
    connectWithKey: vi.fn(),
  }
  const options = new LoginConfigLoader((url) => fetchLoginConfig(url, fetch, () => ({})))
  // Loads the relay's options first, so that `consentVersion` finds them ready and needn't reload.
  await options.open(sandbox.url)
  const signIn = new SignIn({
    controller: async () => ctl as unknown as MultiNodeController,
    relayUrl: sandbox.url,
    confirm: async () => true,
    options,
    stored,
  })
  // Holds until the next change of page, tab or registering, each of which resets the agreement.
  // Hence tests tick it again after `setRegistering` or `showTab`.
  signIn.agreement.setAgreed(true)
  return { signIn, stored, ctl }
}

/**
 * Goes the whole way of a code, in the order the form needs. What follows from the proof, a
 * sign-in or the page for a new password, comes through the callbacks of `signIn.host()`.
 */
async function provePhone(form: SmsSignIn, number: string) {
  form.code.setPhone(number)
  await form.code.send()
  form.code.setCode(smsCode)
  await form.code.verify()
}

beforeEach(() => {
  // One test moves the terms on to 2027-01-01, and the sandbox would keep that for the tests after
  // it.
  sandbox.control({ action: 'terms', version: '2026-10-21' })
})

test('a wrong password is told in the relay’s words, and nothing typed is lost', async () => {
  const { username } = makeAccount()
  const { signIn, stored, ctl } = await setUp()
  signIn.edit({ username, password: 'wrong' })
  await signIn.submit()
  expect(signIn.snapshot()).toMatchObject({
    error: '账号或密码不对',
    draft: { username, password: 'wrong' },
    busy: false,
  })
  expect(ctl.connectWithKey).not.toHaveBeenCalled()
  expect(stored.user).toBeUndefined()
})

test.each([
  [true, 'before'],
  [false, 'before'],
  [false, 'meanwhile'],
])('a sign-in keeps what the user wants remembered: %s, chosen %s', async (remember, when) => {
  const { username, password } = makeAccount()
  const { signIn, ctl, stored } = await setUp({ 'tovra.e2ekey': 'of another account' })
  // In the row `meanwhile` the box is ticked at first and unticked while the controller connects.
  // `keeps` is a function for this reason: the choice is read when it is needed, not when the form
  // is sent.
  signIn.setRemember(remember || when === 'meanwhile')
  signIn.edit({ username, password })
  ctl.connectWithKey.mockImplementationOnce(() => signIn.setRemember(remember))
  await signIn.submit()
  expect(signIn.snapshot().error).toBe('')
  expect(stored).toMatchObject({ url: sandbox.url, user: username, remember })
  // Unticked, nothing may remain, not even the key of another account that was stored at the
  // start.
  expect([stored.password, Boolean(stored.token), stored.e2eKey?.length]).toEqual(
    remember ? [password, true, 44] : [undefined, false, undefined],
  )
})

test('new terms are asked about again and go along with the next try', async () => {
  const { username, password } = makeAccount()
  const { signIn, ctl } = await setUp()
  // The options were loaded with the older version, so the first try sends that one and is
  // refused. The refusal takes back the consent and reloads the options, and the second try waits
  // for the reload.
  sandbox.control({ action: 'terms', version: '2027-01-01' })
  signIn.edit({ username, password })
  await signIn.submit()
  expect(signIn.snapshot().error).toBe('用户协议已更新，请重新阅读并同意')
  expect(signIn.agreement.snapshot().agreed).toBe(false)
  signIn.agreement.setAgreed(true)
  await signIn.submit()
  expect(signIn.snapshot().error).toBe('')
  expect(ctl.login.mock.lastCall?.[4]).toMatchObject({ consentVersion: '2027-01-01', surface: 'login' })
})

test('an account that needs its phone number first goes on there with what was typed', async () => {
  const { signIn, ctl, stored } = await setUp()
  signIn.setRegistering(true)
  signIn.agreement.setAgreed(true)
  const username = `mia${Date.now().toString(36)}`
  // Without a matching confirmation `canSubmit` is false and `submit` returns without asking the
  // relay.
  signIn.edit({ username, password: 'long enough', confirmation: 'long enough' })
  await signIn.submit()
  const { tab, phoneNotice, prefill, error } = signIn.snapshot()
  expect([tab, phoneNotice, error]).toEqual(['phone', '在中国大陆注册需要先验证手机号', ''])

  // The form starts from the name and password typed on the other tab. The consent has to be given
  // again, since the move to the phone tab reset it.
  const form = new SmsSignIn('signin', signIn.host(), clock, { prefill })
  signIn.agreement.setAgreed(true)
  await provePhone(form, newNumber())
  // The number is new, so the relay knows no account for it and the user chooses how to go on.
  expect(form.snapshot().step.kind).toBe('choose')
  form.choose('register')
  await form.complete()
  expect([form.snapshot().error, signIn.snapshot().error]).toEqual(['', ''])
  expect(ctl.connectWithKey).toHaveBeenCalledWith(
    sandbox.url,
    expect.any(String),
    username,
    expect.any(CryptoKey),
    expect.stringMatching(/^m-/),
    expect.any(String),
  )
  // It lasts, as a sign-in by code does.
  expect([stored.remember, stored.password, stored.e2eKey?.length]).toEqual([true, undefined, 44])
})

test('whoever registers is signed in, also when the line broke and the browser has asked once more', async () => {
  const { signIn, ctl } = await setUp()
  // With these hints the relay lets somebody register without a phone number first.
  const abroad = { 'x-tovra-hints': 'tz=Europe/Lisbon; pf=web' }
  ctl.login.mockImplementation((url, username, password, register, options) =>
    login({ url, username, password, register, ...options }, abroad, async (...request) => {
      // The first request makes the account and its answer is dropped; the second finds the name
      // taken. `SignIn` then tries the same name and password as a plain sign-in, which works
      // because the account is the user's own.
      if (register) await fetch(...request)
      return fetch(...request)
    }),
  )
  signIn.setRegistering(true)
  const password = 'long enough'
  signIn.edit({ username: `luna${Date.now().toString(36)}`, password, confirmation: password })
  signIn.agreement.setAgreed(true)
  await signIn.submit()
  expect(signIn.snapshot().error).toBe('')
  expect(ctl.connectWithKey).toHaveBeenCalledOnce()
})

test.each([
  [
    'no answer came',
    () => {
      throw new TypeError('Failed to fetch')
    },
  ],
  ['the answer got lost on its way', () => new Response('{}', { status: 502 })],
  ['half an answer came', () => new Response('{"token":')],
])('whoever registers again since %s is signed in; a name of somebody else stays taken', async (_, reply) => {
  const { signIn, ctl, stored } = await setUp()
  let isLost = true
  const abroad = { 'x-tovra-hints': 'tz=Europe/Lisbon; pf=web' }
  ctl.login.mockImplementation((url, username, password, register, options) =>
    login({ url, username, password, register, ...options }, abroad, async (...request) => {
      // The relay gets the request and acts on it in any case; just its answer is replaced. So a
      // registration that looks failed has made the account.
      const answer = await fetch(...request)
      return isLost ? reply() : answer
    }),
  )
  const register = async (username: string) => {
    signIn.edit({ username, password: 'long enough', confirmation: 'long enough' })
    signIn.agreement.setAgreed(true)
    await signIn.submit()
    return signIn.snapshot().error
  }
  signIn.setRegistering(true)
  const username = `nova${Date.now().toString(36)}`
  const taken = makeAccount().username
  // A lost answer leaves it open whether the account exists. The next try hears that the name is
  // taken and attempts to sign in, but the password isn't that of the other person's account, so
  // the message about the taken name stands.
  expect(await register(taken)).not.toBe('')
  isLost = false
  expect(await register(taken)).toBe('这个账号名已经有人用了')
  isLost = true
  expect(await register(username)).not.toBe('')
  isLost = false
  // Here the lost try did make the account: the name is taken, the password fits, and the user is
  // in.
  expect(await register(username)).toBe('')
  expect([ctl.connectWithKey.mock.calls.length, stored.user]).toEqual([1, username])
})

test('a number with an account signs in without its password', async () => {
  const number = newNumber()
  const { username } = makeAccount({ phone: `+86${number}` })
  // A password left over from before must not outlive a sign-in by code, which stores none.
  const { signIn, stored, ctl } = await setUp({ 'tovra.pw': 'old' })
  await provePhone(new SmsSignIn('signin', signIn.host(), clock), number)
  expect(ctl.connectWithKey).toHaveBeenCalledTimes(1)
  expect(stored).toMatchObject({ user: username, remember: true, password: undefined })
})

test('the number that a code went to is forgotten once somebody signs in with another service', async () => {
  const stored = memoryKeyValue()
  // Gives the kept code a storage of its own, so that it can be looked up below and doesn't leak
  // into other tests.
  vi.stubGlobal('localStorage', { getItem: stored.get, removeItem: stored.remove, setItem: stored.set })
  const { signIn, ctl } = await setUp()
  const form = new SmsSignIn('signin', signIn.host(), clock)
  const number = newNumber()
  form.code.setPhone(number)
  await form.code.send()
  const account = makeAccount()
  const { token = '' } = await login({ url: sandbox.url, ...account, register: false }, {}, fetch)
  // Without escrow the key can't be had from the token alone, so this sign-in ends at the password
  // form and the number stays kept. The next one succeeds, and only success forgets it.
  await signIn.signedIn({ token, username: account.username, escrow: false })
  expect(keptSignInCode.get(clock)?.phone).toBe(number)
  await signIn.signedIn({ token, username: account.username })
  expect(ctl.connectWithKey).toHaveBeenCalledOnce()
  expect(keptSignInCode.get(clock)).toBeUndefined()
  vi.unstubAllGlobals()
})

test('where the key needs the password, the user is asked for it once', async () => {
  const number = newNumber()
  // The account is recognised by its number, but its key opens with the password alone. None is
  // stored, so the password tab opens with the name filled in.
  const { username } = makeAccount({ phone: `+86${number}`, escrow: false })
  const { signIn, ctl } = await setUp()
  await provePhone(new SmsSignIn('signin', signIn.host(), clock), number)
  expect(signIn.snapshot()).toMatchObject({
    tab: 'password',
    needsPassword: true,
    draft: { username, password: '' },
  })
  expect(ctl.connectWithKey).not.toHaveBeenCalled()
})

test('a forgotten password is replaced after the number is proven', async () => {
  const number = newNumber()
  const { username } = makeAccount({ phone: `+86${number}` })
  const { signIn, ctl } = await setUp()
  const unknown = new SmsSignIn('reset', signIn.host(), clock)
  await provePhone(unknown, newNumber())
  // A number without an account leads to no reset page, whatever its code.
  expect(unknown.snapshot().step.kind).toBe('not-linked')

  await provePhone(new SmsSignIn('reset', signIn.host(), clock), number)
  expect(signIn.snapshot().page).toMatchObject({ kind: 'reset-password', username })
  // Five characters are fewer than the eight required, so this is refused before the relay is
  // asked, and the proof of the number still holds for the next try.
  signIn.editNewPassword('short')
  await signIn.setNewPassword()
  expect(signIn.snapshot().error).toBe('密码至少 8 位')
  signIn.editNewPassword('brand new secret')
  await signIn.setNewPassword()
  // The arguments after the URL are name and password: the sign-in uses the new password without
  // the user typing it again.
  expect(ctl.login.mock.lastCall?.slice(1, 3)).toEqual([username, 'brand new secret'])
  expect(ctl.connectWithKey).toHaveBeenCalledTimes(1)
})

// In both rows the relay has set the password, but its first answer is lost. `tries` is how often
// the user has to press the button: twice when the request fails, once when the browser repeats it
// by itself and gets a 401 because the token has ended.
test.each([
  ['signs in with the next try', 2, () => Promise.reject(new TypeError('Failed to fetch'))],
  ['signs in when the browser asks once more', 1, (ask: () => Promise<Response>) => ask()],
])('a new password whose confirmation got lost %s', async (_, tries, then) => {
  const number = newNumber()
  const { username } = makeAccount({ phone: `+86${number}` })
  const { signIn, ctl } = await setUp()
  await provePhone(new SmsSignIn('reset', signIn.host(), clock), number)
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const reply = await fetch(url, init)
    if (!url.endsWith('/account/password')) return reply
    // Taken away before the reply, so just the first request for the password is disturbed.
    // `fetch` in this scope is still the real one.
    vi.unstubAllGlobals()
    return then(() => fetch(url, init))
  })
  signIn.editNewPassword('brand new secret')
  for (let left = tries; left > 0; left--) {
    // Checked before each try: a lost answer alone must not sign anybody in.
    expect(ctl.connectWithKey).not.toHaveBeenCalled()
    await signIn.setNewPassword()
  }
  expect(ctl.connectWithKey.mock.calls.map((call) => call[2])).toEqual([username])
})

const remembered = { 'tovra.user': 'mia', 'tovra.pw': 'secret', 'tovra.rememberPw': '1' }

test('the remembered password goes with another name, and at once when it is unticked', async () => {
  const { signIn, stored } = await setUp(remembered)
  const password = () => signIn.snapshot().draft.password
  expect(signIn.snapshot()).toMatchObject({ tab: 'password', remember: true })
  expect(password()).toBe('secret')
  // `mi` isn't the stored user, so the remembered password is cleared. `select` further down was
  // typed by hand, so it survives the change to `mio`.
  signIn.edit({ username: 'mi' })
  expect(password()).toBe('')
  signIn.edit({ username: 'mia', password: 'select' })
  signIn.edit({ username: 'mio' })
  expect(password()).toBe('select')
  // Nothing is submitted after this; the storage has to be empty right away.
  signIn.setRemember(false)
  expect([stored.password, stored.rememberPasswordChecked]).toEqual([undefined, false])
})

test('a lost network keeps the form for another try', async () => {
  const { signIn, ctl } = await setUp()
  ctl.login.mockResolvedValue({ error: 'Failed to fetch' })
  signIn.edit({ username: 'mia', password: 'secret' })
  await signIn.submit()
  expect(signIn.snapshot()).toMatchObject({ error: '连不上服务器：Failed to fetch', busy: false })
})

test.each([
  ['left as it is', [], true],
  ['with something added', ['secretx'], true],
  ['with its end or its beginning taken off', ['secre', 'ecre'], true],
  ['once the field was emptied', ['', 's'], false],
  ['written over', ['n', 'new'], false],
])('a remembered password is never shown: %s', async (_, edits, isRemembered) => {
  const { signIn } = await setUp(remembered)
  // Each edit is compared with the one before. Cutting `secret` down to `secre` and `ecre` still
  // leaves part of the remembered password, so it stays hidden. After the field was empty, `s` is
  // the user's own, and `edit` never sets the mark again.
  for (const password of edits) signIn.edit({ password })
  expect(signIn.snapshot().draft.isRemembered).toBe(isRemembered)
})

/** Anna's code is being checked, or her key is being fetched, when she hands the phone to Bert. */
test.each(['/auth/phone/verify', '/account/e2e-key'])(
  'whoever has left the tab isn’t signed in by what was under way: %s',
  async (path) => {
    const number = newNumber()
    makeAccount({ phone: `+86${number}` })
    const bert = makeAccount()
    const { signIn, stored, ctl } = await setUp()
    const form = new SmsSignIn('signin', signIn.host(), clock)
    const ended: unknown[] = []
    let goOn = () => {}
    // The promise runs its function at once, so `goOn` is the real one before anybody calls it.
    const held = new Promise<void>((resolve) => {
      goOn = resolve
    })
    const reached = new Promise<void>((resolve) => {
      const { fetch } = globalThis
      vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
        if (url.endsWith('/logout')) ended.push(url)
        const reply = await fetch(url, init)
        // Holds Anna's answer but not Bert's: his sign-in calls `ctl.login` before it needs a key.
        // Without this condition his own request for the key would wait for `goOn`, which comes
        // after his submit.
        if (url.endsWith(path) && ctl.login.mock.calls.length === 0) {
          resolve()
          await held
        }
        return reply
      })
    })
    // Not awaited yet, since it can't finish before `goOn`.
    const proving = provePhone(form, number)
    await reached
    signIn.showTab('password')
    form.leave()
    expect([signIn.snapshot().busy, form.code.snapshot().step]).toEqual([false, undefined])
    signIn.agreement.setAgreed(true)
    signIn.edit(bert)
    await signIn.submit()
    // Anna's answer arrives when Bert is already signed in, which is the moment it could replace
    // his account.
    goOn()
    await proving
    vi.unstubAllGlobals()
    expect(ctl.connectWithKey.mock.calls.map((call) => call[2])).toEqual([bert.username])
    expect(stored.user).toBe(bert.username)
    // Leaving ends the check, but the number stays in the form. One logout is sent, while Bert
    // remains the stored user.
    expect(form.code.snapshot().phone).toBe(number)
    expect(ended).toHaveLength(1)
  },
)

test('why the phone number comes first is told on its own page only', async () => {
  const { signIn, ctl } = await setUp()
  // Makes the refusal open a page of its own, where the reason is part of `page`, instead of the
  // phone tab with its `phoneNotice`.
  signIn.isPhoneFirst = () => false
  signIn.setRegistering(true)
  signIn.agreement.setAgreed(true)
  ctl.login.mockResolvedValue({ error: 'Phone first', code: 'phone_required_for_signup', status: 403 })
  signIn.edit({ username: 'mia', password: 'long enough', confirmation: 'long enough' })
  await signIn.submit()
  expect(signIn.snapshot().page).toMatchObject({ notice: 'Phone first', prefill: { username: 'mia' } })
  signIn.show({ kind: 'main' })
  // `show` replaces the whole page, so the notice and the typed credentials don't turn up on a
  // phone page opened for another purpose.
  signIn.show({ kind: 'phone', intent: 'reset' })
  expect(signIn.snapshot()).toMatchObject({ page: { kind: 'phone', intent: 'reset' }, phoneNotice: '' })
  expect(signIn.snapshot().page).not.toHaveProperty('notice')
})
