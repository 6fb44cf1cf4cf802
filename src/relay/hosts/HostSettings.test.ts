/*
 * Drives the settings of a host through a Controller and a ScriptedRelay. The tests hold a command
 * open, let another choice, a notice, another host or a new sign-in come in between, and then
 * answer or refuse it. The user's latest choice must show while it is being saved, and the last
 * value that the host took must return when it is refused. Each test starts with a fresh relay and
 * controller, and mac selected.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Controller } from '../controller.ts'
import { RelayLinkError } from '../errors.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'
import { classifyPermissionModeFailure } from './PermissionModes.ts'

let relay: ScriptedRelay
let ctl: Controller
const rates: number[] = []

const signIn = (token = 'token') =>
  ctl.connectWithKey('wss://relay.example.org', token, 'ann', relay.key, 'phone')

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  rates.length = 0
  ctl = new Controller({ ...relay.adapters, setTtsPlaybackRate: (rate) => rates.push(rate) })
  signIn()
  relay.greet(computer('mac'), computer('pc'))
  ctl.host = 'mac'
})

const failureOf = (promise: Promise<unknown>) =>
  promise.then(
    () => undefined,
    (error: Error) => error.message,
  )
const notice = (config: object, host = 'mac') => relay.say(host, { id: '__config__', event: config })

test('permission changes reach the computer one after the other, and the last one counts', async () => {
  const first = ctl.setPermissionMode()
  const second = ctl.setPermissionMode()
  const { id, params } = await relay.command('permission.set')
  expect(params).toEqual({ mode: 'global-auto' })
  // Gives the second save a chance to go out too early. It has to wait for the first, which ends
  // as superseded although the host took it, because the second call has already moved the
  // revision.
  await relay.clock.advance(0)
  expect(relay.socket.sent).toHaveLength(1)
  await relay.say('mac', { id, ok: true })
  await relay.answer('permission.set', {})
  expect([await first, await second]).toEqual([
    { status: 'superseded' },
    { status: 'applied', mode: 'global-auto' },
  ])
})

test('nothing runs on a computer that did not take the mode, until it does', async () => {
  const failed = ctl.setPermissionMode()
  await relay.command('permission.set')
  // This message waits for the open save. The one queued after the failure meets the same rejected
  // promise, which stays on record for the host, so both fail with the same text.
  const waiting = failureOf(ctl.queueAdd('s', 'go'))
  await relay.clock.advance(25_000)
  expect(await failed).toMatchObject({ status: 'failed', error: { kind: 'unreachable' } })
  const blocked = '权限设置未保存，本次消息未发送。请重新选择权限模式后重试：电脑端无响应（可能离线）'
  expect([await waiting, await failureOf(ctl.queueAdd('s', 'go'))]).toEqual([blocked, blocked])
  expect(ctl.permissionModeError()?.kind).toBe('unreachable')

  const again = ctl.setPermissionMode()
  const sent = ctl.queueAdd('s', 'go')
  await relay.answer('permission.set', {})
  await relay.answer('queue.add', {})
  await Promise.all([again, sent])
  expect(ctl.permissionModeError()).toBeUndefined()
})

test('a new sign-in gives up a change that is under way, and what waited for it', async () => {
  const change = ctl.setPermissionMode()
  await relay.command('permission.set')
  const waiting = failureOf(ctl.queueAdd('s', 'go'))
  await relay.clock.advance(0)
  signIn('newer')
  expect(await change).toEqual({ status: 'superseded' })
  expect(await waiting).toMatch(/^权限设置未保存，本次消息未发送/)
  relay.greet(computer('mac'))
  // The sign-in cleared the saves on record, and a host without one isn't blocked, so this message
  // needs no new choice of mode.
  const sent = ctl.queueAdd('s', 'go')
  await relay.answer('queue.add', {})
  await sent
})

// Only the bare words, apart from case and outer spaces, mean an old host; with a method name
// after them the kind is other. RelayLinkError counts by its linkDown flag, whatever its text.
test.each([
  [new Error(' unknown METHOD '), 'old-host'],
  [new Error('Unknown method: permission.set'), 'other'],
  [new RelayLinkError('gone'), 'unreachable'],
  [new Error('connect ECONNREFUSED'), 'unreachable'],
  ['该电脑已离线', 'unreachable'],
  [new Error('not allowed'), 'other'],
])('%s is a failure of kind %s', (error, kind) =>
  expect(classifyPermissionModeFailure(error).kind).toBe(kind),
)

test('the chat model shows at once and stays only when the computer confirms it', async () => {
  await notice({ chatModel: 'sol' })
  const refused = ctl.setChatModel('terra')
  expect(ctl.chatModel).toBe('terra')
  // The host's luna is dropped, not remembered: the fallback below is sol, which stood before the
  // choice.
  await notice({ chatModel: 'luna' })
  expect(ctl.chatModel).toBe('terra')
  // An answer that differs from the requested id counts as a refusal.
  await relay.answer('config.setChatModel', 'other')
  expect([await refused, ctl.chatModel]).toEqual([false, 'sol'])

  const saved = ctl.setChatModel('terra')
  await relay.answer('config.setChatModel', 'terra')
  expect([await saved, ctl.chatModel]).toEqual([true, 'terra'])
  expect(await ctl.setChatModel('sol', 'pc')).toBe(false)
})

test('of two chat models the later one counts, and falls back to the one before', async () => {
  const first = ctl.setChatModel('sol')
  const second = ctl.setChatModel('terra')
  // This makes sol the confirmed model, although the first call answers false for having been
  // overtaken. When terra is refused, sol shows again and not the empty start.
  await relay.answer('config.setChatModel', 'sol')
  expect([await first, ctl.chatModel]).toEqual([false, 'terra'])
  await relay.refuse('config.setChatModel', 'no')
  expect([await second, ctl.chatModel]).toEqual([false, 'sol'])
})

test('another computer has another chat model, whatever is still being saved', async () => {
  const change = ctl.setChatModel('sol')
  await relay.command('config.setChatModel')
  // Selecting pc moves the host epoch, so the late end of mac's save returns false before it can
  // touch pc's luna.
  ctl.host = 'pc'
  expect(ctl.chatModel).toBe('')
  await notice({ chatModel: 'luna' }, 'pc')
  signIn('newer')
  expect([await change, ctl.chatModel]).toEqual([false, 'luna'])
})

test("an effort that is being saved isn't overruled by the computer, unless it refuses", async () => {
  void ctl.setReasoningEffort('deep')
  const refused = ctl.setReasoningEffort('ultra')
  // Confirms deep, which becomes the value to fall back on. Until ultra is settled too, a save is
  // still open and the notice of fast is ignored.
  await relay.answer('config.setReasoningEffort', {})
  await notice({ reasoningEffort: 'fast' })
  expect(ctl.reasoningEffort).toBe('ultra')
  await relay.refuse('config.setReasoningEffort', 'no')
  expect([await refused, ctl.reasoningEffort]).toEqual([false, 'deep'])
  await notice({ reasoningEffort: 'fast' })
  expect(ctl.reasoningEffort).toBe('fast')
  void ctl.setReasoningEffort('huge')
  expect(ctl.reasoningEffort).toBe('standard')
})

test('the selected computer tells how it reads aloud', async () => {
  const heard = vi.fn()
  ctl.onConfigChanged(heard)
  await notice({ ttsVoice: 'warm', ttsPlaybackRate: 1.5, reasoningEffort: 'deep' })
  await notice({ ttsPlaybackRate: 9 })
  await notice({ ttsVoice: 'cold' }, 'pc')
  expect([ctl.ttsVoice, ctl.ttsPlaybackRate, rates]).toEqual(['warm', 1.5, [1.5]])
  expect(heard).toHaveBeenCalledTimes(2)

  const fetched = ctl.fetchLocalModels()
  // This answer lacks ttsVoice and so clears the voice, whereas a notice that leaves it out, like
  // the one with rate 9, keeps it.
  await relay.answer('config.get', { reasoningEffort: 'fast', chatModel: 'sol' })
  await fetched
  expect([ctl.ttsVoice, ctl.reasoningEffort, ctl.chatModel]).toEqual([undefined, 'fast', 'sol'])
})

test('an answer that was under way when the user chose something does not undo it', async () => {
  const fetched = ctl.fetchLocalModels()
  const { id } = await relay.command('config.get')
  const saved = ctl.setChatModel('terra')
  await relay.answer('config.setChatModel', 'terra')
  await saved
  void ctl.setReasoningEffort('deep')
  await relay.answer('config.setReasoningEffort', {})
  ctl.setTts({ ttsVoice: 'warm', ttsPlaybackRate: 1.5 })
  const before = { chatModel: 'sol', reasoningEffort: 'fast', ttsVoice: 'cold', ttsPlaybackRate: 1 }
  // Chat model, effort and speech each have a revision, noted before the request. All three have
  // moved since, so these older values are ignored even where the save is already over.
  await relay.say('mac', { id, ok: true, result: before })
  await fetched
  const now = [ctl.chatModel, ctl.reasoningEffort, ctl.ttsVoice, ctl.ttsPlaybackRate]
  expect(now).toEqual(['terra', 'deep', 'warm', 1.5])
})
