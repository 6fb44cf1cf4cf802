/*
 * Follows commands from the Controller through the encrypted socket to a scripted computer and
 * back, with a clock that moves only when a test says so. The tests cover who may answer, when a
 * command fails and with which words, and what is held back, renamed or refused before it is sent.
 * Many start a command without awaiting it, change the link, the account or the clock, and then
 * look at both the promise and the frames in the socket. Expectations of a rejection are attached
 * before the step that causes it, or the rejection would have no handler when it comes.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { CloudRpcTransport } from '../cloud/transport.ts'
import { Controller } from '../controller.ts'
import { HostReplyError, isHostReplyError, isLinkDownError, SelfAddressError } from '../errors.ts'
import type { AiUse } from '../link.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'
import { PendingCommands } from './PendingCommands.ts'

let relay: ScriptedRelay
let ctl: Controller
let asked: AiUse[]

// The gate agrees to everything and notes each use in asked. The computer mac is online and
// selected, so a command that names no host goes there; pc is listed but offline.
beforeEach(async () => {
  relay = await ScriptedRelay.start()
  asked = []
  ctl = new Controller({ ...relay.adapters, aiGate: async (use) => void asked.push(use) })
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'), computer('pc', { online: false, version: '1.5.6' }))
  ctl.host = 'mac'
})

const imageRef = {
  kind: 'image-ref',
  version: 1,
  id: `${'a'.repeat(64)}-0`,
  sha256: 'b'.repeat(64),
  size: 1,
  mediaType: 'image/png',
}

// The id carries the name phone, the last argument of connectWithKey, followed by two parts in
// lower-case base 36.
test('a command reaches the selected computer and brings its answer', async () => {
  const list = ctl.command('sessions.list', { world: 'code' })
  const sent = await relay.answer('sessions.list', [1, 2])
  expect(await list).toEqual([1, 2])
  expect(sent).toMatchObject({ host: 'mac', params: { world: 'code' } })
  expect(sent.id).toMatch(/^c-phone-[0-9a-z]+-[0-9a-z]{6}$/)
})

test("the computer's refusal is told from every other failure", async () => {
  const list = ctl.command('sessions.list')
  const failure = list.catch((error: unknown) => error)
  await relay.refuse('sessions.list', 'not allowed')
  expect(await failure).toBeInstanceOf(HostReplyError)
  expect(await failure).toMatchObject({ message: 'not allowed', hostReplied: true })
  expect(isHostReplyError(new Error('x'))).toBe(false)
})

// Both answers carry the right id, and the one from pc comes first. A match by id alone would
// settle the command with the forged result.
test('only the computer that was asked can answer', async () => {
  const list = ctl.command('sessions.list')
  const { id } = await relay.command('sessions.list')
  await relay.say('pc', { id, ok: true, result: 'forged' })
  await relay.say('mac', { id, ok: true, result: 'genuine' })
  expect(await list).toBe('genuine')
})

test.each([
  ['sent', 'fs.writeChunk', 4_000_000],
  ['asked for', 'fs.readChunk', 0],
])('a large piece that is %s keeps its link for as long as a slow line takes', async (_, method, size) => {
  // The pong sets pongCapable, and after it the relay stays silent. At 100 seconds the piece is
  // still within its own limit of 120, so even a call to reconnect must leave the link standing.
  // At 160 seconds that limit has passed: the piece fails and the silent link is given up.
  relay.socket.deliver({ t: 'pong' })
  const piece = ctl.commandBinary(method, {}, new Uint8Array(size), 120_000)
  await relay.command(method)
  ctl.reconnect()
  await relay.clock.advance(100_000)
  expect(ctl.status).toBe('online')
  const failure = expect(piece).rejects.toThrow()
  await relay.clock.advance(60_000)
  await failure
  expect(ctl.status).not.toBe('online')
})

test('bytes travel beside the message, both ways', async () => {
  const written = ctl.commandBinary('fs.writeChunk', { path: '/a' }, new Uint8Array([1, 2]))
  expect((await relay.answer('fs.writeChunk', { ok: 1 })).bytes).toEqual(new Uint8Array([1, 2]))
  await written
  const read = ctl.command('fs.readChunk')
  const { id } = await relay.command('fs.readChunk')
  // The raw bytes are sealed beside the message. FrameDispatch puts them on the result as
  // binaryBody, which is why the expected answer has a field that the computer's own result lacks.
  await relay.say('mac', { id, ok: true, result: { total: 3 } }, new Uint8Array([3, 4, 5]))
  expect(await read).toEqual({ total: 3, binaryBody: new Uint8Array([3, 4, 5]) })
})

test('without an answer the reason is named as far as it is known', async () => {
  const silent = ctl.command('sessions.list').catch(String)
  await relay.command('sessions.list')
  // This command names no limit, so the default of 25 seconds applies. The link is online, which
  // leaves the computer to blame.
  await relay.clock.advance(25_000)
  expect(await silent).toBe('Error: 电脑端无响应（可能离线）')
  // The same silence gets another text while the relay reports pending: now the line is named as
  // the cause, and the computer is expressly cleared.
  relay.socket.deliver({ t: 'pending' })
  const held = ctl.command('sessions.get', {}, 1000).catch(String)
  await relay.command('sessions.get')
  await relay.clock.advance(1000)
  expect(await held).toBe('Error: 与中继的连接已断开:命令没能发出去(不是对方电脑没响应)')
})

test('a lost link ends every command at once, and none is sent again', async () => {
  const list = ctl.command('sessions.list')
  await relay.command('sessions.list')
  relay.socket.cut()
  await expect(list).rejects.toMatchObject({ message: '连接已断开', linkDown: true })
  // This one is made after the cut, so it waits for a link. Signing in as bob with another key
  // must fail it, or a command of ann would go out under his account; the empty socket at the end
  // shows that it didn't.
  const waiting = ctl.command('sessions.get')
  const failure = expect(waiting).rejects.toMatchObject({ message: '连接已断开' })
  const { key } = await ScriptedRelay.start(9)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'bob', key, 'phone')
  await failure
  relay.socket.open()
  expect(relay.socket.sent).toEqual([])
})

test('a command made while the link is down goes out with the next socket', async () => {
  relay.socket.cut()
  const list = ctl.command('sessions.list')
  // This second lets the controller open its next socket. greet works on the newest socket in the
  // list, so without the wait it would open the one that was just cut.
  await relay.clock.advance(1000)
  relay.greet(computer('mac'))
  await relay.answer('sessions.list', 'late')
  expect(await list).toBe('late')
})

test('a phone that slept with a command on hold no longer sends it when it wakes up', async () => {
  relay.socket.cut()
  const allow = ctl.command('agent.permission', { decision: 'allow' }).catch(String)
  const run = ctl.runOn('mac', { sessionId: 's', prompt: 'hi' }, () => {}).catch((error: unknown) => error)
  const patient = ctl.command('sessions.list', {}, 24 * 3_600_000)
  // Gives the three commands time to get through their preparation, so that they are on hold when
  // the clock jumps.
  await settled()
  // Only the reading of the clock jumps by three hours; no timer fires, as on a phone whose timers
  // stood still while it slept. The limits must therefore be checked against the time before the
  // new socket sends anything.
  vi.spyOn(relay.clock, 'now').mockReturnValue(relay.clock.now() + 3 * 3_600_000)
  // The app gives every run its full time again before the line is back.
  ctl.rearmRuns()
  ctl.reconnect()
  relay.socket.open()
  // The one frame is sessions.list, whose limit of 24 hours still runs. The permission is long
  // overdue, and the run fails although rearmRuns was called after the jump: neither may start
  // something hours after the user asked for it.
  expect(relay.socket.sent).toHaveLength(1)
  expect(await allow).toBe('Error: 与中继的连接已断开:命令没能发出去(不是对方电脑没响应)')
  expect(await run).toSatisfy(isLinkDownError)
  await relay.answer('sessions.list', 'late')
  expect(await patient).toBe('late')
})

test('what is out already may be answered after the sleep', () => {
  const pending = new PendingCommands(undefined, relay.clock)
  const reject = vi.fn()
  pending.add('c', { host: 'cloud-1', resolve() {}, reject }, { ms: 1000, error: () => new Error('late') })
  vi.spyOn(relay.clock, 'now').mockReturnValue(relay.clock.now() + 3_600_000)
  // The entry is an hour past its limit of one second, yet failOverdue leaves it alone. That check
  // is for commands still on hold; the answer to one that is out may already be on its way.
  pending.failOverdue()
  expect(reject).not.toHaveBeenCalled()
})

test('signing out fails what still waits', async () => {
  const list = ctl.command('sessions.list')
  await relay.command('sessions.list')
  // One command is already with the computer, the other has only just been made. Closing must fail
  // both, and the same user signing in again with the same key must not bring the second one back.
  const inPreparation = ctl.command('sessions.get')
  const neverSent = expect(inPreparation).rejects.toSatisfy(isLinkDownError)
  ctl.close()
  await expect(list).rejects.toMatchObject({ message: '连接已关闭', linkDown: true })
  await neverSent
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.socket.open()
  expect(relay.socket.sent).toEqual([])
})

// No cut happens here: the old socket is still open when the address changes. Its answers can't
// arrive over the new one, so the command has to fail at once instead of running into its time
// limit.
test('replacing an open socket fails what it still owed', async () => {
  const list = ctl.command('sessions.list')
  await relay.command('sessions.list')
  ctl.switchRelay('wss://other.example.org')
  await expect(list).rejects.toSatisfy(isLinkDownError)
})

test('hosts that no command can reach are refused with a reason', async () => {
  ctl.selfHostId = 'me'
  ctl.sameMachineHostIds = ['me-too']
  // Turns each rejection into text, so the reasons can be compared as plain strings. They are
  // distinct because the user can do something different about each, and the empty socket at the
  // end proves that none of the commands was sent first.
  const refusal = (host?: string) => ctl.command('sessions.list', {}, undefined, host).catch(String)
  expect(await refusal('pc')).toBe('Error: 该电脑已离线')
  expect(await refusal('cloud-1')).toBe('Error: 云 Nimbra 尚未注册')
  await expect(ctl.command('sessions.list', {}, undefined, 'me')).rejects.toMatchObject({
    code: 'self-address',
    device: 'me',
    scope: 'self',
  })
  expect(() => ctl.guardSelf('me-too')).toThrow(SelfAddressError)
  ctl.host = undefined
  expect(await refusal()).toBe('Error: 未选择电脑')
  expect(await new Controller(relay.adapters).command('sessions.list').catch(String)).toBe('Error: 尚未连接')
  expect(relay.socket.sent).toEqual([])
})

// A missing entry in the list isn't proof that a computer is gone, so a plain command is tried
// anyway. targetHost is stricter and throws the same text as for an offline computer.
test('a host that is not listed gets commands, but no runs of the selected one', async () => {
  ctl.host = 'unlisted'
  const list = ctl.command('sessions.list')
  expect((await relay.answer('sessions.list', 1)).host).toBe('unlisted')
  expect(await list).toBe(1)
  expect(() => ctl.targetHost()).toThrow('该电脑已离线')
})

// With references the method is renamed to a variant that takes them, except for
// agent.deliverUserMessage, which keeps its name. The gate is asked once and by the original
// method: the fourth row goes out as an insert but asks for "deliver".
test.each([
  ['agent.run', 'agent.runWithImageRefs', 'run'],
  ['queue.add', 'queue.addWithImageRefs', 'queue'],
  ['agent.insert', 'agent.insertWithImageRefs', 'insert'],
  ['agent.deliverUserMessageWithImages', 'agent.insertWithImageRefs', 'deliver'],
  ['agent.deliverUserMessage', 'agent.deliverUserMessage', 'deliver'],
])('%s with uploaded images goes out as %s, after the question for "%s"', async (method, sent, use) => {
  void ctl.command(method, { imageRefs: [imageRef], images: [] }).catch(() => {})
  await relay.command(sent)
  expect(asked).toEqual([use])
})

// An empty list, an entry without the required fields, and references mixed with inline images are
// each refused. An empty images list beside valid references is fine, as the test above uses it.
test.each([{ imageRefs: [] }, { imageRefs: [{}] }, { imageRefs: [imageRef], images: ['x'] }])(
  'image references that are none send nothing: %j',
  async (params) => {
    await expect(ctl.command('agent.run', params)).rejects.toThrow('无效图片引用，草稿已保留')
    expect(relay.socket.sent).toEqual([])
  },
)

test('who declines AI sends nothing', async () => {
  ctl = new Controller({ ...relay.adapters, aiGate: () => Promise.reject(new Error('declined')) })
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'))
  // The new controller has no computer selected, so the command names mac itself. Both controllers
  // share the relay's list of sockets, and greet reaches the newer one.
  await expect(ctl.command('agent.run', {}, undefined, 'mac')).rejects.toThrow('declined')
  expect(relay.socket.sent).toEqual([])
})

test.each([
  ['attention.answer', { linkDown: true, message: '连接已断开，请重新查看当前状态后操作' }],
  ['browser.takeover.click', { linkDown: true }],
  [
    'sessions.project.save',
    { projectWorkspaceNotSent: true, message: '连接已变化，项目文件夹尚未保存，请重新查看后操作' },
  ],
])('%s is never sent over another link than the one it was made for', async (method, failure) => {
  const command = ctl.command(method)
  const refused = expect(command).rejects.toMatchObject(failure)
  // The address, user and key are all the same, and still this is another link. What the user saw
  // before the change may be out of date, so the command made for the old link is refused instead
  // of carried over.
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'))
  await refused
  // The controller asks for config.get by itself once the new link is greeted. Waiting for it
  // gives a wrongly kept command the time to show up, and the count of one proves that none did.
  await relay.command('config.get')
  expect(relay.socket.sent).toHaveLength(1)
})

test('project folders are not saved into a dead link', async () => {
  const save = () => ctl.command('sessions.project.save', {}, undefined, 'mac')
  relay.socket.cut()
  const notSent = { projectWorkspaceNotSent: true, message: '连接已断开，项目文件夹尚未保存' }
  await expect(save()).rejects.toMatchObject(notSent)
  // The link is still cut here, but the last known state of pc is named first, as that computer
  // couldn't be reached over a new link either.
  await expect(ctl.command('sessions.project.save', {}, undefined, 'pc')).rejects.toMatchObject({
    projectWorkspaceNotSent: true,
    message: '该电脑已离线',
  })
})

test('nothing that starts work overtakes a change of the permission mode', async () => {
  const order: string[] = []
  void ctl.setPermissionMode().then(() => order.push('mode saved'))
  const added = ctl.queueAdd('s', 'hi', []).then(() => order.push('added'))
  const { id } = await relay.command('permission.set')
  // Only permission.set is out. The queued message waits for the answer, since the computer would
  // otherwise start it under the old mode.
  expect(relay.socket.sent).toHaveLength(1)
  await relay.say('mac', { id, ok: true, result: {} })
  await relay.answer('queue.add', {})
  await added
  expect(order).toEqual(['mode saved', 'added'])
  void ctl.setPermissionMode()
  const refused = expect(ctl.queueAdd('s', 'hi', [])).rejects.toThrow('权限设置未保存，本次消息未发送')
  // Even a computer that doesn't know the method counts as a refusal: the mode wasn't saved, so
  // the message that relied on it isn't sent.
  await relay.refuse('permission.set', 'Unknown method')
  await refused
})

// The permission.set is left unanswered on purpose. The insert and the run for the session
// wsphone-1 go out all the same; if they waited for it, relay.answer would give up with an error.
test('what controls a phone waits for no permission mode', async () => {
  void ctl.setPermissionMode()
  await relay.command('permission.set')
  const inserted = ctl.agentInsert('wsphone-1', 'tap here', 'm1', 'workspace')
  await relay.answer('agent.insert', { inserted: true })
  expect(await inserted).toBe(true)
  const run = ctl.runOn('mac', { sessionId: 'wsphone-1', world: 'workspace' }, () => {})
  const { id } = await relay.command('agent.run')
  await relay.say('mac', { id, done: true })
  await run
})

test('no colleague is made for another account than the one that asked', async () => {
  const scope = { host: 'mac', sessionId: 's' }
  // With updateDefault this change holds back the making of a colleague until the computer has
  // answered. The account is switched within that wait, so it must be checked again afterwards,
  // not only when the command is made.
  void ctl.selectSessionModel(scope, { model: 'm' }, { updateDefault: true })
  const created = expect(ctl.command('colleagues.create', { name: 'Ada' })).rejects.toThrow('账号已切换')
  const { id } = await relay.command('session.setModel')
  ctl.account = 'another'
  await relay.say('mac', { id, ok: true, result: {} })
  await created
  await relay.clock.advance(0)
  expect(relay.socket.sent).toHaveLength(1)
})

test('a command goes to no other assistant in the cloud than the one that it was meant for', async () => {
  const workspaceId = '0b6c2f1e-5d3a-4c7b-9e21-8f4a6d2c1b90'
  const hostDeviceId = `cloud-${workspaceId}`
  const posted = vi.fn()
  const register = (generation: number) => {
    const identity = { kind: 'cloud-nimbra', workspaceId, hostDeviceId, generation } as const
    const request = (_: string, method: string) => {
      if (method === 'POST') posted(generation)
      // The requests never settle, so nothing but the change of identity can end the command. Only
      // a POST is counted, as other requests send no command.
      return new Promise(() => {})
    }
    ctl.registerCloudTarget(identity, new CloudRpcTransport(identity, request))
  }
  let agree = () => {}
  const agreed = new Promise<void>((resolve) => {
    agree = resolve
  })
  ctl = new Controller({ ...relay.adapters, aiGate: () => agreed })
  register(1)
  const insert = { sessionId: 's', text: 'hi', id: 'm', world: 'workspace' }
  const refused = expect(ctl.command('agent.insert', insert, undefined, hostDeviceId)).rejects
  const outcome = refused.toMatchObject({ message: '云 Nimbra 身份已变化', linkDown: true })
  // The host id stays the same and only the generation rises from 1 to 2 while the gate still
  // waits. Comparing ids alone would let the insert through to the newer assistant.
  register(2)
  agree()
  await outcome
  expect(posted).not.toHaveBeenCalled()
})

// The answer has a side effect: its model is kept for the session, and getSessionModel then finds
// it without another request.
test('reading a session tells its model', async () => {
  const read = ctl.command('sessions.get', { id: 's' })
  await relay.answer('sessions.get', { model: 'm', providerId: 'p', revision: 2 })
  await read
  expect(ctl.getSessionModel({ sessionId: 's' })).toMatchObject({ model: 'm', providerId: 'p' })
})

test('a question stops the time limit of a plain command for good', async () => {
  const answered = vi.fn()
  void ctl.command('agent.compact').then(answered)
  const { id } = await relay.command('agent.compact')
  await relay.say('mac', { id, event: { type: 'question-ask' } })
  // The later text event must not start the time limit again. The ten minutes that follow are far
  // beyond the default of 25 seconds, and the answer still counts.
  await relay.say('mac', { id, event: { type: 'text' } })
  await relay.clock.advance(600_000)
  await relay.say('mac', { id, ok: true, result: 'done' })
  expect(answered).toHaveBeenCalledWith('done')
})

// Raw bytes start with 1.5.7. The short 1.6 has no third part and still ranks above it, while a
// computer that tells no version, or isn't listed, is taken as unable.
test.each([
  ['1.5.6', false],
  ['1.5.7', true],
  ['1.6', true],
  [undefined, false],
])('a computer of version %s takes raw bytes: %s', (version, expected) => {
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac', { version })] })
  expect(ctl.supportsBinaryTransfer()).toBe(expected)
  expect(ctl.supportsBinaryTransfer('unlisted')).toBe(false)
})
