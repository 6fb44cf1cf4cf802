/*
 * Plays a client against the sandbox's HTTP interface, with real requests to one server that the
 * tests share. A test usually makes an account through `sandbox.control`, signs in for a bearer
 * header and sends its requests through `ask`, which hands back the status and the parsed body.
 * What one test leaves in the server is still there for the next, so usernames and phone numbers
 * must not collide between tests. A refusal that a test expects must not be noted as a fault
 * either, since the list of faults has to be empty at the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../server.ts'
import { smsCode } from '../sms.ts'
import { type Credentials, TestPhone } from '../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 1000 })
})

afterAll(() => {
  // A fault noted during any test fails the run here, after the last test, and not in the test
  // that caused it.
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

const abroad = { 'x-tovra-hints': 'tz=Europe/Lisbon; pf=web' }

/**
 * The content type and the body are sent only when `body` is given, because spreading `undefined`
 * adds nothing. The reply is parsed as JSON whatever its status, so an endpoint that answers with
 * an empty body makes this throw.
 */
async function ask(method: string, path: string, body?: object, headers: Record<string, string> = {}) {
  const reply = await fetch(`${sandbox.url}${path}`, {
    method,
    headers: { ...headers, ...(body && { 'content-type': 'application/json' }) },
    ...(body && { body: JSON.stringify(body) }),
  })
  return { status: reply.status, body: await reply.json() }
}

const makeAccount = (traits: object = {}) => sandbox.control({ action: 'account', ...traits }) as Credentials

/**
 * Logs in with the made account as the request body and returns it together with the ready header.
 * The status isn't checked: a login without a token shows only later, as `Bearer undefined`.
 */
async function signIn(traits: object = {}) {
  const account = makeAccount(traits)
  const { body } = await ask('POST', '/login', account)
  return { ...account, headers: { authorization: `Bearer ${body.token}` } }
}

/**
 * Raised before it is used, so the first number is +8613900001001. A new number for each call
 * keeps one test from meeting a phone that another has bound or sent a code to.
 */
let lastNumber = 13_900_001_000
const newNumber = () => `+86${++lastNumber}`

/**
 * The challenge ties the code to the number that it was sent to. The phone doubles as `requestId`,
 * so a second round for the same number repeats that id and must still work.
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
  // The header asks for Chinese and the body for English: `lang` in the body has to win.
  const english = await ask('POST', '/login', { ...wrong, lang: 'en' }, { 'accept-language': 'zh-CN' })
  expect(english.body.error).toBe('Wrong username or password')
  // The password is wrong here too, so this also fixes the order of the checks: the consent
  // version comes before the password, or the code would be `bad_credentials`.
  const outdated = await ask('POST', '/login', { ...wrong, consentVersion: '2020-01-01' })
  expect(outdated.body.code).toBe('consent_outdated')
})

test('signing up in mainland China needs a phone, elsewhere a name and a password', async () => {
  const newcomer = { username: 'Nova', password: 'long enough' }
  expect((await ask('POST', '/register', newcomer)).body.code).toBe('phone_required_for_signup')
  const made = await ask('POST', '/register', newcomer, abroad)
  // `Nova` was sent and `nova` comes back: names are put in lower case.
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
  // The same order once more, as a client repeats it after a lost reply. It must give the account
  // already made and not complain that the name is taken.
  expect((await ask('POST', '/auth/phone/complete', order)).body.username).toBe('mira')
  // The number belongs to `mira` by now, so the same proof signs in instead of asking for a
  // binding.
  expect(await provePhone(phone)).toMatchObject({ kind: 'authenticated', username: 'mira' })
})

test('codes are sent one at a time, and a wrong one is refused', async () => {
  const phone = newNumber()
  const first = await ask('POST', '/auth/phone/send', { phone, requestId: 'a' })
  expect((await ask('POST', '/auth/phone/send', { phone, requestId: 'a' })).body.challenge).toBe(
    first.body.challenge,
  )
  // Another `requestId` counts as a second sending and comes too early. `resendAt` stays that of
  // the first, so a refused try doesn't lengthen the wait.
  const hasty = await ask('POST', '/auth/phone/send', { phone, requestId: 'b' })
  expect(hasty).toMatchObject({ status: 429, body: { resendAt: first.body.resendAt } })
  const { challenge } = first.body
  const wrong = await ask('POST', '/auth/phone/verify', { challenge, code: '000000', respond: 'json' })
  expect(wrong.body.code).toBe('code_wrong')
})

test('an account that must bind a phone may write nothing until it has', async () => {
  const { headers } = await signIn({ bindRequired: true })
  const message = { id: 'message-1', to: 'lin', body: 'hi' }
  const refused = await ask('POST', '/app/im/send', message, headers)
  expect(refused).toMatchObject({ status: 451, body: { code: 'phone_binding_required' } })
  const order = { phone: newNumber(), requestId: 'r', purpose: 'bind' }
  // These two paths must stay open to an account without a phone, or it could never leave that
  // state.
  const { challenge } = (await ask('POST', '/account/phone/send', order, headers)).body
  const bound = await ask('POST', '/account/phone/verify', { challenge, code: smsCode }, headers)
  expect(bound.body.identity.bindRequired).toBe(false)
  // The refused message goes through unchanged, id and bearer header included, so only the missing
  // phone had stood in its way.
  expect((await ask('POST', '/app/im/send', message, headers)).status).toBe(200)
})

test('an Apple ID opens the account that it was linked to', async () => {
  const nonce = async () => (await ask('POST', '/auth/apple/nonce', {})).body.nonce
  const prove = async (code: string) => ({
    identityToken: 'apple-1',
    authorizationCode: code,
    nonce: await nonce(),
    surface: 'apple',
  })
  const first = await ask('POST', '/auth/apple/native', await prove('one'), abroad)
  expect(first.body).toMatchObject({ kind: 'link-required', needsPhone: false })
  // `prove` fetches a new nonce each time, so what fails here is the code `one`, which the first
  // request has used up.
  expect((await ask('POST', '/auth/apple/native', await prove('one'))).body.code).toBe('apple_code_invalid')
  const { ticket } = first.body
  const order = { ticket, mode: 'login', ...makeAccount(), surface: 'link', respond: 'json' }
  const linked = await ask('POST', '/auth/link/complete', order, abroad)
  expect(linked.body.kind).toBe('authenticated')
  // The identity token is the same and only the code is new: the link made above is what opens the
  // account, without another ticket.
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
  expect((await ask('GET', '/account/me', undefined, headers)).body.code).toBe('password_changed')
  const renewed = { authorization: `Bearer ${token}` }
  const deleted = await ask('POST', '/account/delete-self', { currentPassword: 'a new secret' }, renewed)
  expect(deleted.body).toEqual({ ok: true })
  expect((await ask('POST', '/logout', undefined, renewed)).status).toBe(401)
  // This password was valid until the deletion, so the 401 shows that the account is gone.
  expect((await ask('POST', '/login', { username, password: 'a new secret' })).status).toBe(401)
})

test('a message reaches the other account and raises its unread count until it is read', async () => {
  const reader = makeAccount()
  const phone = await TestPhone.connect(sandbox, reader)
  const { headers } = await signIn()
  // The wait begins before the request, because the relay pushes the frame while the message is
  // being stored, ahead of the HTTP reply.
  const event = phone.next('im')
  const sent = await ask(
    'POST',
    '/app/im/send',
    { id: 'message-2', to: reader.username, body: '在吗' },
    headers,
  )
  expect(await event).toMatchObject({ event: 'message', conv: sent.body.conv, seq: 1 })
  const rows = async () => {
    const path = '/app/im/conversations?private=1&activityVersion=3'
    const { conversations } = (await ask('GET', path, undefined, phone.headers)).body
    return conversations.find(({ id }: { id: string }) => id === sent.body.conv)
  }
  expect(await rows()).toMatchObject({ unread: 1, last: { body: '在吗' } })
  await ask('POST', '/app/im/read', { conv: sent.body.conv, seq: 1 }, phone.headers)
  expect(await rows()).toMatchObject({ unread: 0 })

  const ack = phone.next('im-ack')
  const args = { id: 'message-3', conv: sent.body.conv, body: '在' }
  phone.send({ t: 'im-send', id: args.id, args })
  expect(await ack).toMatchObject({ id: args.id, seq: 2 })
  // The id that went over the socket is sent again over HTTP. Both ways share the stored messages,
  // so the answer is seq 2 and not a third message.
  expect((await ask('POST', '/app/im/send', args, phone.headers)).body.seq).toBe(2)
})

test('a cloud assistant runs each request once and hands its answers over in pages', async () => {
  const { headers } = await signIn()
  await ask('POST', '/cloud/claim', { requestKey: 'k' }, headers)
  const [workspace] = (await ask('GET', '/cloud/workspaces', undefined, headers)).body.workspaces
  const { workspaceId, generation } = workspace
  const command = { id: 'c-1', method: 'memory.delete', params: { id: 'm1' } }
  const order = { workspaceId, requestId: 'r-1', expectedGeneration: generation, command }
  const receipt = (await ask('POST', '/cloud/rpc', order, headers)).body
  // Repeating `requestId` must give an equal receipt. That the command ran once shows below, where
  // the receipt's call holds a single response.
  expect((await ask('POST', '/cloud/rpc', order, headers)).body).toEqual(receipt)
  expect((await ask('GET', `/cloud/rpc/${receipt.rpcId}?after=0`, undefined, headers)).body).toEqual({
    responses: [{ seq: 1, response: { id: 'c-1', ok: true, result: { removed: true } } }],
    state: 'done',
    done: true,
    nextSeq: 1,
  })
  const notices = `/cloud/rpc/notices?workspaceId=${workspaceId}&after=0`
  expect((await ask('GET', notices, undefined, headers)).body).toEqual({
    generation: 1,
    responses: [],
    nextSeq: 0,
  })
})
