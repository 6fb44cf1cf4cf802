/*
 * Tests a whole call session against a simulated service line, computer, microphone and camera,
 * all supplied by `dialTestCall`. Most tests connect, feed messages or failures in, and read the
 * snapshot along with what was sent, queued or asked of the lease. A recurring question is who
 * ends the lease: a call that took place is queued for saving and its lease handed over, while one
 * that never did is taken back and its lease ended.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { RelayLinkError } from '#relay/errors.ts'
import { callVoiceCatalogue } from '#shared/calls/callVoiceCatalogue.ts'
import { CallPhoneParts } from '../phone/CallPhoneParts.ts'
import { dialTestCall } from './testCall.ts'

beforeEach(() => void vi.spyOn(console, 'info').mockImplementation(() => {}))

/**
 * A finished piece of the user's speech; the text doubles as the turn's id, so different texts are
 * different turns.
 */
const said = (text: string) => ({ t: 'asr', text, final: true, turnId: text })

test('a call connects, both talk, and hanging up hands it over once', async () => {
  const { clock, connect, leave, lease, queue, session, socket, sound, microphone } = dialTestCall({
    title: '店长',
  })
  expect(session.snapshot().state).toBe('connecting')
  await connect()
  expect(socket.sent[0]).toMatchObject({ t: 'start', hotwords: ['小满', '店长'], progress: true })
  expect(socket.sent[1]!.t).toMatch(/^diag\.connect\.lease/)
  expect(session.snapshot().state).toBe('listening')
  microphone().onFrame('AAAA')
  expect(socket.sent.at(-1)).toEqual({ t: 'audio', d: 'AAAA' })
  socket.say(
    said('喂'),
    { t: 'speaking', on: true },
    { t: 'said', text: '我在。' },
    { t: 'audio', d: 'AA==', fmt: 's16' },
  )
  expect(sound.push).toHaveBeenCalledWith('AA==', 's16')
  // 3100 ms show as 3 whole seconds, while the saved record below keeps the exact 3100.
  await clock.advance(3100)
  expect(session.snapshot()).toMatchObject({ state: 'speaking', seconds: 3, level: 0.5 })

  session.hangUp()
  // Hanging up again and leaving the screen must not save the call a second time, which the single
  // `enqueue` below proves.
  session.hangUp()
  leave()
  await clock.advance(60_000)
  expect(queue.enqueue).toHaveBeenCalledOnce()
  expect(queue.enqueue.mock.calls[0]![1]).toMatchObject({
    callId: 'call-1',
    transcript: '**你**:喂\n**小满**:我在。',
    wallMs: 3100,
  })
  expect(socket.sent.at(-1)).toEqual({ t: 'stop' })
  expect(session.snapshot().state).toBe('ended')
  // Whoever saves the call keeps the lease.
  expect(lease()).toEqual(['begin'])
  expect(clock.pending).toBe(0)
})

test('sound passes without a word being written down', async () => {
  const { connect, queue, socket, session } = dialTestCall()
  await connect()
  socket.say(said('喂'))
  const before = session.snapshot()
  socket.say(...Array.from({ length: 50 }, () => ({ t: 'audio', d: 'AA==', fmt: 's16' })))
  expect(queue.noteTranscript).toHaveBeenCalledOnce()
  // `toBe` compares identity: the 50 pieces of sound must not even produce a new, equal snapshot.
  // `noteTranscript` likewise stays at the one call made for the spoken words.
  expect(session.snapshot()).toBe(before)
})

test.each<[string, Parameters<typeof dialTestCall>[0], string]>([
  [
    'its computer doesn’t take it',
    { answers: { 'call.lease': new Error('会话不存在') } },
    '无法确认所属电脑的通话保护。请确认电脑在线并更新到最新版本后重试。 会话不存在',
  ],
  [
    'the microphone is refused',
    {
      // The refusal comes after 900 ms, when the line is already up and the greeting has been
      // said; the 1000 ms advanced below pass it.
      microphone: (clock) =>
        new Promise((_, refuse) => clock.after(900, () => refuse(new Error('Permission denied')))),
    },
    '没给麦克风权限 —— 到系统设置里允许 Pemberlo 用麦克风,再打一次',
  ],
])('a call never took place when %s', async (_, setup, error) => {
  const { clock, connect, lease, queue, session, socket } = dialTestCall(setup)
  await connect()
  socket.say({ t: 'said', text: '你好，我在。' })
  await clock.advance(1000)
  expect(session.snapshot()).toMatchObject({ state: 'ended', error })
  // With nothing to save, the session ends the lease itself instead of handing it over.
  expect(lease()).toEqual(['begin', 'end'])
  expect(queue.enqueue).not.toHaveBeenCalled()
  expect(queue.takeBack).toHaveBeenCalledWith('call-1')
})

test('who hangs up at once gives the computer free when it has just been taken', async () => {
  let take = (_answer: null) => {}
  const taken = new Promise<null>((resolve) => (take = resolve))
  const { lease, session } = dialTestCall({ answers: { 'call.lease': taken } })
  session.hangUp()
  await settled()
  // The end must wait for the answer to 'begin'. Sent earlier, it could reach the computer before
  // the lease exists and leave the session held.
  expect(lease()).toEqual(['begin'])
  take(null)
  await settled()
  expect(lease()).toEqual(['begin', 'end'])
})

test('a microphone that is allowed after hanging up is nobody’s any more', async () => {
  // Spied on the prototype because the session creates its own phone parts.
  const phone = vi.spyOn(CallPhoneParts.prototype, 'microphoneOpen')
  let allow = () => {}
  const { connect, queue, session } = dialTestCall({
    microphone: () => new Promise((open) => (allow = open)),
  })
  await connect()
  session.hangUp()
  allow()
  await settled()
  expect(phone).not.toHaveBeenCalled()
  expect(queue.takeBack).toHaveBeenCalledWith('call-1')
})

test('a voice that the account may no longer use speaks in no call', async () => {
  const { id } = callVoiceCatalogue[0]!
  const { connect, ctl, session, socket } = dialTestCall({ voiceId: `vesso:${id}` })
  ctl.vessoExtraVoices = [id]
  await settled()
  // The voice is withdrawn between dialling and connecting, so a check at dialling alone would
  // miss it. No 'start' may then go out.
  ctl.vessoExtraVoices = []
  await connect()
  expect(session.snapshot()).toMatchObject({ state: 'ended', error: '通话音色已不可用' })
  expect(socket.sent.filter(({ t }) => t === 'start')).toEqual([])
})

test('a result that comes before the service listens is spoken once it does', async () => {
  const { connect, notice, socket } = dialTestCall()
  await settled()
  const result = { sessionId: 's1', key: 'k1', text: '周报写好了', outcome: 'done' }
  notice(result)
  // A result of another session must not be spoken in this call; only the first one is expected
  // below.
  notice({ ...result, sessionId: 'another', key: 'k2' })
  await connect()
  expect(socket.sent.filter(({ t }) => t === 'announce')).toEqual([
    expect.objectContaining({ text: '周报写好了' }),
  ])
})

test('a request waits until it is known how the computer takes it; then the lease says so', async () => {
  let tell = (_info: object) => {}
  const info = new Promise<object>((resolve) => (tell = resolve))
  const call = dialTestCall({ answers: { 'system.info': info } })
  const { clock, connect, orders, queue, runs, session, socket } = call
  await connect()
  // The service offers delivery, but the computer's `system.info` is still unanswered, so the
  // request that follows has to wait.
  socket.say({ t: 'ready', features: ['delivery'] })
  socket.say({ t: 'tool', name: 'ask_colleague', callId: 't1', arguments: '{"question":"周报"}' })
  await settled()
  expect(runs).toEqual([])
  tell({ callDelivery: 1 })
  await settled()
  expect(runs[0]!.params).toMatchObject({
    sessionId: 's1',
    cwd: '/shop',
    callMode: true,
    requireExistingSession: true,
    callDelivery: true,
    clientMessageId: 'call:call-1:t1',
  })
  // Several parts need the answer, yet they share one request.
  expect(orders.filter(([method]) => method === 'system.info')).toHaveLength(1)
  // One renewal interval of the lease. Its heartbeat now carries `delivery: true`, since requests
  // go to the session as messages.
  await clock.advance(20_000)
  expect(orders.at(-1)).toEqual([
    'call.lease',
    { action: 'heartbeat', sessionId: 's1', callId: 'call-1', delivery: true },
  ])
  session.hangUp()
  // The request never finished, so the record lists it as still being worked on at hang-up.
  expect(queue.enqueue.mock.calls[0]![1].transcript).toContain('#1 周报 —— 挂断时还在办')
})

// The last column is the error shown. A regular close shows none, and a reason the service gave
// earlier isn't overwritten by the loss of the line.
test.each<[string, (call: ReturnType<typeof dialTestCall>) => unknown, string | undefined]>([
  [
    'lost in mid-sentence',
    ({ socket }) => socket.breakOff(),
    '通话连接已中断，通话已结束，正在尝试保存记录。',
  ],
  ['closed by the service', ({ socket }) => socket.close(), undefined],
  [
    'lost after the service has told why',
    ({ socket }) => {
      socket.say({ t: 'error', message: '余额不足' })
      socket.breakOff()
    },
    '余额不足',
  ],
])('a line that is %s ends the call, and only the loss is told', async (_, end, error) => {
  const call = dialTestCall()
  await call.connect()
  end(call)
  expect(call.session.snapshot().state).toBe('ended')
  expect(call.session.snapshot().error).toBe(error)
})

test('a line that is never there is told as such', async () => {
  const { session, socket } = dialTestCall()
  await settled()
  // Breaks off before the line was ever up, which gives a different text from a loss in mid-call.
  socket.breakOff()
  expect(session.snapshot()).toMatchObject({ state: 'ended', error: '无法建立通话' })
})

test('a call outlives a renewal of its lease that breaks off with the link to the relay', async () => {
  const { clock, connect, ctl, lease, session } = dialTestCall()
  await connect()
  // Only the first renewal is rejected; the immediate second attempt goes through to the real
  // method. Hence two commands, but a single 'heartbeat' in the lease's list.
  const broken = vi.spyOn(ctl, 'command').mockRejectedValueOnce(new RelayLinkError('offline'))
  await clock.advance(20_000)
  expect(broken).toHaveBeenCalledTimes(2)
  expect([session.snapshot().state, lease()]).toEqual(['listening', ['begin', 'heartbeat']])
})

test('a lost lease ends the call and saves it; another sign-in ends it without a word', async () => {
  const answers: Record<string, unknown> = {}
  const lost = dialTestCall({ answers })
  await lost.connect()
  // Changed only after connecting, so 'begin' succeeds and the first renewal at 20 seconds fails.
  // This isn't a broken link, so it isn't tried again.
  answers['call.lease'] = new Error('gone')
  await lost.clock.advance(20_000)
  expect(lost.session.snapshot()).toMatchObject({
    state: 'ended',
    error: expect.stringContaining('正在尝试保存记录'),
  })
  expect(lost.queue.enqueue).toHaveBeenCalledOnce()

  const left = dialTestCall()
  await left.connect()
  // The changed sign-in is noticed when the next message arrives, so one is sent right after.
  left.ctl.account = left.ctl.username = 'somebody else'
  left.socket.say({ t: 'speaking', on: true })
  expect(left.session.snapshot().state).toBe('ended')
  expect(left.session.snapshot().error).toBeUndefined()
})

test('video waits for the microphone, and stays off once it was hidden', async () => {
  let open = () => {}
  const microphone = () => new Promise<void>((resolve) => (open = resolve))
  const voiceId = 'vesso:6c3152b1-1d4f-4e49-ade3-09f447712fec'
  const { connect, session, socket, video } = dialTestCall({ video: true, voiceId, microphone })
  // Hidden before the line is up; the wish has to survive until connecting.
  session.hideCamera()
  await connect()
  expect(video.stop).toHaveBeenCalled()
  const config = { t: 'videoReady', codec: 'vp8', width: 640, height: 480, fps: 10 }
  socket.say(config)
  // The configuration is kept back while the microphone is still pending, and delivered unchanged
  // once it opens.
  expect(video.ready).not.toHaveBeenCalled()
  open()
  await settled()
  expect(video.ready).toHaveBeenCalledWith(config)
  session.hangUp()
  expect(video.dispose).toHaveBeenCalled()
})

test('changing the camera turns none on', async () => {
  const { connect, session, show, video } = dialTestCall({ video: true })
  await connect()
  show({ phase: 'off', facing: 'user' })
  session.flipCamera()
  // While the camera is off, flipping only notes the other side through `turnTo`. Once it is on,
  // as below, flipping opens the opposite side.
  expect([video.turnTo.mock.calls, video.open.mock.calls]).toEqual([[['environment']], []])
  show({ phase: 'on', facing: 'environment' })
  session.flipCamera()
  expect(video.open.mock.calls).toEqual([['user']])
})

test('the screen of a call may be taken down and put up again at once', async () => {
  const { clock, connect, leave, lease, session } = dialTestCall()
  leave()
  // Starting again right after leaving keeps the same call: it is still listening a second later.
  const leaveAgain = session.start()
  await connect()
  await clock.advance(1000)
  expect(session.snapshot().state).toBe('listening')
  leaveAgain()
  // Even a step of 0 ms lets the leaving take effect when no new start follows it.
  await clock.advance(0)
  expect(session.snapshot().state).toBe('ended')
  // There is one 'begin' despite two starts, and no 'end', because a call that took place hands
  // its lease over.
  expect(lease()).toEqual(['begin'])
})
