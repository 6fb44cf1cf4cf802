/*
 * Plays calls through a real socket against one sandbox that the tests share. `callAs` connects a
 * phone, sets up the speech service for its account and starts a call; the tests then act as the
 * user through orders and as the phone through messages. Outcomes are read from what the service
 * sends, from the `calls` order, and from the faults noted for the account. Waiting for a message
 * before the next step keeps the order of events certain.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'
import { TestCall } from './testCall.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox({ speed: 20 })
})
afterAll(() => sandbox.close())

async function callAs(more: object = {}, service: object = {}) {
  const phone = await TestPhone.connect(sandbox)
  const order = (action: string, fields: object = {}) =>
    sandbox.control({ action, account: phone.account, ...fields })
  // Must come before the start, since a call works with a copy of the service settings taken then.
  // The greeting is empty by default, so that speech in a test comes from what the test does.
  order('callService', { greeting: '', ...service })
  const call = await TestCall.open(sandbox.url, phone.token)
  call.start(more)
  return { phone, call, order, faults: () => sandbox.faults(phone.account).map(({ what }) => what) }
}

test('a request is understood, handed on, and its answer spoken', async () => {
  const { phone, call, order, faults } = await callAs()
  await call.next('ready')
  order('callHears', { text: '帮我看看周报写到哪儿了，明天要交' })
  expect(await call.next('asr', ({ final }) => final === true)).toMatchObject({
    text: '帮我看看周报写到哪儿了，明天要交',
  })
  // The callId is made by the service; the phone has to repeat it in its acceptance and its
  // result, or the result belongs to no tool call.
  const { callId, name, arguments: given } = await call.next('tool')
  expect({ name, ...JSON.parse(String(given)) }).toEqual({
    name: 'ask_colleague',
    question: '帮我看看周报写到哪儿了，明天要交',
  })
  // From here the test does the phone's work: it gives the task its number, reports it as running,
  // and delivers the result.
  call.send({ t: 'taskAccepted', callId, task: 1, summary: '帮我看看周报' })
  call.send({ t: 'ledger', entries: [{ task: 1, summary: '帮我看看周报', status: 'running' }] })
  call.send({ t: 'toolResult', callId, text: '写到第三段了。', status: 'done' })
  await expect(call.next('ack')).resolves.toMatchObject({ callId, task: 1 })
  await call.next('resultSpeaking', ({ task }) => task === 1)
  await call.next('said', ({ text }) => text === '写到第三段了。')
  expect(call.loudness(await call.next('audio'))).toBeGreaterThan(0.05)
  await call.hangUp()
  // Read after hanging up, because `isOver` is part of what is expected.
  expect(order('calls')).toMatchObject([{ tools: [{ task: 1, result: { status: 'done' } }], isOver: true }])
  expect(faults()).toEqual([])
  phone.close()
})

test('whoever talks over the service is listened to', async () => {
  const { phone, call, order } = await callAs(
    {},
    { greeting: '你好，我在。有什么要办的，直接说就行，我听着呢。' },
  )
  // Waits until the greeting can be heard; before that there would be nothing to talk over.
  await call.next('audio')
  order('callHears', { text: '谢谢' })
  await call.next('barge')
  await call.next('speaking', ({ on }) => on === false)
  await call.next('said', ({ text }) => text === '不客气，')
  // The first entry is the greeting, which must have stopped before its last words; the second is
  // the reply.
  expect(order('calls')).toMatchObject([{ said: [expect.not.stringContaining('听着'), expect.anything()] }])
  phone.close()
})

test('sound at the microphone is measured, and counts as words when it lasts', async () => {
  const { phone, call, order } = await callAs({}, { lines: ['帮我订个会议室'] })
  await call.next('ready')
  // The pieces add up to 1,660 ms, which makes 83 frames of 20 ms. Those without a 0 are the loud
  // ones: 60 and 400 ms give the 0.46 seconds below.
  call.speak(60)
  call.speak(600, 0)
  call.speak(400)
  await call.next('userSpeaking', ({ on }) => on === true)
  call.speak(600, 0)
  // The words come from `lines` in the service settings, not from the sound, which merely decides
  // when they are due.
  await call.next('asr', ({ text, final }) => final === true && text === '帮我订个会议室')
  const [{ microphone }] = order('calls') as [{ microphone: { pitch: number } }]
  expect(microphone).toMatchObject({ frames: 83, loudSeconds: 0.46 })
  expect(microphone.pitch).toBeGreaterThan(400)
  expect(microphone.pitch).toBeLessThan(480)
  phone.close()
})

test('the camera’s pictures are measured', async () => {
  const { phone, call, order, faults } = await callAs({
    video: { source: 'camera', codecs: ['vp8', 'h264'] },
  })
  await expect(call.next('videoReady')).resolves.toMatchObject({ codec: 'vp8', fps: 10 })
  const key = Buffer.from('1000009d012a8002e00100', 'hex')
  // The camera has to be on before a picture comes; otherwise the picture is refused, as a case
  // further down shows.
  call.send({ t: 'videoState', source: 'camera', enabled: true })
  call.send({ t: 'videoFrame', source: 'camera', key: true, d: key.toString('base64') })
  call.send({
    t: 'videoFrame',
    source: 'camera',
    key: false,
    d: Buffer.from('11000000', 'hex').toString('base64'),
  })
  await call.hangUp()
  // Two pictures were sent and one was marked as key, hence 2 and 1.
  expect(order('calls')).toMatchObject([{ camera: { frames: 2, keys: 1, width: 640, height: 480 } }])
  expect(faults()).toEqual([])
  phone.close()
})

// A row holds the name of the case, the message to send, and a piece of the fault that it must
// leave. The 642 bytes are an even number, so that frame breaks nothing but the limit on length.
test.each([
  [
    'a second start',
    { t: 'start', voice: 'zh_male_xinwenzhubo_bigtts', instructions: 'x', progress: true, withdraw: true },
    'twice',
  ],
  [
    'an answer to a question that nobody asked',
    { t: 'toolResult', callId: 'x', text: 'x', status: 'done' },
    'no tool call x',
  ],
  [
    'a word that an old service doesn’t know',
    { t: 'toolResult', callId: 'x', text: 'x', status: 'covered' },
    '"covered"',
  ],
  ['a field too many', { t: 'stop', why: 'x' }, 'unknown field why'],
  ['a long frame', { t: 'audio', d: Buffer.alloc(642).toString('base64') }, 'must be 640 bytes'],
  [
    'a picture without a camera',
    { t: 'videoFrame', source: 'camera', key: true, d: 'AAAA' },
    'camera was off',
  ],
])('%s is refused, and noted', async (_, message, what) => {
  // An empty list of features makes the service an old one, which the case with "covered" depends
  // on.
  const { phone, call, faults } = await callAs({}, { features: [] })
  await call.next('ready')
  call.send(message)
  await call.next('error')
  // Exactly one fault may be noted, so a message that is refused twice fails as well.
  expect(faults()).toEqual([expect.stringContaining(what)])
  phone.close()
})

test('a service may answer no call, or break one off', async () => {
  const { phone, call, order } = await callAs()
  await call.next('ready')
  order('callEnds', { how: 'cut' })
  await call.until(() => call.isClosed)
  order('callService', { refusal: '线路繁忙' })
  // No start is sent here: the refusal is given as soon as the socket opens.
  const next = await TestCall.open(sandbox.url, phone.token)
  await expect(next.next('error')).resolves.toMatchObject({ message: '线路繁忙' })
  await next.until(() => next.isClosed)
  phone.close()
})
