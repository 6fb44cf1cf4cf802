/*
 * Drives a running sandbox from the outside, as a phone would, and checks the events, results and
 * notices that come back. The tests share one sandbox, and `phoneInCall` gives each of them a
 * connected phone with a lease for call `c1`. Tests about a second task first wait for a
 * `call-read` notice, which shows that the turn of the first one is running. `order` changes how
 * the sandbox behaves, and `faults` lists what it objected to.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../server.ts'
import { TestPhone } from '../../../testPhone.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox({ speed: 100 })
})
afterAll(() => sandbox.close())

const sessionId = 'notes-offline'
const cwd = '/Users/demo/projects/notes-app'
/**
 * Has the form that `isDeliveryId` asks for: "call:", a part without a colon, another colon and a
 * rest, such as `call:c1:a`.
 */
const idOf = (tool: string) => `call:c1:${tool}`

async function phoneInCall() {
  const phone = await TestPhone.connect(sandbox)
  // Subscribed before the call begins, so that `told` can find the notices of everything that
  // follows.
  await phone.command('notices.subscribe')
  await phone.command('call.lease', { action: 'begin', sessionId, callId: 'c1' })
  const order = (action: string, fields: object = {}) =>
    sandbox.control({ action, account: phone.account, device: 'pc-studio', ...fields })
  /** A task of the call, the way that new computers take it. */
  const ask = (tool: string, question = '看看周报写到哪了') =>
    phone.command('agent.run', {
      runId: `run-${tool}`,
      sessionId,
      prompt: `# 本次电话任务\n编号 #1\n${question}`,
      callMode: true,
      requireExistingSession: true,
      callDelivery: true,
      clientMessageId: idOf(tool),
      cwd,
    })
  const told = (type: string) => phone.notices('__call__').filter((notice) => notice.type === type)
  return { phone, order, ask, told, faults: () => sandbox.faults(phone.account).map(({ what }) => what) }
}

test('a task gets a turn of its own; what comes meanwhile is read in it', async () => {
  const { phone, ask, told, faults } = await phoneInCall()
  const first = ask('a')
  // Without this wait, the second task could arrive before any turn runs and wouldn't be put into
  // the first one.
  await phone.until(() => told('call-read').length > 0)
  const second = await ask('b', '顺便看看登录页')
  // `whenBusy` isn't set here, so the owner of the turn decides: it began with a call's message,
  // and the new one is folded in.
  expect(second.events).toEqual([{ type: 'inserted', id: idOf('b'), callDelivery: 1 }])

  const { events, result } = await first
  // Both ids are in the result of the first command, because its turn read both messages.
  expect(result).toEqual({ ok: true, callDelivery: 1, callIds: [idOf('a'), idOf('b')] })
  expect(events).toContainEqual({ type: 'call-read', ids: [idOf('b')], callDelivery: 1 })
  expect(told('call-read')).toMatchObject([
    { sessionId, callIds: [idOf('a')], own: true },
    { sessionId, callIds: [idOf('b')] },
  ])
  expect(faults()).toEqual([])
  phone.close()
})

test('a task that waits is told of when it is done', async () => {
  const { phone, order, ask, told } = await phoneInCall()
  // Overrides the folding that a turn begun by a call would otherwise do.
  order('callHost', { whenBusy: 'queue' })
  const first = ask('a')
  await phone.until(() => told('call-read').length > 0)
  // `ahead` is the length of the queue plus one, so an empty queue gives 1.
  expect((await ask('b')).events).toEqual([{ type: 'queued', id: idOf('b'), ahead: 1, callDelivery: 1 }])
  await first
  await phone.until(() => told('call-announce').length > 0)
  // Only `b` is announced. The phone follows the turn of `a` through its own command, while the
  // turn that takes `b` from the queue has nobody following it and must report by a notice. The
  // array has to match in length too, so a second announcement would fail the test.
  expect(told('call-announce')).toMatchObject([{ sessionId, key: idOf('b'), outcome: 'done' }])
  phone.close()
})

test('a task can be taken back until somebody reads it', async () => {
  const { phone, order, ask, told } = await phoneInCall()
  const withdraw = async (tool: string) =>
    (await phone.command('agent.withdrawDelivery', { sessionId, id: idOf(tool) })).result
  // Stretches the unread time from 200 to 30,000 ms, so that `a` is still lying there when it is
  // taken back.
  order('callHost', { whenBusy: 'queue', unreadMs: 30_000 })
  const unread = ask('a')
  await expect(withdraw('a')).resolves.toEqual({ outcome: 'withdrawn' })
  expect((await unread).events).toEqual([{ type: 'delivery-withdrawn', id: idOf('a') }])

  order('callHost', { whenBusy: 'queue' })
  const running = ask('b')
  // From here `b` counts as read, and `c` will find a turn running and go into the queue.
  await phone.until(() => told('call-read').length > 0)
  await ask('c')
  // The three answers come from three places: `b` is already among the session's messages, `c` is
  // still in the queue, and the last id is in neither.
  await expect(withdraw('b')).resolves.toEqual({ outcome: 'read' })
  await expect(withdraw('c')).resolves.toEqual({ outcome: 'withdrawn' })
  await expect(withdraw('never')).resolves.toEqual({ outcome: 'unknown' })
  await running
  phone.close()
})

test('a call leaves one record, which changes until its recording has arrived', async () => {
  const { phone, order, faults } = await phoneInCall()
  const save = (more: object) =>
    phone.command('call.saveRecord', {
      sessionId,
      callId: 'c1',
      transcript: '**你**:在吗\n**代码助手**:在',
      peerName: '代码助手',
      seconds: 2,
      ...more,
    })
  // Saved once without the sound and again below with its path. The same `callId` makes the second
  // write change the first record instead of adding one.
  await save({ recording: { state: 'pending' } })
  const { dir } = (await phone.command('call.recordDir', { sessionId })).result as { dir: string }

  // Two seconds make 96,044 bytes with the header, so the upload below goes in parts of 5,000 and
  // 91,044.
  const wave = waveOf(2)
  const upload = (offset: number, bytes: Buffer, done: boolean) =>
    phone.command('fs.writeChunk', { dir, name: '通话.wav', transferId: 'c1', offset, done }, { bytes })
  await upload(0, wave.subarray(0, 5000), false)
  // Until the last chunk has come, the bytes lie in a hidden file named after the target and the
  // transfer; afterwards that file must be gone.
  const part = await phone.command('fs.stat', { path: `${dir}/.通话.wav.c1.part` })
  expect(part.result).toMatchObject({ size: 5000 })
  const landed = (await upload(5000, wave.subarray(5000), true)).result as { path: string }
  await expect(phone.command('fs.stat', { path: `${dir}/.通话.wav.c1.part` })).rejects.toThrow('ENOENT')
  await expect(phone.command('fs.stat', { path: dir })).rejects.toThrow('不是文件')

  expect((await save({ wavPath: landed.path })).result).toEqual({ ok: true, path: landed.path })
  // One entry only, although `save` ran twice. The dot in the pattern matches no line break, so
  // the order of the lines is checked as well. The loudness follows from the samples: 16,384 of
  // 32,768 is 0.5.
  expect(order('callRecords', { session: sessionId })).toEqual([
    {
      id: 'call-record-c1',
      text: expect.stringMatching(/^📞 通话记录.*\n\*\*你\*\*:在吗\n.*\n\n本次通话已录音。\nMEDIA:.*$/),
      recording: expect.objectContaining({ seconds: 2, loudness: 0.5 }),
    },
  ])
  // The name is taken by now, so the same upload lands beside the first file with "-1" added, and
  // nothing is overwritten.
  await upload(0, wave, true)
  await expect(phone.command('fs.stat', { path: `${dir}/通话-1.wav` })).resolves.toBeDefined()
  expect(faults()).toEqual([])
  phone.close()
})

test('an older way to give a task waits for the turn that runs', async () => {
  const { phone, ask, told } = await phoneInCall()
  const first = ask('a')
  await phone.until(() => told('call-read').length > 0)
  // Has neither `callDelivery` nor a `clientMessageId`, which makes it wait for the end of the
  // turn instead of joining it or its queue.
  const task = { sessionId, prompt: '看看登录页', callMode: true, requireExistingSession: true, cwd }
  const second = phone.command('agent.run', { runId: 'late', ...task })
  const third = phone.command('agent.run', { runId: 'gone', ...task })
  await phone.command('agent.abort', { runId: 'gone', sessionId, holdQueue: false })
  // Given up while it waited, so it shows no event of a turn. `late` waits in the same way but is
  // carried out.
  expect((await third).events).toEqual([{ type: 'call-waiting' }, { type: 'aborted' }])
  const { events } = await second
  expect(events[0]).toEqual({ type: 'call-waiting' })
  expect(events.at(-1)).toEqual({ type: 'done' })
  await first
  phone.close()
})

test('an older computer adds a record with each write, and knows no calls by their ids', async () => {
  const { phone, order } = await phoneInCall()
  order('computer', { device: 'pc-plain', name: 'Plain', version: '3.0.2', platform: 'linux' })
  const record = { sessionId, transcript: '', peerName: '小满', seconds: 75 }
  const save = (more = {}) => phone.command('call.saveRecord', { ...record, ...more }, { host: 'pc-plain' })
  await save()
  await save()
  // The refused write leaves nothing behind: the count below is still that of the two plain saves.
  await expect(save({ callId: 'c1' })).rejects.toThrow('unknown field callId')
  expect(order('callRecords', { device: 'pc-plain', session: sessionId })).toHaveLength(2)
  phone.close()
})

// The third column is what remains of a briefing without background, history and facts. A
// colleague has no `basis`, and only the assistant has a `world` and a `persona`.
test.each([
  ['a colleague', 'colleague-mia', {}],
  ['a coding session', sessionId, { basis: 'recall' }],
  ['the assistant', 'workspace-main', { basis: 'recall', world: 'workspace', persona: expect.any(String) }],
])('%s is briefed for a call', async (_, session, kind) => {
  const { phone } = await phoneInCall()
  const { result } = await phone.command('call.briefing', { sessionId: session })
  const { background, history, facts, ...rest } = result as {
    history: { role: string }[]
    [name: string]: unknown
  }
  expect(rest).toEqual({ v: 1, ...kind })
  // Holds the history to strict turns that start with the user; the even length below means that
  // it ends with an answer.
  expect(history.map(({ role }) => role)).toEqual(history.map((_, i) => (i % 2 ? 'assistant' : 'user')))
  expect(history.length % 2).toBe(0)
  phone.close()
})

/**
 * Builds a mono WAV file with 24,000 samples a second of two bytes each, hence 48,000 bytes a
 * second.
 */
function waveOf(seconds: number) {
  const sound = Buffer.alloc(seconds * 48_000)
  // `at` counts bytes, so a period of 200 bytes is 100 samples: a square wave of 240 Hz at half of
  // full scale.
  for (let at = 0; at < sound.length; at += 2) sound.writeInt16LE(at % 200 < 100 ? 16_384 : -16_384, at)
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  // The RIFF size leaves out its own first 8 bytes: 44 of header less 8 is 36, plus the sound.
  header.writeUInt32LE(36 + sound.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(24_000, 24)
  header.writeUInt32LE(48_000, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(sound.length, 40)
  return Buffer.concat([header, sound])
}
