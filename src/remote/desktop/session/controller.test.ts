/*
 * Drives a `RemoteDesktopController` through whole viewings against a played computer and a clock
 * that moves only when a test advances it, so timeouts and delays are checked to the millisecond.
 * A test sets what the computer answers to a method, lets the peer connect, break or fall silent,
 * and then compares the snapshot, the methods asked and the inputs sent. Order matters: answers
 * are replaced before the step that asks for them, and promises that wait on the clock are left
 * unawaited until it has been advanced.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { sleep } from '#platform/clock.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import { lookAtDesktop, PlayedStream, silence } from './testDesktop.ts'

beforeAll(() => {
  vi.stubGlobal('MediaStream', PlayedStream)
})

/**
 * The default is a key going down, so `key('KeyA')` alone leaves that key held until a release
 * follows.
 */
const key = (code: string, down = true): RemoteInput => ({ type: 'key', code, down })
const release: RemoteInput = { type: 'release' }
const move = (x: number): RemoteInput => ({ type: 'pointer', phase: 'move', x, y: 0 })

type Desktop = ReturnType<typeof lookAtDesktop>
/**
 * Joins phase and message so that one comparison covers both. A message that isn't a plain string
 * carries words in `said`; these are put in “ ”, which lets a test tell quoted words from the
 * app's own text.
 */
const stateOf = ({ controller }: Desktop) => {
  const { phase, message } = controller.snapshot
  return `${phase}: ${typeof message === 'string' ? message : `“${message.said}”`}`
}

describe('connecting', () => {
  test('shows the picture once the computer takes input, too', async () => {
    const desktop = lookAtDesktop()
    const { controller, clock } = desktop
    // Kept instead of awaited, so that the clock can be advanced while the connection is still
    // being made.
    const connecting = controller.connect('right')
    await clock.advance(0)
    await connecting
    expect(desktop.methods()).toEqual(['status', 'open', 'exchange'])
    expect(desktop.asked[1]!.params).toEqual({ requestId: expect.any(String), displayId: 'right' })
    expect(desktop.peer.transceivers).toEqual(['video recvonly'])
    desktop.peer.receive('video')
    desktop.peer.become('connected')
    // Picture and peer connection aren't enough: the phase stays `connecting` until the input
    // channel is open as well.
    expect(stateOf(desktop)).toBe('connecting: 正在建立安全的视频连接…')
    desktop.peer.openChannel()
    expect(controller.snapshot).toMatchObject({ phase: 'connected', displayId: 'right', platform: 'darwin' })
    expect(desktop.screens).toHaveLength(1)
    // A release goes out as soon as the channel opens, before anybody has done anything. Later
    // tests count on it as the first entry of `inputs`.
    expect(desktop.inputs).toEqual([release])
    await clock.advance(1500)
    desktop.peer.channel.pong()
    // The clock hasn't moved between the opening of the channel and the 1500 ms above, so the
    // answer is measured as exactly 1500.
    expect(controller.snapshot.latency).toBe(1500)
    await desktop.stay(40_000)
    expect(controller.snapshot.phase).toBe('connected')
  })

  test('asks for no display that the computer lacks', async () => {
    const desktop = lookAtDesktop()
    await desktop.connect('gone')
    // An unknown display is left out of the request rather than sent, and the computer's own
    // selection, `left`, ends up in the snapshot.
    expect(desktop.asked[1]!.params).not.toHaveProperty('displayId')
    expect(desktop.controller.snapshot.displayId).toBe('left')
  })

  // Each row holds a title, the method whose reply is replaced, that reply and the text expected.
  // A known code such as `ACCOUNT_CHANGED` wins over the message sent along with it, while an
  // unknown one is quoted. `constructor` is a name that plain objects inherit, so looking it up
  // carelessly in a table of texts would find something that isn't a text.
  test.each([
    ['forbidden', 'status', { ok: true, available: true }, '请在这台电脑的远程桌面设置中开启访问。'],
    ['forbidden for a reason', 'status', { ok: true, available: true, reason: '演示中' }, '“演示中”'],
    [
      'impossible',
      'status',
      { ok: true, enabled: true },
      '此设备暂不支持远程桌面，仅支持 Windows / macOS 桌面客户端。',
    ],
    [
      'refused on the way',
      'status',
      { ok: false, code: 'ACCOUNT_CHANGED', message: '登录已过期，请到别处重新输入密码' },
      '账号已切换，请重新连接。',
    ],
    ['refused with a code alone', 'status', { ok: false, code: 'constructor' }, '“constructor”'],
    ['answered with nothing', 'status', {}, '电脑未返回可用的远程桌面结果，请更新电脑端后重试。'],
    [
      'offered without a way',
      'open',
      { ok: true, sessionId: 's' },
      '电脑返回了不完整的连接信息，请更新电脑端后重试。',
    ],
    [
      'answered without an answer',
      'exchange',
      { ok: true },
      '电脑返回了不完整的连接信息，请更新电脑端后重试。',
    ],
  ])('ends when it is %s', async (_, method, reply, message) => {
    const desktop = lookAtDesktop()
    desktop.answer(method, () => reply)
    void desktop.controller.connect()
    // Longer than both waits before a reconnection together, 1200 + 2400 = 3600 ms, so the state
    // compared next is not one passed through on the way.
    await desktop.clock.advance(5000)
    expect(stateOf(desktop)).toBe(`error: ${message}`)
    // Without an `open` reply there is no session to close. An incomplete reply that names a
    // session still leaves one open on the computer, so it has to be closed.
    expect(desktop.methods().includes('close')).toBe(method !== 'status')
  })

  test.each([
    ['status', 20_000, '电脑响应超时，请检查电脑是否在线。'],
    ['open', 20_000, '连接电脑超时，请重试。'],
    ['exchange', 20_000, '电脑响应超时，请检查电脑是否在线。'],
  ])('ends when the computer says nothing to %s', async (method, ms, message) => {
    const desktop = lookAtDesktop()
    desktop.answer(method, silence)
    void desktop.controller.connect()
    // No time passes on the clock before the silent method is asked, so its 20 s count from
    // `connect`. One millisecond less must not end it yet.
    await desktop.clock.advance(ms - 1)
    expect(desktop.controller.snapshot.phase).not.toBe('error')
    await desktop.clock.advance(1)
    expect(stateOf(desktop)).toBe(`error: ${message}`)
  })

  test.each([
    ['no relay', {}, '无法建立直连，当前节点尚未配置视频中转。'],
    [
      'a relay',
      { relayAvailable: true, iceServers: [{ urls: 'turn:cn.example', username: 'a', credential: 'b' }] },
      '连接超时，请重试或检查电脑网络。',
    ],
  ])('gives up after 18 s with %s', async (_, more, message) => {
    const desktop = lookAtDesktop()
    const { clock } = desktop
    const displays = [{ id: 'left', name: '', width: 1, height: 1 }]
    // Made afresh for each `open`, so `expiresAt` moves along with the clock. `more` comes last
    // and overrides the relay fields above it.
    desktop.answer('open', () => ({
      ok: true,
      sessionId: 's',
      iceServers: [],
      relayNode: 'cn',
      relayAvailable: false,
      expiresAt: clock.now() + 1000,
      displays,
      ...more,
    }))
    void desktop.controller.connect()
    await clock.advance(17_999)
    expect(desktop.controller.snapshot.phase).toBe('connecting')
    await clock.advance(1)
    expect(stateOf(desktop)).toBe('reconnecting: 连接中断，正在重连 (1/2)…')
    // First wait, second try, second wait, third try: 39,600 ms in all. The reason for the failure
    // is shown only now, as the reconnecting text stood in its place before.
    await clock.advance(1200 + 18_000 + 2400 + 18_000)
    expect(stateOf(desktop)).toBe(`error: ${message}`)
  })
})

describe('a session that nobody wants any more', () => {
  test.each([
    ['the phone gave up', async ({ clock }: Desktop) => clock.advance(20_000)],
    ['the view was closed', async ({ controller }: Desktop) => controller.close()],
  ])('is closed when it opens after %s', async (_, leave) => {
    const desktop = lookAtDesktop()
    // Gets replaced by the resolver once `open` is asked for, which lets the test decide when the
    // late reply arrives.
    let open = (_: object) => {}
    desktop.answer('open', () => new Promise((resolve) => (open = resolve)))
    void desktop.controller.connect()
    await desktop.clock.advance(0)
    await leave(desktop)
    // The session's id is still unknown here, so there is nothing yet that could be closed.
    expect(desktop.methods()).toEqual(['status', 'open'])
    open({ ok: true, sessionId: 'late' })
    await desktop.clock.advance(0)
    expect(desktop.asked[2]).toEqual({ method: 'close', params: { sessionId: 'late' } })
    expect(desktop.peers).toEqual([])
  })

  test('is closed before the next one opens', async () => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    let close = (_: object) => {}
    desktop.answer('close', () => new Promise((resolve) => (close = resolve)))
    void desktop.controller.connect()
    // Half of the 20 s that the computer has to answer: the closing is still pending and must hold
    // back even `status`.
    await desktop.clock.advance(10_000)
    expect(desktop.methods().slice(3)).toEqual(['close'])
    // This refusal counts as success, since a session that is already closed is what was wanted.
    close({ ok: false, code: 'SESSION_CLOSED' })
    await desktop.clock.advance(0)
    expect(desktop.methods().slice(3)).toEqual(['close', 'status', 'open', 'exchange'])
  })

  test('is closed once more when the phone leaves and the computer has not confirmed it', async () => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    desktop.answer('close', silence)
    desktop.peer.become('failed')
    await desktop.clock.advance(10_000)
    desktop.controller.close()
    // 10,000 + 9999 ms is one short of the 20 s after which the first closing counts as
    // unanswered. The next millisecond makes it fail, and that failure triggers the second request
    // for the same session.
    await desktop.clock.advance(9999)
    expect(desktop.methods().slice(3)).toEqual(['close'])
    desktop.answer('close', () => ({ ok: true }))
    await desktop.clock.advance(1)
    expect(desktop.asked.slice(3).map(({ params }) => params.sessionId)).toEqual(['session-1', 'session-1'])
  })

  test('keeps others away until the computer has closed it', async () => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    desktop.answer('close', () => ({ ok: false, code: 'BUSY', message: '电脑正忙' }))
    desktop.peer.become('failed')
    await desktop.clock.advance(10_000)
    // The reconnection waits for the closing and fails with its refusal, so neither `status` nor
    // `open` is asked.
    expect(stateOf(desktop)).toBe('error: “电脑正忙”')
    expect(desktop.methods().slice(3)).toEqual(['close'])
    desktop.answer('close', () => ({ ok: true }))
    // Connecting from the `error` phase first repeats the unconfirmed closing, hence two in a row
    // before `status`.
    await desktop.connect()
    expect(desktop.methods().slice(3)).toEqual(['close', 'close', 'status', 'open', 'exchange'])
    expect(desktop.controller.snapshot.phase).toBe('connected')
  })
})

describe('a connection that breaks', () => {
  test('is made anew twice, until somebody asks for it again', async () => {
    const desktop = lookAtDesktop()
    const { controller, clock } = desktop
    await desktop.connect('right')
    await controller.setQuality('high')
    for (const [attempt, delay] of [
      [1, 1200],
      [2, 2400],
    ] as const) {
      desktop.peer.become('failed')
      expect(stateOf(desktop)).toBe(`reconnecting: 连接中断，正在重连 (${attempt}/2)…`)
      // During a reconnection this is merely remembered: it neither shortens the delay nor adds a
      // try. Success clears it, so the third failure below still ends in an error.
      controller.computerIsBack()
      await clock.advance(delay - 1)
      expect(desktop.peers).toHaveLength(attempt)
      await clock.advance(1)
      await desktop.arrive()
      expect(controller.snapshot).toMatchObject({ phase: 'connected', displayId: 'right', quality: 'high' })
    }
    desktop.peer.become('failed')
    expect(stateOf(desktop)).toBe('error: 网络连接失败。')
    expect(desktop.screens.at(-1)).toBeUndefined()
    await desktop.connect()
    // A person's own request forgets the earlier choice of quality and starts the count of
    // reconnections from 0.
    expect(controller.snapshot).toMatchObject({ phase: 'connected', quality: 'auto', attempt: 0 })
    desktop.peer.become('failed')
    expect(stateOf(desktop)).toBe('reconnecting: 连接中断，正在重连 (1/2)…')
    await desktop.connect()
    await clock.advance(5000)
    // Three from the first request and its two reconnections, then one for each `connect` since. A
    // sixth would mean that the pending retry had survived the last `connect`.
    expect(desktop.peers).toHaveLength(5)
  })

  test.each([
    ['while that was tried', 4000],
    ['when all tries had failed', 6000],
  ])('stands again by itself after the computer came back %s', async (_, backAfter) => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    // The first retry, due at 1200 ms, waits for this closing and fails with it at 2500. The next
    // is due 2400 ms later, at 4900, and fails at once. So 4000 lies within the tries and 6000
    // after them.
    desktop.answer('close', async () => {
      await sleep(2500, desktop.clock)
      throw new Error('连接已断开')
    })
    desktop.peer.become('failed')
    await desktop.clock.advance(backAfter)
    desktop.answer('close', () => ({ ok: true }))
    desktop.controller.computerIsBack()
    await desktop.clock.advance(1000)
    await desktop.arrive()
    expect(stateOf(desktop)).toBe('connected: 已连接')
  })

  test('stays closed to the phone when somebody at the computer wanted that', async () => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    desktop.peer.receive('video').dispatchEvent(new Event('ended'))
    // Does nothing here, because the end of the shared picture counts as a decision made at the
    // computer. Only `connect` lifts that.
    desktop.controller.computerIsBack()
    await desktop.clock.advance(10_000)
    expect(stateOf(desktop)).toBe('error: 屏幕共享已结束。')
    await desktop.connect()
    expect(stateOf(desktop)).toBe('connected: 已连接')
  })

  test.each([
    ['the channel closes', ({ peer }: Desktop) => peer.channel.dispatchEvent(new Event('close')), undefined],
    [
      'the computer refuses input',
      ({ peer }: Desktop) => peer.channel.hear({ type: 'error', message: '已锁定' }),
      '“已锁定”',
    ],
    [
      'it does so without a word',
      ({ peer }: Desktop) => peer.channel.hear({ type: 'error' }),
      '电脑拒绝了控制输入。',
    ],
    [
      'the picture ends',
      ({ peer }: Desktop) => peer.receive('video').dispatchEvent(new Event('ended')),
      '屏幕共享已结束。',
    ],
    [
      'too much waits to be sent',
      ({ peer, controller }: Desktop) => {
        // One byte more than 128 KiB. With so much waiting, the input is refused and the
        // connection is treated as lost.
        peer.channel.bufferedAmount = 131_073
        expect(controller.input(key('KeyA'))).toBe(false)
      },
      undefined,
    ],
  ])('lets go of everything when %s', async (_, end, final) => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    desktop.controller.input(key('ShiftLeft'))
    end(desktop)
    expect(stateOf(desktop)).toBe(final ? `error: ${final}` : 'reconnecting: 连接中断，正在重连 (1/2)…')
    // The release on opening, the key, and a release on leaving, without which Shift would stay
    // down on the computer.
    expect(desktop.inputs).toEqual([release, key('ShiftLeft'), release])
    expect(desktop.controller.input(key('KeyB'))).toBe(false)
    // The closing is asked for in a promise callback, so it needs this turn even though no time
    // passes.
    await desktop.clock.advance(0)
    expect(desktop.methods().at(-1)).toBe('close')
  })

  test('is noticed when the computer falls silent', async () => {
    const desktop = lookAtDesktop()
    await desktop.connect()
    await desktop.clock.advance(5000)
    desktop.peer.channel.pong()
    // 12 s after the last answer the connection still stands; at 14 s it has been given up.
    await desktop.clock.advance(12_000)
    expect(desktop.controller.snapshot.phase).toBe('connected')
    await desktop.clock.advance(2000)
    expect(desktop.controller.snapshot.phase).toBe('reconnecting')
  })
})

describe('a short lapse of the network', () => {
  const settle = async (desktop: Desktop) => {
    await desktop.connect()
    // Confirms the release sent on opening. Left unconfirmed, it would by itself make a lapse too
    // much to ride out.
    desktop.peer.channel.pong()
  }

  test('is ridden out without a new session, and without input', async () => {
    const desktop = lookAtDesktop()
    const { controller, clock } = desktop
    await settle(desktop)
    desktop.peer.become('disconnected')
    // The phase is the same as when a new session is made; only the text differs.
    expect(stateOf(desktop)).toBe('reconnecting: 网络暂时中断，正在恢复连接…')
    expect(controller.input(key('KeyA'))).toBe(false)
    await clock.advance(3999)
    desktop.peer.become('connected')
    expect(stateOf(desktop)).toBe('connected: 已连接')
    expect(controller.input(key('KeyA'))).toBe(true)
    await clock.advance(5000)
    expect(desktop.peers).toHaveLength(1)
  })

  test('is one no longer after 4 s', async () => {
    const desktop = lookAtDesktop()
    await settle(desktop)
    desktop.peer.become('disconnected')
    await desktop.clock.advance(4000)
    expect(stateOf(desktop)).toBe('reconnecting: 连接中断，正在重连 (1/2)…')
  })

  test.each([
    ['an input is not confirmed', async ({ controller }: Desktop) => controller.release()],
    ['something waits to be sent', async ({ peer }: Desktop) => (peer.channel.bufferedAmount = 1)],
    [
      'a key is held',
      async (desktop: Desktop) => {
        desktop.controller.input(key('ShiftLeft'))
        // Long enough for the key press to be confirmed, so that the held key is the one thing
        // left that forbids waiting.
        await desktop.stay(2000)
      },
    ],
    [
      'a change is not confirmed',
      async (desktop: Desktop) => {
        desktop.answer('set-quality', silence)
        void desktop.controller.setQuality('high')
        // Well under the 20 s allowed for an answer, so the change is still open when the network
        // lapses.
        await desktop.stay(2000)
      },
    ],
    [
      'the computer claims to have done what was not asked',
      async ({ controller, clock, peer }: Desktop) => {
        await clock.advance(2000)
        controller.release()
        peer.channel.pong(2)
      },
    ],
  ])('is too much when %s', async (_, act) => {
    const desktop = lookAtDesktop()
    await settle(desktop)
    await act(desktop)
    desktop.peer.become('disconnected')
    expect(stateOf(desktop)).toBe('reconnecting: 连接中断，正在重连 (1/2)…')
  })
})

describe('input', () => {
  test('of a passing pointer is sent every 16 ms at most, and before all that follows', async () => {
    const desktop = lookAtDesktop()
    const { controller, clock } = desktop
    await desktop.connect()
    const down: RemoteInput = { type: 'pointer', phase: 'down', x: 0.5, y: 0 }
    controller.input(move(0.1))
    await clock.advance(5)
    controller.input(move(0.2))
    await clock.advance(5)
    controller.input(move(0.3))
    await clock.advance(5)
    // At 15 ms the later moves are still held back. At 16 ms just the newest goes out, and 0.2 is
    // never sent.
    expect(desktop.inputs).toEqual([release, move(0.1)])
    await clock.advance(1)
    expect(desktop.inputs).toEqual([release, move(0.1), move(0.3)])
    for (const input of [move(0.4), down, move(0.6), move(0.7)]) controller.input(input)
    // The button press pushes the waiting 0.4 out ahead of itself, so the computer presses at the
    // right place. While the button is down, moves aren't held back: 0.6 and 0.7 both go out at
    // once.
    expect(desktop.inputs.slice(3)).toEqual([move(0.4), down, move(0.6), move(0.7)])
    controller.release()
    controller.input(move(0.8))
    controller.release()
    await clock.advance(100)
    // The move to 0.8 was still waiting when the release came, and is dropped instead of being
    // sent before or after it.
    expect(desktop.inputs.slice(7)).toEqual([release, release])
  })

  test('is numbered over all connections, and taken only in a shape that the computer knows', async () => {
    const desktop = lookAtDesktop()
    const { controller } = desktop
    expect(controller.input(release)).toBe(false)
    await desktop.connect()
    expect(controller.input(move(1.1))).toBe(false)
    expect(controller.input(key('KeyA'))).toBe(true)
    await desktop.connect()
    const numbers = desktop.peers.flatMap(({ channel }) => channel.sent.flatMap(({ seq }) => seq ?? []))
    // Opening release 1, key 2, release on leaving 3, opening release of the second connection 4.
    // The refused move used up no number, and messages without a number are skipped.
    expect(numbers).toEqual([1, 2, 3, 4])
  })
})

test('the computer’s sound is asked for once it can be had', async () => {
  const desktop = lookAtDesktop({ withSound: true })
  const { controller } = desktop
  await desktop.connect()
  expect(desktop.peer.transceivers).toContain('audio recvonly')
  const track = desktop.peer.receive('audio')
  // Having the track isn't enough: the wish can't be sent until the computer has told the state of
  // its sound.
  expect(controller.setSystemAudio(true)).toBe(false)
  desktop.peer.channel.hear({ type: 'system-audio', state: 'muted' })
  expect(controller.setSystemAudio(true)).toBe(true)
  expect(desktop.peer.channel.sent.at(-1)).toEqual({ type: 'system-audio', enabled: true })
  track.dispatchEvent(new Event('ended'))
  expect(controller.snapshot.systemAudio).toBe('unavailable')
  // The sink gets the stream first and then nothing, so that playback stops when the track ends.
  expect(desktop.sounds).toEqual([expect.anything(), undefined])
  expect(controller.setSystemAudio(true)).toBe(false)
})

test('nothing is heard or done after the end', async () => {
  const desktop = lookAtDesktop()
  const { controller, seen } = desktop
  await desktop.connect()
  controller.input(key('KeyA'))
  const before = seen.length
  controller.close()
  expect(desktop.inputs.at(-1)).toEqual(release)
  expect(controller.input(release)).toBe(false)
  expect(await controller.setQuality('high')).toBe(false)
  await controller.connect()
  await desktop.clock.advance(30_000)
  // Closing itself isn't reported either: the snapshot turns to `closed` without a call to
  // `changed`.
  expect(seen).toHaveLength(before)
  expect(desktop.methods()).toEqual(['status', 'open', 'exchange', 'close'])
  // No timer may outlive the viewing, neither a retry nor a wait for an answer.
  expect(desktop.clock.pending).toBe(0)
})
