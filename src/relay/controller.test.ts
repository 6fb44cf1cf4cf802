import { beforeEach, expect, test, vi } from 'vitest'
import type { ControllerAdapters } from './adapters.ts'
import { CloudRpcTransport } from './cloud/transport.ts'
import { Controller } from './controller.ts'
import { isLinkDownError } from './errors.ts'
import { computer, ScriptedRelay } from './scriptedRelay.ts'

const url = 'wss://relay.example.org'
let relay: ScriptedRelay
let ctl: Controller

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  ctl = new Controller(relay.adapters)
})

const signIn = (username = 'Ann ') => ctl.connectWithKey(url, 'token', username, relay.key, 'phone')

/** Answers every request with the account's key, when the test lets it. */
function keyServer() {
  const held: (() => void)[] = []
  const body = JSON.stringify({ key: Buffer.alloc(32, 7).toString('base64') })
  const request = () => new Promise<Response>((resolve) => held.push(() => resolve(new Response(body))))
  ctl = new Controller({ ...relay.adapters, fetch: request as unknown as typeof fetch })
  return () => held.shift()?.()
}

test('signing in fetches the key, connects and lists the computers', async () => {
  const answer = keyServer()
  const key = ctl.connect(url, 'token', 'Ann', 'secret', 'phone')
  answer()
  expect(await key).toBe(Buffer.alloc(32, 7).toString('base64'))
  expect(relay.socket.url).toBe(`${url}/?token=token&role=controller&device=phone`)
  const restored = vi.fn()
  ctl.onLinkRestored(restored)
  relay.greet(computer('mac'), computer('pc', { online: false }))
  expect(ctl.status).toBe('online')
  expect(ctl.hosts.map(({ device, online }) => [device, online])).toEqual([
    ['mac', true],
    ['pc', false],
  ])
  expect([ctl.account, ctl.username, ctl.accountName()]).toEqual(['account-1', 'ann', 'account-1'])
  expect(restored).toHaveBeenCalledOnce()
})

test('a sign-in that was given up meanwhile opens no socket', async () => {
  const answer = keyServer()
  const key = ctl.connect(url, 'token', 'ann', '', 'phone')
  ctl.close()
  answer()
  await expect(key).rejects.toThrow('登录状态已变更')
  expect(relay.sockets).toHaveLength(0)
})

test('rows without a device and lists that are none leave no broken computer', () => {
  signIn()
  relay.greet(computer('mac'), { name: 'nameless' } as never, { device: 'bare' } as never)
  expect(ctl.hosts.map(({ name, online }) => [name, online])).toEqual([
    ['mac', true],
    ['', false],
  ])
  relay.socket.deliver({ t: 'hosts', hosts: 'none' })
  expect(ctl.hosts).toEqual([])
})

test('this device is missing from the computers', () => {
  ctl.selfHostId = 'me'
  ctl.sameMachineHostIds = ['me-too']
  signIn()
  relay.greet(computer('me'), computer('me-too'), computer('mac'))
  expect(ctl.hosts.map(({ device }) => device)).toEqual(['mac'])
})

test.each([{ code: 'auth' }, { code: 'auth', reason: 'password_changed' }, { code: 'password_changed' }])(
  'after %j only a new sign-in helps',
  async (error) => {
    signIn()
    relay.greet()
    relay.socket.deliver({ t: 'error', ...error })
    relay.socket.cut()
    await relay.clock.advance(120_000)
    ctl.reconnect()
    expect(ctl.status).toBe('disconnected')
    expect(relay.sockets).toHaveLength(1)
    expect(ctl.authProblem).toBe(
      Object.values(error).includes('password_changed') ? 'password_changed' : undefined,
    )
    signIn()
    expect(ctl.authProblem).toBeUndefined()
    expect(ctl.status).toBe('connecting')
  },
)

test('a phone that waits for approval is pending, then online or denied', () => {
  signIn()
  relay.socket.open()
  const seen: string[] = []
  ctl.onStatus(() => {
    throw new Error('a faulty screen')
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  ctl.onStatus((status) => seen.push(status))
  for (const t of ['pending', 'approved', 'denied']) relay.socket.deliver({ t })
  expect(seen).toEqual(['pending', 'online', 'denied'])
})

const cloudIdentity = {
  kind: 'cloud-nimbra',
  workspaceId: '0b6c2f1e-5d3a-4c7b-9e21-8f4a6d2c1b90',
  hostDeviceId: 'cloud-0b6c2f1e-5d3a-4c7b-9e21-8f4a6d2c1b90',
  generation: 1,
} as const

/** Lets the controller reach an assistant in the cloud that never says anything. */
const registerCloud = () =>
  ctl.registerCloudTarget(cloudIdentity, new CloudRpcTransport(cloudIdentity, () => new Promise(() => {})))

test.each([
  ['signed out', () => ctl.close(), ''],
  ['was followed by another', () => signIn('Bob'), 'bob'],
])('nothing is left of a user who %s', async (_, leave, name) => {
  signIn()
  relay.greet(computer('mac'))
  registerCloud()
  ctl.host = 'mac'
  ctl.balance = 12
  ctl.identity = { bindRequired: true } as typeof ctl.identity
  ctl.authMethods = { hasPassword: true } as typeof ctl.authMethods
  leave()
  expect(ctl).toMatchObject({ hosts: [], hostsSeen: false, host: undefined, account: '', balance: 0 })
  expect([ctl.identity, ctl.authMethods, ctl.cloudAssistTargets]).toEqual([undefined, undefined, []])
  if (name) expect([ctl.username, ctl.accountName()]).toEqual([name, name])
})

test.each([
  ['stay with a renewed token', () => ctl.setToken('newer'), 1],
  ['stay with a renewed sign-in', () => ctl.connectWithKey(url, 'newer', 'ann', relay.key, 'phone'), 1],
  ['end with another relay', () => ctl.switchRelay('wss://other.example.org'), 0],
])('sessions in the cloud %s', (_, change, left) => {
  signIn()
  registerCloud()
  expect(ctl.cloudAssistTargets).toHaveLength(1)
  change()
  expect(ctl.cloudAssistTargets).toHaveLength(left)
})

test('a renewed sign-in keeps what is known of the models, another user starts with nothing', () => {
  signIn()
  ctl.chatModel = 'jade'
  ctl.connectWithKey(url, 'newer', 'ann', relay.key, 'phone')
  expect(ctl.chatModel).toBe('jade')
  signIn('Bob')
  expect(ctl.chatModel).toBe('')
})

test('what one user left in the outbox is never sent for the next', async () => {
  signIn()
  relay.greet(computer('mac'))
  relay.socket.cut()
  ctl.renameHost('mac', 'Studio')
  const { key } = await ScriptedRelay.start(9)
  const inPreparation = ctl.command('sessions.list', {}, undefined, 'mac')
  const failure = expect(inPreparation).rejects.toSatisfy(isLinkDownError)
  ctl.connectWithKey(url, 'token', 'bob', key, 'phone')
  await failure
  relay.socket.open()
  expect(relay.socket.sent).toEqual([])
})

test('a new token leaves the open socket alone and serves the next', async () => {
  signIn()
  relay.greet()
  ctl.setToken('token')
  ctl.setToken('newer')
  expect(relay.sockets).toHaveLength(1)
  expect(ctl.httpAuth()).toEqual({ base: 'https://relay.example.org', token: 'newer' })
  relay.socket.cut()
  await relay.clock.advance(1000)
  expect(relay.socket.url).toContain('token=newer')
})

test('switching the relay starts over, unless it is the same one written differently', () => {
  signIn()
  relay.greet(computer('mac'))
  ctl.host = 'mac'
  ctl.switchRelay('https://relay.example.org/')
  expect(relay.sockets).toHaveLength(1)
  ctl.switchRelay('wss://other.example.org')
  expect(relay.socket.url).toMatch(/^wss:\/\/other\.example\.org/)
  expect(ctl).toMatchObject({ hosts: [], host: undefined, hostsSeen: false, status: 'connecting' })
})

test('renaming and forgetting a computer shows at once', () => {
  signIn()
  relay.greet(computer('mac'), computer('pc'))
  const changed = vi.fn()
  ctl.onChange = changed
  ctl.host = 'pc'
  ctl.renameHost('mac', '  ')
  expect(changed).not.toHaveBeenCalled()
  ctl.renameHost('mac', ` ${'x'.repeat(70)}`)
  ctl.forgetHost('pc')
  expect(ctl.hosts.map(({ name }) => name)).toEqual(['x'.repeat(64)])
  expect(ctl.host).toBeUndefined()
  expect(changed).toHaveBeenCalledTimes(2)
  expect(relay.socket.sent).toEqual([
    { t: 'rename-host', device: 'mac', name: 'x'.repeat(64) },
    { t: 'forget-host', device: 'pc' },
  ])
})

test('a name given without a link reaches the relay once it listens, and shows meanwhile', async () => {
  signIn()
  const pc = computer('pc', { online: false })
  relay.greet(computer('mac'), pc)
  relay.socket.cut()
  ctl.renameHost('mac', 'Studio')
  ctl.forgetHost('pc')
  const names = () => ctl.hosts.map(({ name }) => name)
  await relay.clock.advance(1000)
  // A socket that dies before the greeting brings nothing.
  relay.socket.open()
  relay.socket.cut()
  expect(relay.socket.sent).toEqual([])
  await relay.clock.advance(2000)
  relay.greet(computer('mac'), pc)
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac'), pc] })
  expect(names()).toEqual(['Studio'])
  expect(relay.socket.sent).toEqual([
    { t: 'rename-host', device: 'mac', name: 'Studio' },
    { t: 'forget-host', device: 'pc' },
  ])

  // From here on the relay's list counts again.
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac', { name: 'Studio' })] })
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac', { name: 'Atelier' }), computer('pc')] })
  expect(names()).toEqual(['Atelier', 'pc'])
})

test('a relay that keeps to its own name for a computer is believed after a while', async () => {
  signIn()
  relay.greet(computer('mac'))
  ctl.renameHost('mac', 'Studio')
  await relay.clock.advance(10_001)
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac')] })
  expect(ctl.hosts.map(({ name }) => name)).toEqual(['mac'])
})

test('other parts of the app find the relay through the connection', () => {
  expect([ctl.httpAuth(), ctl.relayHost(), ctl.voiceCallUrl(), ctl.relayUrl]).toEqual([
    null,
    null,
    null,
    undefined,
  ])
  ctl.connectWithKey('wss://relay.example.org:6868/', 'a&b', 'ann', relay.key, 'phone')
  expect(ctl.relayHost()).toBe('relay.example.org')
  expect(ctl.voiceCallUrl()).toBe('wss://relay.example.org:6868/v1/voice/call?token=a%26b')
  expect(ctl.backgroundSocketUrl()).toBe(`${relay.socket.url}-bg`)
  expect(ctl.backgroundApiAuth()).toEqual({ api: 'wss://relay.example.org:6868', token: 'a&b' })
  ctl.switchRelay('relay.example.org')
  expect(ctl.relayHost()).toBeNull()
})

test('the way to the mail accounts lasts as long as the user and the relay', () => {
  expect(ctl.mailAccess).toBeUndefined()
  signIn()
  const first = ctl.mailAccess
  ctl.setToken('newer')
  expect(ctl.mailAccess).toBe(first)
  expect(first?.httpAuth()?.token).toBe('newer')
  signIn('bob')
  expect(ctl.mailAccess).not.toBe(first)
  expect([first?.httpAuth(), first?.key()]).toEqual([null, undefined])
  ctl.close()
  expect(ctl.mailAccess).toBeUndefined()
})

test('remote assistance between friends goes through a link of its own', async () => {
  const link = { handle: vi.fn(async () => true), command: vi.fn(async () => 'done'), close: vi.fn() }
  let socket: Parameters<NonNullable<ControllerAdapters['friendRemote']>>[0] | undefined
  ctl = new Controller({
    ...relay.adapters,
    friendRemote: (given) => {
      socket = given
      return link
    },
  })
  const states: unknown[] = []
  ctl.onRemoteAssistanceState((session) => states.push(session))
  expect(() => socket?.send({ t: 'friend-remote-end', sessionId: 's' })).toThrow('远程协助连接已断开')
  signIn()
  relay.greet()
  relay.socket.deliver({ t: 'friend-remote-state', session: { id: 's' } })
  relay.socket.deliver({ t: 'friend-remote-peer', sessionId: 's' })
  expect(link.handle).toHaveBeenCalledTimes(2)
  expect(states).toEqual([{ id: 's' }])
  expect(await ctl.friendRemoteCommand('s', 'screen.get')).toBe('done')
  ctl.endFriendRemote('s')
  expect(link.close).toHaveBeenLastCalledWith('s')
  expect(relay.socket.sent).toEqual([{ t: 'friend-remote-end', sessionId: 's' }])
  relay.socket.cut()
  expect(link.close).toHaveBeenLastCalledWith()
})
