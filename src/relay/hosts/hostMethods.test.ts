/*
 * Runs the members of `hostMethods` against a fake link that records each command and answers with
 * whatever `reply` returns. A test sets `link.reply`, calls members, then checks their results and
 * what was recorded in `sent`. A reply stays in force until it is replaced, so the order of
 * statements within a test matters. The link itself is made anew before each test, so nothing
 * recorded carries over.
 */
import { beforeEach, expect, test } from 'vitest'
import { HostReplyError, SelfAddressError } from '../errors.ts'
import type { HostMethodLink } from '../link.ts'
import { type HostMethods, hostMethods } from './hostMethods.ts'

/**
 * The argument tuple of `command`: method, params, time limit and host, in that order. The tests
 * pick entries out by position.
 */
type Sent = Parameters<HostMethodLink['command']>

/** Stands between the members and a computer, and keeps what passes. */
class Link implements HostMethodLink {
  sent: Sent[] = []
  /**
   * Tests replace this to choose the answer by method name. A throwing function stands for a
   * failing computer.
   */
  reply: (method: string) => unknown = () => undefined
  account = 'ann'
  uses: string[] = []
  host = 'mac'
  cloudTargets = new Map()

  /**
   * Recording comes before the reply is made, so refused commands show up in `sent` too. Being
   * async, it turns a throw from `reply` into a rejected promise, as a real command would fail.
   */
  command = async (...request: Sent) => {
    this.sent.push(request)
    return this.reply(request[0])
  }
  /**
   * Fields are initialised in order, so this must stay below `command`. Binary transfers then land
   * in the same `sent` list, which lets a test check the order across both kinds.
   */
  commandBinary = this.command as unknown as HostMethodLink['commandBinary']
  targetHost = () => 'mac'
  resolveTarget = (host = 'mac') => host
  /**
   * The name 'me' plays the computer that must not address itself; other names pass unchanged.
   */
  guardSelf = (host: string) => {
    if (host === 'me') throw new SelfAddressError(host, 'self')
    return host
  }
  accountName = () => this.account
  aiGate = async (use: string) => void this.uses.push(use)
}

let link: Link
let ctl: HostMethods

beforeEach(() => {
  link = new Link()
  // Binding the link as first argument leaves the members with the signature that `HostMethods`
  // describes, so tests call them without a link.
  const members = Object.entries(hostMethods).map(([name, method]) => [
    name,
    (method as (...args: unknown[]) => unknown).bind(null, link),
  ])
  ctl = Object.fromEntries(members)
})

/**
 * Makes a value for `link.reply` that fails with the given words. The error class matters:
 * `taskError` falls back to another method only for errors it recognises as host replies.
 */
const refusing = (message: string) => () => {
  throw new HostReplyError(message)
}

/** What reaches the computer: absent fields don't. */
const wire = () => JSON.parse(JSON.stringify(link.sent.map(([method, params]) => [method, params])))

test('each member asks its method with its limit, of the named computer or the selected one', async () => {
  await ctl.hostMaintenance('restart', 'pc')
  // The empty world is turned into undefined, so it's gone once the params are serialised, and
  // just `sessionId` is left on the wire.
  await ctl.taskClearFinished('', 's')
  await ctl.skillsInstall('src', ['code'], 'store')
  await ctl.browserTakeoverOn('pc', 'browser.takeover.click', { x: 1 })
  expect(link.sent.map(([method, , limit, host]) => [method, limit, host])).toEqual([
    ['host.maintenance', 200_000, 'pc'],
    ['tasks.clearFinished', undefined, undefined],
    ['skills.install', 325_000, undefined],
    ['browser.takeover.click', undefined, 'pc'],
  ])
  expect(wire()[1]).toEqual(['tasks.clearFinished', { sessionId: 's' }])
})

// Covers the three ways of failing: `queueList` rejects, `personaGet` and its like give a
// fallback, and the `respond…On` members tell the caller nothing about a failed command.
test('a failure is the caller’s, null, or nobody’s business', async () => {
  link.reply = refusing('no')
  await expect(ctl.queueList('s')).rejects.toThrow('no')
  expect(await ctl.personaGet()).toBeNull()
  expect(await ctl.taskCancel('t')).toBeUndefined()
  const works = await ctl.artifactsScan()
  expect(works).toEqual([])
  // The fallback is built on each call. If one array were shared, a caller that changed its result
  // would change what the next caller gets.
  expect(await ctl.artifactsScan()).not.toBe(works)
  // The self check throws at once rather than rejecting, hence the wrapping function and no
  // `rejects`.
  expect(() => ctl.respondPermissionOn('me', 'p', 'allow')).toThrow(SelfAddressError)
  // The computer still refuses here, so this also shows that the rejection is swallowed. Nothing
  // is awaited, because the command is recorded before the call returns.
  ctl.respondQuestionOn('pc', 'q', { selected: [1] })
  expect(link.sent.at(-1)?.[3]).toBe('pc')
  expect(wire().at(-1)).toEqual(['agent.answer', { questionId: 'q', selected: [1] }])
})

test('replies of older computers are read too', async () => {
  link.reply = () => ['a']
  expect(await ctl.servicesList()).toEqual({ services: ['a'], unreadable: false, monitors: [] })
  // The flag must be literally true, so 1 reads as false, and a `monitors` value that isn't a list
  // reads as an empty list.
  link.reply = () => ({ services: ['a'], unreadable: 1, monitors: 'x' })
  expect(await ctl.servicesList()).toEqual({ services: ['a'], unreadable: false, monitors: [] })
  // Without a `total` the number of entries stands in for it, here 1.
  link.reply = () => ({ entries: ['m'] })
  expect(await ctl.memoryList()).toEqual({ entries: ['m'], total: 1, semantic: false, health: undefined })
})

test.each([
  [undefined, undefined, 'agent.deliverUserMessage', {}],
  [[], [], 'agent.deliverUserMessage', {}],
  [['i'], [], 'agent.deliverUserMessageWithImages', { images: ['i'] }],
  [undefined, ['r'], 'agent.deliverUserMessageWithImages', { imageRefs: ['r'] }],
])('a message with images %j and references %j', async (images, refs, method, extra) => {
  link.reply = () => ({ id: 'm', state: 'queued', offered: true })
  const delivery = ctl.deliverUserMessage('s', 'hi', 'm', undefined, undefined, images, refs)
  expect(await delivery).toEqual({ id: 'm', state: 'queued', offered: true })
  expect(wire()).toEqual([[method, { sessionId: 's', text: 'hi', id: 'm', ...extra }]])
  expect(link.uses).toEqual(['deliver'])
})

test('a delivery counts only when the computer confirms this very message', async () => {
  const deliver = () => ctl.deliverUserMessage('s', 'hi', 'm')
  link.reply = () => ({ id: 'other', state: 'inserted' })
  await expect(deliver()).rejects.toThrow('电脑没有确认消息投递结果')
  await expect(ctl.deliveryStatus('s', 'm')).rejects.toThrow('电脑没有确认消息状态')
  // The same reply is read in two ways: it's no confirmation for a new delivery, yet a valid
  // answer to a question about its status.
  link.reply = () => ({ id: 'm', state: 'unknown' })
  await expect(deliver()).rejects.toThrow('电脑没有确认消息投递结果')
  expect(await ctl.deliveryStatus('s', 'm')).toBe('unknown')
  // Clearing the record lets the last check prove that a message mixing images and references is
  // refused before any command goes out.
  link.sent = []
  const mixed = ctl.deliverUserMessage('s', 'hi', 'm', undefined, undefined, ['i'], ['r'])
  await expect(mixed).rejects.toThrow('图片附件与引用不能混用')
  expect(link.sent).toEqual([])
})

test.each(['Unknown method: tasks.error', 'not_supported', 'UNSUPPORTED METHOD：x'])(
  'a computer that says %j has its task read instead, in pages of whole characters',
  async (refusal) => {
    // Each emoji is one code point but two UTF-16 units, so the text has 20,000 points and 40,000
    // units. Paging by units would report the wrong total, and an odd cut would split a character.
    // The pages hold 16,000 and 4,000 points.
    const error = '😀'.repeat(20_000)
    link.reply = (method) => (method === 'tasks.get' ? { error } : refusing(refusal)())
    const first = await ctl.taskError('t', 'agent')
    // No host was given, so the link's target host is used, and the second command goes to that
    // same host.
    expect(link.sent.at(-1)).toEqual(['tasks.get', { id: 't' }, undefined, 'mac'])
    expect(first).toMatchObject({
      offset: 0,
      nextOffset: 16_000,
      totalChars: 20_000,
      availability: 'available',
    })
    const rest = await ctl.taskError('t', 'agent', 16_000)
    expect(rest).toMatchObject({ offset: 16_000, nextOffset: null })
    expect(first.text + rest.text).toBe(error)
    // A missing task gives an empty page instead of an error. The offset 3.7 is cut to 3 and
    // handed back.
    link.reply = (method) => (method === 'tasks.get' ? null : refusing(refusal)())
    expect(await ctl.taskError('t', 'user', 3.7)).toEqual({
      text: '',
      offset: 3,
      nextOffset: null,
      totalChars: 0,
      availability: 'not_saved',
    })
  },
)

test('other failures of reading an error are told, a broken page among them', async () => {
  // The plural doesn't match: after 'method' must come a space, a colon or the end. The error is
  // passed on and the older method isn't tried.
  link.reply = refusing('Unknown methods')
  await expect(ctl.taskError('t', 'user')).rejects.toThrow('Unknown methods')
  link.reply = () => ({ text: { lines: [] }, nextOffset: null })
  await expect(ctl.taskError('t', 'user')).rejects.toThrow('电脑的回复看不懂')
  // A next offset that is no number becomes null, which ends the paging, while the text that did
  // arrive is kept.
  link.reply = () => ({ text: 'half', nextOffset: 'later', availability: 'available' })
  expect(await ctl.taskError('t', 'user')).toMatchObject({ text: 'half', nextOffset: null })
})

test('computers without skills are told from broken replies', async () => {
  // An unknown method means an old computer: the plain list answers null, whereas the package list
  // throws a message asking for an update.
  link.reply = refusing('unknown method: skills.list')
  expect(await ctl.skillsList()).toBeNull()
  await expect(ctl.skillsListPackages({})).rejects.toThrow('当前宿主不支持技能包选择，请更新后重试')
  // An empty object comes from a computer that knows the method but breaks the format, so both
  // lists must reject rather than report that there are no skills.
  link.reply = () => ({})
  await expect(ctl.skillsList()).rejects.toThrow('技能列表响应格式错误')
  await expect(ctl.skillsListPackages({})).rejects.toThrow('技能包列表响应格式错误')
  link.reply = () => ({ skills: ['s'] })
  expect(await ctl.skillsList()).toEqual({ skills: ['s'], storeInstalls: {} })
})

test('a recording goes up in order and its failures name the stage', async () => {
  link.reply = (method) => (method === 'audio.upload.begin' ? { uploadId: 'u' } : { id: 'audio' })
  // One byte more than 1,048,576, so the recording needs two chunks, and the second starts at
  // offset 1,048,576 with a single byte.
  const blob = new Blob([new Uint8Array(1_048_577)])
  const meta = { mediaType: 'audio/mp4', durationMs: 5, waveform: [1] }
  expect(await ctl.uploadVoice(blob, meta)).toEqual({ id: 'audio' })
  expect(link.sent.map(([method, params]) => [method, (params as { offset?: number }).offset])).toEqual([
    ['audio.upload.begin', undefined],
    ['audio.upload.chunk', 0],
    ['audio.upload.chunk', 1_048_576],
    ['audio.upload.finish', undefined],
  ])
  // Without an upload id from the first step there's nothing to attach chunks to, so the failure
  // belongs to the upload stage.
  link.reply = () => ({})
  const broken = { name: 'VoiceTransferError', stage: 'upload', message: '电脑未返回语音上传编号' }
  await expect(ctl.uploadVoice(blob, meta)).rejects.toMatchObject(broken)
  link.reply = refusing('deaf')
  await expect(ctl.transcribeVoice({}, 'r')).rejects.toMatchObject({
    stage: 'transcription',
    message: 'deaf',
  })
  // The gate's own refusal must reach the caller with its message intact.
  link.aiGate = () => Promise.reject(new Error('declined'))
  await expect(ctl.transcribeVoice({}, 'r')).rejects.toThrow(new Error('declined'))
})

const ref = {
  kind: 'image-ref',
  version: 1,
  id: `${'a'.repeat(64)}-0`,
  sha256: 'b'.repeat(64),
  size: 10,
  mediaType: 'image/png',
} as const
const session = { sessionId: 's', world: 'code' } as const

// Reading starts at offset 9 of 10 bytes, so exactly one byte may come back. 'AA==' is one byte,
// 'AAA=' would be two, and the next two rows have broken padding. In the last row the total of 11
// contradicts the size in the reference.
test.each([
  ['AA==', 10, true],
  ['AAA=', 10, false],
  ['A===', 10, false],
  ['AA=A', 10, false],
  ['AA==', 11, false],
])('the last byte of an image as %s of %i', async (dataBase64, total, valid) => {
  link.reply = () => ({ total, dataBase64 })
  const read = ctl.readImageAttachment(ref, session, 9, 1_048_576)
  await (valid
    ? expect(read).resolves.toEqual({ total, dataBase64 })
    : expect(read).rejects.toThrow('无效原图读取响应'))
})

test('an image is read within its bounds and for one account', async () => {
  // Offset 10 equals the size, so no byte is left to read, and the request is refused before a
  // command is sent.
  await expect(ctl.readImageAttachment(ref, session, 10, 1)).rejects.toThrow('无效原图读取范围')
  expect(link.sent).toEqual([])
  // The account changes while the reply is under way. The bytes are well formed, but they were
  // asked for under another account and must not be handed over.
  link.reply = () => {
    link.account = 'bob'
    return { total: 10, dataBase64: 'AA==' }
  }
  await expect(ctl.readImageAttachment(ref, session, 9, 1)).rejects.toThrow('账号或宿主身份已变化')
})
