/*
 * Runs signing in and binding with Apple and Google against a sandbox relay over HTTP, with the
 * phone's side mocked. One `phone` object plays the platform flag, the app id, the native plug-in
 * and the in-app browser. A test sets what the user or the system does there, then looks at the
 * result, the controller or the sandbox's accounts. The sandbox is started once and shared by all
 * tests, while `phone` is set back before each.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type Sandbox, startSandbox } from '../../../sandbox/server.ts'
import { linkApple, signInWithApple } from './apple.ts'
import { bindApple, bindGoogle } from './bind.ts'
import { signInWithGoogle } from './google.ts'

/**
 * Mock factories are moved above the imports, so what they use has to be made in `vi.hoisted`.
 */
const phone = vi.hoisted(() => ({
  isIos: true,
  appId: 'com.pemberlo.app',
  authorize: vi.fn(),
  webAuth: vi.fn(),
  visitPage: vi.fn(),
}))
vi.mock('#platform/native.ts', async (original) => ({
  ...(await original<object>()),
  isNativeApp: true,
  // A getter, so a test can change the platform after the import; a plain value would stay as it
  // was when the mock was made.
  get isIos() {
    return phone.isIos
  },
}))
vi.mock('#platform/appInfo.ts', () => ({ readAppInfo: async () => ({ id: phone.appId }) }))
// `phone` itself serves as the plug-in, as it has both `authorize` and `webAuth`.
vi.mock('#platform/plugins/appleSignIn.ts', () => ({ appleSignInPlugin: () => phone }))
vi.mock('#platform/inAppBrowser.ts', () => ({ visitPage: phone.visitPage }))

let sandbox: Sandbox

beforeAll(async () => {
  setLocale('zh')
  sandbox = await startSandbox({ speed: 1000 })
})
beforeEach(() => {
  Object.assign(phone, { isIos: true, appId: 'com.pemberlo.app' })
  // The reset also drops implementations set by an earlier test. Unless a test says otherwise, the
  // user approves as mia@apple.
  phone.authorize.mockReset().mockImplementation(async () => approved('mia@apple'))
  phone.webAuth.mockReset()
  phone.visitPage.mockReset()
})
// A fault noted by the sandbox fails the test even when its own expectations held.
afterEach(() => expect(sandbox.faults()).toEqual([]))
afterAll(() => sandbox.close())

/**
 * Counted up so that each approval has a new code; one that is used twice is turned down, as a
 * test below shows.
 */
let codes = 0
const approved = (appleId: string, code = `code ${++codes}`) => ({
  state: 'authorized',
  identityToken: appleId,
  authorizationCode: code,
})

function signedIn(traits: object = {}) {
  const { username } = sandbox.control({ action: 'account', ...traits }) as { username: string }
  const token = sandbox.world.tokens.issue(sandbox.world.accounts.get(username)!)
  const ctl = {
    identity: undefined,
    httpAuth: () => ({ base: sandbox.url, token }),
    fetchHosted: vi.fn(async () => {}),
    changed: vi.fn(),
  }
  return { username, token, fetchHosted: ctl.fetchHosted, ctl: ctl as unknown as MultiNodeController }
}

/** Where the user's tap on a page of the sandbox leads. */
async function tapOn(url: string, name: string) {
  // `bindGoogle` insists on an https url, while this request to the sandbox goes over plain http.
  const page = await (await fetch(url.replace('https:', 'http:'))).text()
  // The text between the tags must be the whole name, so the link of a longer name isn't picked.
  const [, link] = new RegExp(`href="([^"]*)">${name}<`).exec(page) ?? []
  // The page escapes `&` in the href; left as it is, the parameters after the first would not be
  // read apart.
  return link!.replaceAll('&#38;', '&')
}

const apple = () => signInWithApple(sandbox.url, { lang: 'zh' })
const google = (options = {}) => signInWithGoogle(sandbox.url, options)

test('an Apple ID has no account at first, and opens the one that it was added to', async () => {
  expect(await apple()).toMatchObject({ kind: 'link-required', ticket: expect.any(String) })
  const { ctl, username, fetchHosted } = signedIn()
  expect(await bindApple(ctl)).toEqual({ kind: 'bound' })
  // One fetch, because a success skips the extra refresh that follows an error.
  expect([ctl.identity?.regime, fetchHosted.mock.calls.length]).toEqual(['mainland', 1])
  expect(await apple()).toMatchObject({ kind: 'authenticated', username })
})

test.each([true, false])(
  'an Apple ID whose addition had no answer was added or not: %s',
  async (appleLinked) => {
    const { ctl, fetchHosted } = signedIn()
    // The refresh tells whether the relay had added the Apple ID, which the lost reply can't.
    fetchHosted.mockImplementation(async () => void Object.assign(ctl, { authMethods: { appleLinked } }))
    // Kept from before the spy is set; calling the global one inside `lose` would call the spy
    // again without end.
    const { fetch } = globalThis
    // Only the link request is lost. The nonce before it still comes from the sandbox.
    const lose = async (...request: Parameters<typeof fetch>) =>
      String(request[0]).endsWith('/account/apple/link')
        ? new Response(null, { status: 502 })
        : fetch(...request)
    vi.spyOn(globalThis, 'fetch').mockImplementation(lose)
    // Registered ahead of the expectation, so `fetch` is restored even if that fails.
    onTestFinished(() => void vi.mocked(globalThis.fetch).mockRestore())
    expect((await bindApple(ctl)).kind).toBe(appleLinked ? 'bound' : 'error')
  },
)

test('an Apple ID that is added late isn’t taken for the next person’s', async () => {
  const { ctl } = signedIn()
  // Another user signs in while the sheet is open, and only then does the approval arrive.
  phone.authorize.mockImplementationOnce(async () => {
    Object.assign(ctl, { username: 'eve' })
    return approved('late@apple')
  })
  await bindApple(ctl)
  expect(ctl.identity).toBeUndefined()
})

test('an authorization that was used before may be given anew', async () => {
  // Both sign-ins send the same authorization code; the second is the one that matters.
  phone.authorize.mockImplementation(async () => approved('lin@apple', 'the same'))
  await apple()
  expect(await apple()).toMatchObject({
    code: 'apple_code_invalid',
    retry: true,
    message: '这次 Apple 授权已经用过或过期了，请再点一次「通过 Apple 登录」。',
  })
})

test.each([
  ['an old app', { code: 'UNIMPLEMENTED' }, 'UNIMPLEMENTED', /请更新到最新版/],
  ['no Apple ID', { code: 'apple_signin_unavailable' }, 'apple_signin_unavailable', /登录 Apple ID 后再试/],
  ['a failure without a code', new Error('1001'), 'apple_signin_failed', /^通过 Apple 登录没有完成：1001$/],
])('Apple’s sheet tells of %s', async (_, thrown, code, message) => {
  phone.authorize.mockRejectedValue(thrown)
  expect(await apple()).toEqual({ kind: 'error', code, message: expect.stringMatching(message) })
})

test('only one of Apple’s sheets is open at a time', async () => {
  let cancel = (_: object) => {}
  // Keeps the first sheet open: its promise settles only when the test calls `cancel`.
  phone.authorize.mockReturnValueOnce(new Promise((resolve) => (cancel = resolve)))
  const first = apple()
  // The first call may still be waiting for its nonce here, and the second is refused all the
  // same.
  expect(await linkApple(sandbox.url, 'token', 'zh')).toMatchObject({ code: 'apple_signin_busy' })
  // The sheet opens only after the nonce has come over HTTP, which takes a while.
  await vi.waitFor(() => expect(phone.authorize).toHaveBeenCalled())
  cancel({ state: 'cancelled' })
  expect(await first).toEqual({ kind: 'cancelled' })
  // A cancel has to give the flag back, or this sign-in would be refused as busy.
  expect((await apple()).kind).not.toBe('error')
})

test.each([
  ['com.pemberlo.app', 'pemberlo'],
  ['com.dravenok.pemberlo', 'pemberlo-company'],
])('Google’s page leads back into %s', async (appId, callbackScheme) => {
  phone.appId = appId
  const { username } = signedIn({ google: true })
  phone.webAuth.mockImplementation(async ({ url }) => ({
    state: 'completed',
    url: await tapOn(url, username),
  }))
  // With `requireAttempt` the link has to name the attempt, so this also shows that the relay's
  // page sends it back.
  const result = await google({ consent: '2026-10-21', requireAttempt: true })
  expect(result).toEqual({ token: expect.any(String), username })
  expect(phone.webAuth.mock.lastCall?.[0]).toMatchObject({ callbackScheme, ephemeral: true })
})

test.each([
  ['given up', { state: 'cancelled' }, { cancelled: true }],
  [
    'that ends with the link of another',
    { state: 'completed', url: 'pemberlo://auth#token=t&user=eve&attempt=hers' },
    { error: expect.stringMatching(/^没有拿到这次登录的结果/) },
  ],
  ['without an answer', {}, { error: '登录页面没有打开：invalid native result' }],
])('a sign-in with Google %s signs nobody in', async (_, visit, result) => {
  // The second row is a complete sign-in of someone else: its attempt is 'hers', so the token in
  // it must not be taken.
  phone.webAuth.mockResolvedValue(visit)
  expect(await google()).toEqual(result)
})

test('on Android one page at a time waits for its own link', async () => {
  phone.isIos = false
  const { username } = signedIn({ google: true })
  const leave = vi.fn()
  phone.visitPage.mockImplementation(async (url, { onLink }) => {
    // Asked from within the first visit, while `running` is still set.
    expect(await google()).toEqual({ error: '请先完成正在进行的登录' })
    // A link of another attempt comes first and must leave the wait going.
    onLink('pemberlo://auth#token=t&user=eve&attempt=hers')
    // Not awaited, so the page can hand over `leave` without waiting for the tap.
    void tapOn(url, username).then(onLink)
    return leave
  })
  expect(await google()).toEqual({ token: expect.any(String), username })
  expect(leave).toHaveBeenCalledTimes(1)

  // This reaches the browser only because the sign-in before it gave the flag back.
  phone.visitPage.mockRejectedValue(new Error('no browser'))
  expect(await google()).toEqual({ error: 'no browser' })
})

test.each(['ios', 'android'])('a Google account is added on %s', async (platform) => {
  // Has to agree with the `platform` passed below: this flag decides how the app's identity is
  // found, the argument how the page is opened.
  phone.isIos = platform === 'ios'
  const { ctl, username, fetchHosted } = signedIn()
  phone.webAuth.mockImplementation(async ({ url }) => ({
    state: 'completed',
    url: await tapOn(url, 'Link Google'),
  }))
  phone.visitPage.mockImplementation(async (url, { onLink }) => {
    void tapOn(url, 'Link Google').then(onLink)
    return () => {}
  })
  expect(await bindGoogle(ctl, platform)).toEqual({ kind: 'bound' })
  expect(sandbox.world.accounts.get(username)?.googleLinked).toBe(true)
  // The visit is followed by exactly one refresh on either platform.
  expect(fetchHosted).toHaveBeenCalledTimes(1)
})

test('a page that was closed or leads elsewhere adds nothing, yet the account is looked at again', async () => {
  const { ctl, fetchHosted } = signedIn()
  // The link does tell of a Google binding, but of another attempt, so it proves nothing for this
  // one.
  phone.webAuth.mockResolvedValue({ state: 'completed', url: 'pemberlo://auth#bound=google&attempt=other' })
  expect(await bindGoogle(ctl, 'ios')).toMatchObject({ code: 'bad_callback' })
  phone.isIos = false
  phone.visitPage.mockImplementation(async (_, { onClosed }) => {
    // Closed before the page has even handed over its way to leave. The cancel comes after the 600
    // ms of grace, on the system's clock.
    onClosed()
    return () => {}
  })
  expect(await bindGoogle(ctl, 'android')).toEqual({ kind: 'cancelled' })
  // One refresh for each of the two visits, though neither of them added anything.
  expect(fetchHosted).toHaveBeenCalledTimes(2)
  // Turned away before the relay is asked for a page.
  expect(await bindGoogle(ctl, 'web')).toMatchObject({ code: 'not_supported' })
})

test('no page opens that isn’t encrypted', async () => {
  const { ctl } = signedIn()
  // Answers in place of the sandbox with a page url that is plain http.
  vi.stubGlobal('fetch', async () => Response.json({ url: 'http://relay.test/bind' }))
  expect(await bindGoogle(ctl, 'ios')).toMatchObject({ code: 'bad_response' })
  vi.unstubAllGlobals()
  expect(phone.webAuth).not.toHaveBeenCalled()
})
