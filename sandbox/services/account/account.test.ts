/*
 * Walks through the life of an account over HTTP: offers and refusals at sign-in, signing up by
 * name or by phone number, binding a phone, linking an Apple ID, changing the password and
 * deleting the account. Tests make their accounts through the sandbox's control or through the
 * sign-up itself, then send requests and compare status and body. Most behaviour depends on the
 * region hints: without them a caller counts as being in mainland China, with the "abroad" headers
 * as overseas. All tests share one server and one fault list, which must be empty at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { smsCode } from '../../sms.ts'
import type { Credentials } from '../../testPhone.ts'
import { request } from '../../testRequest.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 100 })
})

afterAll(() => {
  // Covers every account at once. Wrong passwords, early resends and other refusals provoked here
  // are ordinary answers, so none of them may be noted as a fault.
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

const abroad = { 'x-tovra-hints': 'tz=Europe/Lisbon; pf=web' }

/**
 * Takes the arguments of request without the first, the server's address. Only status and body are
 * passed on, so that toEqual can compare a whole reply.
 */
const ask = async (...args: Parameters<typeof request> extends [string, ...infer Rest] ? Rest : never) => {
  const { status, body } = await request(sandbox.url, ...args)
  return { status, body }
}

const makeAccount = (traits: object = {}) => sandbox.control({ action: 'account', ...traits }) as Credentials

/**
 * Signs in through the real login and returns the credentials along with ready-made headers.
 * Traits go to the control order, for example bindRequired for an account that still lacks a
 * phone.
 */
async function signIn(traits: object = {}) {
  const account = makeAccount(traits)
  const { body } = await ask('POST', '/login', account)
  return { ...account, headers: { authorization: `Bearer ${body.token}` } }
}

/**
 * The first number handed out is +8613900001001. Every call gives a new one, so the wait between
 * two codes to one number never holds up another test.
 */
let lastNumber = 13_900_001_000
const newNumber = () => `+86${++lastNumber}`

/**
 * Uses the number itself as request id. A second call for the same number therefore gets the
 * earlier challenge back instead of being refused as too soon, and the right code works on it
 * again.
 */
async function provePhone(phone: string) {
  const sent = await ask('POST', '/auth/phone/send', { phone, requestId: phone, lang: 'zh' })
  const code = {
    challenge: sent.body.challenge,
    code: smsCode,
    respond: 'json',
    surface: 'phone',
    lang: 'zh',
  }
  return (await ask('POST', '/auth/phone/verify', code)).body
}

test('the offer for signing in follows the hints', async () => {
  const home = await ask('GET', '/cn/auth/login/config')
  expect(home.body).toMatchObject({ presentation: 'mainland', methods: { phone: true, google: false } })
  const away = await ask('GET', '/auth/login/config', undefined, abroad)
  expect(away.body).toMatchObject({ presentation: 'overseas', methods: { phone: false, google: true } })
})

test('a refused sign-in says why, in the language asked for', async () => {
  const { username } = makeAccount()
  const wrong = { username, password: 'wrong' }
  expect(await ask('POST', '/login', wrong)).toEqual({
    status: 401,
    body: { error: '账号或密码不对', code: 'bad_credentials' },
  })
  // The language in the body wins over the one in the header.
  const english = await ask('POST', '/login', { ...wrong, lang: 'en' }, { 'accept-language': 'zh-CN' })
  expect(english.body.error).toBe('Wrong username or password')
  // The password is wrong here too, but the outdated consent is what gets reported, so it is
  // checked first.
  const outdated = await ask('POST', '/login', { ...wrong, consentVersion: '2020-01-01' })
  expect(outdated.body.code).toBe('consent_outdated')
})

test('signing up in mainland China needs a phone, elsewhere a name and a password', async () => {
  const newcomer = { username: 'Nova', password: 'long enough' }
  expect((await ask('POST', '/register', newcomer)).body.code).toBe('phone_required_for_signup')
  // The refusal before left nothing behind: the same name is still free. It is stored in lower
  // case, hence "nova" in the reply.
  const made = await ask('POST', '/register', newcomer, abroad)
  expect(made.body).toMatchObject({ username: 'nova', identity: { regime: 'overseas', bindRequired: false } })
  expect((await ask('POST', '/register', newcomer, abroad)).body.code).toBe('username_taken')
})

test('a number without an account gets one, once', async () => {
  const phone = newNumber()
  const { kind, pending } = await provePhone(phone)
  expect(kind).toBe('binding-required')
  const order = {
    mode: 'register',
    pending,
    username: 'mira',
    password: 'long enough',
    completionId: 'c1',
    surface: 'phone',
    respond: 'json',
    lang: 'zh',
  }
  expect((await ask('POST', '/auth/phone/complete', order)).body.username).toBe('mira')
  // Repeating the order with the same completionId gives the same success and not
  // "username_taken", so a client that lost the reply can simply try again.
  expect((await ask('POST', '/auth/phone/complete', order)).body.username).toBe('mira')
  // The number now has an account, so the same proof signs in directly instead of asking for a
  // binding.
  expect(await provePhone(phone)).toMatchObject({ kind: 'authenticated', username: 'mira' })
})

test('codes are sent one at a time, and a wrong one is refused', async () => {
  const phone = newNumber()
  const first = await ask('POST', '/auth/phone/send', { phone, requestId: 'a' })
  expect((await ask('POST', '/auth/phone/send', { phone, requestId: 'a' })).body.challenge).toBe(
    first.body.challenge,
  )
  // Another request id asks for a new message. At speed 100 the wait of a minute shrinks to 600
  // ms, and this request has to fall within it.
  const hasty = await ask('POST', '/auth/phone/send', { phone, requestId: 'b' })
  expect(hasty).toMatchObject({ status: 429, body: { resendAt: first.body.resendAt } })
  const { challenge } = first.body
  const wrong = await ask('POST', '/auth/phone/verify', { challenge, code: '000000', respond: 'json' })
  expect(wrong.body.code).toBe('code_wrong')
})

test('an account that must bind a phone may write nothing until it has', async () => {
  const { headers } = await signIn({ bindRequired: true })
  const message = { id: 'message-1', to: 'lin', body: 'hi' }
  // The same message is sent before and after the binding, so only the missing phone can explain
  // the refusal.
  const refused = await ask('POST', '/app/im/send', message, headers)
  expect(refused).toMatchObject({ status: 451, body: { code: 'phone_binding_required' } })
  const order = { phone: newNumber(), requestId: 'r', purpose: 'bind' }
  const { challenge } = (await ask('POST', '/account/phone/send', order, headers)).body
  const bound = await ask('POST', '/account/phone/verify', { challenge, code: smsCode }, headers)
  expect(bound.body.identity.bindRequired).toBe(false)
  expect((await ask('POST', '/app/im/send', message, headers)).status).toBe(200)
})

test('an Apple ID opens the account that it was linked to', async () => {
  const nonce = async () => (await ask('POST', '/auth/apple/nonce', {})).body.nonce
  // The identity token stays the same and so stands for one Apple ID, while each proof fetches its
  // own nonce. The code is left to the caller, because a code works only once.
  const prove = async (code: string) => ({
    identityToken: 'apple-1',
    authorizationCode: code,
    nonce: await nonce(),
    surface: 'apple',
  })
  const first = await ask('POST', '/auth/apple/native', await prove('one'), abroad)
  expect(first.body).toMatchObject({ kind: 'link-required', needsPhone: false })
  // The nonce is new, so it is the reused code "one" that is refused.
  expect((await ask('POST', '/auth/apple/native', await prove('one'))).body.code).toBe('apple_code_invalid')
  const { ticket } = first.body
  const order = { ticket, mode: 'login', ...makeAccount(), surface: 'link', respond: 'json' }
  const linked = await ask('POST', '/auth/link/complete', order, abroad)
  expect(linked.body.kind).toBe('authenticated')
  // No ticket this time: a new code for the same Apple ID is enough once the link exists.
  const later = await ask('POST', '/auth/apple/native', await prove('two'), abroad)
  expect(later.body).toMatchObject({ kind: 'authenticated', username: linked.body.username })
})

test('a new password brings a new token; a deleted account is gone', async () => {
  const { headers, username, password } = await signIn()
  const change = { intent: 'change', password: 'a new secret' }
  const wrong = await ask('POST', '/account/password', { ...change, currentPassword: 'no' }, headers)
  expect(wrong.body.code).toBe('password_wrong')
  const { token } = (
    await ask('POST', '/account/password', { ...change, currentPassword: password }, headers)
  ).body
  // The change ends the token it was requested with. Only the token in its reply goes on working,
  // and the deletion below relies on it.
  expect((await ask('GET', '/account/me', undefined, headers)).body.code).toBe('password_changed')
  const renewed = { authorization: `Bearer ${token}` }
  const deleted = await ask('POST', '/account/delete-self', { currentPassword: 'a new secret' }, renewed)
  expect(deleted.body).toEqual({ ok: true })
  expect((await ask('POST', '/logout', undefined, renewed)).status).toBe(401)
  // Even the right password no longer helps, as the account itself is gone.
  expect((await ask('POST', '/login', { username, password: 'a new secret' })).status).toBe(401)
})
