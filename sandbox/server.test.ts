/*
 * Drives a running sandbox from the outside and checks what comes back: frames on a phone's
 * connection, answers to encrypted commands, plain HTTP replies and the faults noted for an
 * account. One server, fifty times faster than life, is shared by nearly all tests, so each reads
 * the faults of its own phone's account and not the whole list. Orders given through the sandbox's
 * control change accounts, computers or the link while a phone is connected. Frames sent by a
 * phone have no reply of their own, so tests send a ping or a further command and wait for its
 * answer before they look at the results.
 */
import { once } from 'node:events'
import { request } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from './server.ts'
import { type Credentials, TestPhone } from './testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 50 })
})

afterAll(() => sandbox.close())

/**
 * Takes anything with an account, so a phone can be passed as it is. Each fault becomes one line,
 * such as "frame shout: unknown frame", in the order in which the list holds them.
 */
const faultsOf = ({ account }: { account: string }) =>
  sandbox.faults(account).map(({ where, what }) => `${where}: ${what}`)

test('greets a phone with its account, then with its computers, in one region only', async () => {
  const phone = await TestPhone.connect(sandbox)
  // No wait is needed here: both frames have arrived by the time connect resolves.
  expect(phone.frames.map(({ t }) => t)).toEqual(['ready', 'hosts'])
  expect(phone.frames[0]).toMatchObject({ account: `id-${phone.account}` })
  expect(phone.frames[1]).toMatchObject({
    hosts: [
      { device: 'pc-studio', online: true, platform: 'darwin' },
      { device: 'pc-laptop', online: true, version: '1.5.0' },
      { device: 'pc-server', online: false, client: 'cli' },
    ],
  })
  const credentials = { username: phone.account, password: phone.password }
  // The same credentials are accepted in the other region, but the list there is empty, because
  // computers belong to one region and not to the account as a whole.
  const abroad = await TestPhone.connect(sandbox, credentials, 'intl')
  expect(abroad.frames[1]).toEqual({ t: 'hosts', hosts: [] })
  expect(faultsOf(phone)).toEqual([])
})

test('carries out an encrypted command and hands bytes over both ways', async () => {
  const phone = await TestPhone.connect(sandbox)
  const info = await phone.command('system.info')
  expect(info.result).toMatchObject({ homeDir: '/Users/demo', sessionsDelta: 1 })

  // The byte 250 is not valid UTF-8 and 0 ends strings in some formats, so a detour through text
  // anywhere on the way would show.
  const bytes = Buffer.from([0, 1, 2, 250])
  const chunk = { dir: '/Users/demo', name: 'a.bin', transferId: 't1', offset: 0, done: true }
  const written = await phone.command('fs.writeChunk', chunk, { bytes })
  expect(written.result).toEqual({ done: true, path: '/Users/demo/a.bin' })
  // Asks for nine bytes from offset 1 of a four-byte file. Reading past the end is allowed and
  // yields the three bytes that are left.
  const read = await phone.command('fs.readChunk', {
    path: '/Users/demo/a.bin',
    offset: 1,
    length: 9,
    binary: true,
  })
  expect(read.result).toEqual({ bytes: 3 })
  expect(Buffer.from(read.bytes!)).toEqual(bytes.subarray(1))
  expect(faultsOf(phone)).toEqual([])
})

test('an old computer knows nothing newer, and that is no fault', async () => {
  const phone = await TestPhone.connect(sandbox)
  // The phone sees the same refusal as for an invented method. The difference is in the faults: a
  // real method that this computer is too old for leaves none.
  const asked = phone.command('skills.list', {}, { host: 'pc-laptop' })
  await expect(asked).rejects.toThrow('Unknown method: skills.list')
  expect(faultsOf(phone)).toEqual([])
})

test('hanging up in the middle of an upload is no fault', async () => {
  const phone = await TestPhone.connect(sandbox)
  const upload = request(`${sandbox.url}/app/drive/upload/bin?uploadId=1&seq=0`, {
    method: 'POST',
    headers: {
      ...phone.headers,
      'content-type': 'application/octet-stream',
      'content-length': 9,
      expect: '100-continue',
    },
  })
  // Node holds the headers back until the first piece of body is written. None ever is, so they
  // have to be pushed out by hand.
  upload.flushHeaders()
  // The server's "continue" shows that it has taken the request and now waits for the nine
  // promised bytes, so the hang-up truly falls in the middle of the upload.
  await once(upload, 'continue')
  // Destroying an unanswered request emits an error, which would bring down the test run without a
  // listener.
  upload.on('error', () => {}).destroy()
  // A full round trip gives the server time to notice the hang-up before the faults are read, and
  // shows that it still answers.
  expect((await fetch(`${sandbox.url}/account/me`, { headers: phone.headers })).status).toBe(200)
  expect(faultsOf(phone)).toEqual([])
})

test('refuses what nobody documented and notes it for the account', async () => {
  const phone = await TestPhone.connect(sandbox)
  await expect(phone.command('system.selfDestruct')).rejects.toThrow('Unknown method: system.selfDestruct')
  await expect(phone.command('memory.list', { limit: '5' })).rejects.toThrow('params.limit')
  phone.send({ t: 'shout' })
  // Four base64 characters carry three bytes, so the part before the dot is the "IV of 3 bytes" in
  // the fault expected below.
  phone.send({ t: 'to-host', host: 'pc-studio', payload: 'AAAA.BBBB' })
  // Neither bad frame is answered. Frames are handled in order, so once the pong is here both have
  // been dealt with and their faults noted.
  phone.send({ t: 'ping' })
  await phone.next('pong')
  const reply = await fetch(`${sandbox.url}/account/me?verbose=1`, { headers: phone.headers })
  expect(reply.status).toBe(400)
  expect(faultsOf(phone)).toEqual([
    'command system.selfDestruct: unknown method',
    'command memory.list: params.limit must be a whole number from 0',
    'frame shout: unknown frame',
    'frame to-host: payload has an IV of 3 bytes',
    'GET /account/me: query has an unknown field verbose',
  ])
  // The query limits the deletion to this account; faults of other accounts stay.
  await fetch(`${sandbox.url}/sandbox/faults?account=${phone.account}`, { method: 'DELETE' })
  expect(faultsOf(phone)).toEqual([])
})

test('stays silent for a computer that is offline or unknown', async () => {
  const phone = await TestPhone.connect(sandbox)
  // These commands get no answer, so awaiting them would hang the test.
  for (const host of ['pc-server', 'pc-nowhere']) void phone.command('system.info', {}, { host })
  // The answer to this later command marks the point at which the silence of the other two is
  // judged. It is also the single message counted next.
  await phone.command('system.info')
  expect(phone.messages).toHaveLength(1)
  expect(phone.frames.some(({ t }) => t === 'error')).toBe(false)
  // Asking a computer that is merely offline is normal; only the unknown name is noted.
  expect(faultsOf(phone)).toEqual(['frame to-host: there is no computer pc-nowhere'])
})

test('a computer that was removed may still be asked by a phone that knows nothing of it', async () => {
  const phone = await TestPhone.connect(sandbox)
  // The wait is set up before the frame goes out, so the answer cannot slip by. Its arrival proves
  // that the computer is gone before it is asked again.
  const hosts = phone.next('hosts')
  phone.send({ t: 'forget-host', device: 'pc-server' })
  await hosts
  void phone.command('system.info', {}, { host: 'pc-server' })
  await phone.command('system.info')
  // Unlike pc-nowhere in the test before, pc-server did exist once, so a phone with an outdated
  // list is not to blame.
  expect(faultsOf(phone)).toEqual([])
})

// Each row holds a method, its parameters and the reason for refusal. The shapes are accepted; it
// is the world, the conversation or the question named in them that does not fit. The same reason
// must reach both the phone and the fault list.
test.each([
  ['memory.list', { limit: 5, world: 'code' }, 'memory.list is unknown in the world "code"'],
  [
    'sessions.get',
    { id: 'workspace-main', world: 'code' },
    'the conversation workspace-main belongs to the world "workspace"',
  ],
  ['agent.answer', { questionId: 'q-1', selected: ['a'] }, 'nobody asked the question q-1'],
  [
    'agent.permission',
    { permissionId: 'p-1', decision: { behavior: 'allow', scope: 'once' } },
    'nobody asked the permission p-1',
  ],
])('%s that no computer would take is a fault', async (method, params, what) => {
  const phone = await TestPhone.connect(sandbox)
  await expect(phone.command(method, params)).rejects.toThrow(what)
  expect(faultsOf(phone)).toEqual([`command ${method}: ${what}`])
})

test('whatever is wrong with a request, its sender is known', async () => {
  const phone = await TestPhone.connect(sandbox)
  const malformed = { 'x-tovra-hints': 'pf=toaster' }
  await phone.ask('GET', '/app/nowhere')
  await phone.ask('GET', '/account/me', undefined, malformed)
  // This address also answers callers who are not signed in, yet the fault still lands with the
  // account whose phone sent the request.
  await phone.ask('GET', '/auth/login/config', undefined, malformed)
  expect(faultsOf(phone)).toEqual([
    'GET /app/nowhere: unknown address',
    'GET /account/me: x-tovra-hints is malformed: pf=toaster',
    'GET /auth/login/config: x-tovra-hints is malformed: pf=toaster',
  ])
})

test('takes the upgrade of a phone with a bad token, says why and closes', async () => {
  // Opens without waiting for a greeting, which a bad token never gets. The reason comes as a
  // frame on an accepted connection, since a browser cannot read why an upgrade was refused.
  const phone = TestPhone.open(sandbox.url, 'nobody&0&0')
  await phone.until(() => phone.isClosed)
  expect(phone.frames).toEqual([{ t: 'error', code: 'auth' }])
})

test('a password changed elsewhere ends every token', async () => {
  const phone = await TestPhone.connect(sandbox)
  sandbox.control({ action: 'password', account: phone.account, password: 'another one' })
  await phone.until(() => phone.isClosed)
  expect(phone.frames.at(-1)).toEqual({ t: 'error', code: 'password_changed' })
  // The old token is turned away with the reason "password_changed" and not with the general
  // "auth", so a phone can tell its user what happened. The refresh below gives the same code.
  const again = TestPhone.open(sandbox.url, phone.token)
  await again.until(() => again.isClosed)
  expect(again.frames).toEqual([{ t: 'error', code: 'password_changed' }])
  const refreshed = await fetch(`${sandbox.url}/cn/token/refresh`, { method: 'POST', headers: phone.headers })
  expect(refreshed.status).toBe(401)
  expect(await refreshed.json()).toMatchObject({ code: 'password_changed' })
  expect(faultsOf(phone)).toEqual([])
})

test('a token outlives the sandbox', async () => {
  const { account, token, password } = await TestPhone.connect(sandbox)
  const next = await startSandbox()
  // The second sandbox starts with the cast alone. Adding the account again under the same name
  // and password is enough for the first sandbox's token to open it.
  next.control({ action: 'account', name: account, password })
  const phone = TestPhone.open(next.url, token)
  await phone.until(() => phone.frames.length === 2)
  expect(phone.frames[0]).toEqual({ t: 'ready', account: `id-${account}` })
  await next.close()
})

test('plays what can happen to computers and to the link', async () => {
  const phone = await TestPhone.connect(sandbox)
  const { account } = phone
  // Listens first and gives the order second, so the resulting list is not missed. The order is
  // spread last and may name another device than pc-studio.
  const hosts = async (order: { action: string } & Record<string, unknown>) => {
    const frame = phone.next('hosts')
    sandbox.control({ account, device: 'pc-studio', ...order })
    return (await frame).hosts
  }
  // An empty object matches any computer, but the array must still have exactly three entries: a
  // computer that goes offline keeps its place in the list.
  expect(await hosts({ action: 'online', online: false })).toMatchObject([{ online: false }, {}, {}])
  expect(await hosts({ action: 'online', online: true })).toMatchObject([{ online: true }, {}, {}])
  expect(await hosts({ action: 'rename', name: 'Desk' })).toMatchObject([{ name: 'Desk' }, {}, {}])

  await phone.command('notices.subscribe')
  await phone.command('config.setReasoningEffort', { reasoningEffort: 'deep' })
  // The notice is read without waiting, so it has to arrive no later than the answer to the
  // command that caused it.
  expect(phone.notices('__config__')).toEqual([{ reasoningEffort: 'deep' }])

  // A minute outlasts the test, so the ping stays unanswered. The cut that follows must close the
  // connection even during the silence.
  sandbox.control({ action: 'silence', account, ms: 60_000 })
  phone.send({ t: 'ping' })
  sandbox.control({ action: 'cut', account })
  await phone.until(() => phone.isClosed)
  expect(phone.frames.some(({ t }) => t === 'pong')).toBe(false)
})

test('a bad link loses what phones say, or brings everything twice', async () => {
  const phone = await TestPhone.connect(sandbox)
  const { account } = phone
  const pongs = () => phone.frames.filter(({ t }) => t === 'pong').length
  sandbox.control({ action: 'deafness', account, ms: 60_000 })
  phone.send({ t: 'ping' })
  // That nothing arrives can only be seen by waiting a while; an answer would have come well
  // within this time.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(pongs()).toBe(0)
  // Zero milliseconds ends the deafness at once. The count of pongs is still 0, so the two awaited
  // below both belong to the one ping sent under the stutter.
  sandbox.control({ action: 'deafness', account, ms: 0 })
  sandbox.control({ action: 'stutter', account, on: true })
  phone.send({ t: 'ping' })
  await phone.until(() => pongs() === 2)
})

test.each(['pending', 'denied'] as const)('a computer answers "%s"', async (answer) => {
  // The account is made before the phone connects, because the approval must already be set when
  // the first frames go out.
  const account = sandbox.control({ action: 'account' }) as Credentials
  sandbox.control({ action: 'approval', account: account.username, answer })
  const phone = await TestPhone.connect(sandbox, account)
  expect(phone.frames.map(({ t }) => t)).toEqual(['ready', answer])
  // Approval reaches the phone on the connection it already has: "approved" and then the
  // computers, with no second "ready".
  const hosts = phone.next('hosts')
  sandbox.control({ action: 'approval', account: account.username, answer: 'approved' })
  await hosts
  expect(phone.frames.map(({ t }) => t)).toEqual(['ready', answer, 'approved', 'hosts'])
})

test('another origin may call the API', async () => {
  // The preflight that a browser sends before a cross-origin call with special headers. It carries
  // no authorization, so it must succeed without a token.
  const reply = await fetch(`${sandbox.url}/intl/account/me`, {
    method: 'OPTIONS',
    headers: { origin: 'https://app.example.org', 'access-control-request-method': 'GET' },
  })
  expect(reply.ok).toBe(true)
  expect(reply.headers.get('access-control-allow-origin')).toBe('*')
  // The allowed headers joined in the order in which the server lists them; adding or moving one
  // there changes this string.
  expect(reply.headers.get('access-control-allow-headers')).toBe(
    'authorization,content-type,accept-language,x-tovra-hints,idempotency-key,if-none-match,range',
  )
})
