/*
 * Leads a run from its launch to its end without a real page, relay or passing time. The start
 * helper builds the run around a client whose calls are noted and a clock that moves by hand, and
 * comes back once the first promises have settled. From there a test plays the page through
 * getReady and send, plays the relay through revoke and rooms, and reads the outcome from the
 * snapshot, the noted calls and the messages heard. Nothing can be sent before getReady has been
 * given a port.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { MiniAppRevokedEvent, MiniAppRoomEvent } from '#shared/miniapps/relayEvents.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import { MiniAppRun, type RunParts } from './MiniAppRun.ts'
import { app, authorization, launch, noteClient } from './testLaunch.ts'

vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

/**
 * Every port that a run hands out is kept here. Taking them out with splice leaves the list empty,
 * so that no test closes the ports of an earlier one again.
 */
const ports: MessagePort[] = []
afterEach(() => {
  for (const port of ports.splice(0)) port.close()
})

const viewport = { width: 360, height: 700, orientation: 'portrait' } as const

/**
 * The session replaces fields of the usual launch, the answers replace methods of the client, and
 * the parts replace what the run itself is given. The parts are spread last, so a test's own
 * prepare or launchParams wins over the defaults.
 */
async function start(
  session: Partial<MiniAppLaunch> = {},
  { parts, ...answers }: Partial<MiniAppClient> & { parts?: Partial<RunParts> } = {},
) {
  const clock = new ManualClock()
  const { client, calls } = noteClient({ ...launch, ...session }, answers)
  const revoked = new Listeners<[MiniAppRevokedEvent]>()
  const rooms = new Listeners<[MiniAppRoomEvent]>()
  const undo = vi.fn()
  const onClose = vi.fn()
  const pushes = { onMiniApp: revoked.add, onMiniAppRoom: rooms.add }
  // The same manual clock is handed over twice, so a test moves everything that depends on it with
  // a single advance.
  const run = new MiniAppRun(
    { client, app, pushes, prepare: async () => undo, onClose, ...parts },
    clock,
    clock,
  )
  run.showAs(viewport, 'zh')
  // By now the launch and the first check have gone as far as their answers let them, so a test
  // may look at the phase right away.
  await settled()

  const heard: Record<string, unknown>[] = []
  let port: MessagePort | undefined
  /** Plays the app's page: says that it is ready and takes the port that comes back. */
  const getReady = (words: object = {}) => {
    // The given words come last and so can spoil one field of an otherwise right greeting.
    const ready = { type: 'tovra-miniapp:ready', sdkVersion: 1, nonce: launch.bridgeNonce, ...words }
    // The run answers through this function, with the message and the port for the app. If it
    // doesn't answer, the mock has no calls and getReady returns undefined, which is how the tests
    // see that a page was not connected.
    const post = vi.fn((_message: object, [given]: MessagePort[]) => {
      port = given!
      ports.push(port)
      port.onmessage = ({ data }) => heard.push(data)
    })
    run.heard(ready, post)
    return post.mock.calls[0]?.[0]
  }
  // Revision 3 is enough to end the usual launch, while 2 is not; the test about bans relies on
  // both.
  const revoke = (fields: Partial<MiniAppRevokedEvent> = {}) =>
    revoked.tell({ t: 'miniapp', event: 'revoked', appId: app.id, revision: 3, reason: 'banned', ...fields })
  return {
    calls,
    clock,
    getReady,
    heard,
    onClose,
    revoke,
    rooms,
    run,
    // Works only after a getReady that was answered, since the port comes with that answer.
    send: (message: object) => port!.postMessage(message),
    undo,
    view: run.snapshot,
  }
}

test('an app without permissions is launched, allowed and connected, and everything is undone at its end', async () => {
  const { calls, clock, getReady, heard, onClose, rooms, run, undo, view } = await start(
    {},
    {
      parts: { launchParams: { room: 'R1' } },
    },
  )
  expect(calls).toEqual(['launch', 'authorize'])
  expect(view().phase).toBe('loading')
  run.pageLoaded()
  expect(getReady()).toEqual({
    type: 'tovra-miniapp:connect',
    sdkVersion: 1,
    nonce: launch.bridgeNonce,
    context: {
      ...{ appId: app.id, versionId: 'v1', runId: 'launch-1', viewport, locale: 'zh' },
      launchParams: { room: 'R1' },
    },
  })
  expect(view().phase).toBe('shown')
  expect(getReady()).toBeUndefined()
  // Longer than the 15 seconds that a page may take to load, so a time limit left running after
  // the connection would show up here.
  await clock.advance(20_000)

  const wide = { width: 640, height: 300, orientation: 'landscape' } as const
  run.showAs(wide, 'zh')
  const event = { t: 'miniapp-room', appId: app.id, code: 'ABCD2345', event: 'closed' } as const
  // The event for another app goes first. The exact list below would contain it if the run passed
  // it on.
  rooms.tell({ ...event, appId: 'another' })
  rooms.tell(event)
  run.seen(false)
  // Messages cross a MessagePort asynchronously, so the list is polled instead of being read at
  // once.
  await vi.waitFor(() =>
    expect(heard).toEqual([
      { event: 'viewport', data: wide },
      { event: 'room', data: event },
      { event: 'visibility', data: false },
    ]),
  )

  run.close()
  // Closing twice must undo, report and release once each, as the counts below show.
  run.close()
  expect(view()).toMatchObject({ phase: 'over', failure: undefined })
  expect([undo.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 1])
  expect(calls.filter((call) => call === 'release')).toHaveLength(1)
  // A timer left behind would still count as pending and could act on a run that is over.
  expect(clock.pending).toBe(0)
})

test('what an app saves as it is closed arrives before the relay ends its run', async () => {
  let arrive = () => {}
  const storage = vi.fn((_app: string, _body: object, _signal?: AbortSignal) => {
    // The save hangs until the test calls arrive, which keeps the run's closing open between the
    // two looks at the calls.
    return new Promise<void>((resolve) => {
      arrive = resolve
    })
  })
  const { calls, getReady, run, send } = await start({ permissions: ['storage'] }, { storage })
  run.accept()
  getReady()
  send({ id: 'a', method: 'storage.set', params: { key: 'list', expectedRevision: 0, value: ['tea'] } })
  // The request has to reach the client before the run is closed; otherwise the test would close a
  // run that has nothing under way.
  await vi.waitFor(() => expect(storage).toHaveBeenCalled())
  run.close()
  await settled()
  // The undefined says that the save was given no signal at all, so the end of the run has nothing
  // to abort it with. The release must still be waiting for it.
  expect([storage.mock.lastCall?.[2]?.aborted, calls.includes('release')]).toEqual([undefined, false])
  arrive()
  await settled()
  expect(calls.at(-1)).toBe('release')
})

// Login alone doesn't hold up the start, as its question comes when the app asks for it. With
// multiplayer or storage the run waits for accept, and until then a page that says it is ready
// gets no port.
test.each([
  [[], 'loading'],
  [['login'], 'loading'],
  [['multiplayer'], 'asking'],
  [['storage', 'login'], 'asking'],
])('with the permissions %j a run is %s at first', async (permissions, phase) => {
  const { getReady, run, view } = await start({ permissions })
  expect(view().phase).toBe(phase)
  if (phase === 'loading') return
  expect(getReady()).toBeUndefined()
  run.accept()
  expect(view().phase).toBe('loading')
})

test.each([
  ['another version', { sdkVersion: 2 }],
  ['another nonce', { nonce: 'm'.repeat(32) }],
  ['another word', { type: 'tovra-miniapp:open' }],
])('a page that speaks with %s isn’t connected', async (_, words) => {
  const { getReady, view } = await start()
  expect(getReady(words)).toBeUndefined()
  expect(view().phase).toBe('loading')
})

// Two limits play together here: 15,000 ms for the page to load, and 2500 ms after loading for it
// to speak before it is shown anyway.
test('a page that never loads ends the run after 15 seconds; a silent one is shown and can still connect', async () => {
  const slow = await start()
  await slow.clock.advance(14_999)
  expect(slow.view().phase).toBe('loading')
  await slow.clock.advance(1)
  expect(slow.view().failure).toEqual({ text: '加载时间较长，可以重试或关闭后再打开。' })
  expect(slow.calls).toContain('release')

  // Loaded at 14,000 ms, the page would be shown at 16,500 ms, but the first limit still stands
  // and ends the run at 15,000.
  const silent = await start()
  await silent.clock.advance(14_000)
  silent.run.pageLoaded()
  // Loading alone takes the whole time, so that the page would come too late.
  await silent.clock.advance(1000)
  expect(silent.view().phase).toBe('over')

  const late = await start()
  late.run.pageLoaded()
  await late.clock.advance(2499)
  expect(late.view().phase).toBe('loading')
  await late.clock.advance(1)
  expect(late.view().phase).toBe('shown')
  // Being shown in silence sets no further deadline: a page that speaks 20 seconds later still
  // gets its port.
  await late.clock.advance(20_000)
  expect(late.getReady()).toBeDefined()

  let isOffline = false
  const authorize = async () => {
    if (isOffline) throw new MiniAppError('No network', 'network_unavailable')
    return authorization(launch)
  }
  const empty = await start({}, { authorize })
  // The network is gone just while pageLoaded runs, so what fails is the check that this call
  // starts. After 2500 ms, when a silent page would otherwise be shown, the run is over instead.
  isOffline = true
  empty.run.pageLoaded()
  isOffline = false
  await empty.clock.advance(2500)
  expect(empty.view()).toMatchObject({ phase: 'over', failure: {} })
})

// A second load after the first counts as leaving: the page that was connected is no longer the
// one in the frame.
test.each([
  ['reloads', ({ pageLoaded }: MiniAppRun) => pageLoaded()],
  ['goes elsewhere', ({ pageLeft }: MiniAppRun) => pageLeft()],
])('a page that %s ends the run', async (_, leave) => {
  const { getReady, run, view } = await start()
  run.pageLoaded()
  getReady()
  leave(run)
  expect(view()).toMatchObject({ phase: 'over', failure: { text: '小程序暂时无法打开' } })
})

const banned = '该小程序因违规已被封禁，禁止访问。'

test('only the ban of this app, and of this revision or a later one, ends the run', async () => {
  const { revoke, run, view } = await start()
  // Neither of these two may end the run: the first names another app, the second a revision below
  // the one launched.
  revoke({ appId: 'another' })
  revoke({ revision: 2 })
  expect(view().phase).toBe('loading')
  revoke()
  expect(view().failure).toEqual({ text: banned, code: 'miniapp_banned' })
  expect(run.signal.aborted).toBe(true)

  // This launch names no revision, so there is nothing to compare with and even revision 1 ends
  // the run.
  const unnumbered = await start({ app: { id: app.id } })
  unnumbered.revoke({ revision: 1, reason: 'withdrawn' })
  expect(unnumbered.view().failure?.code).toBe('miniapp_withdrawn')
})

// A code with a text of its own, such as the ban, brings that text. Other codes fall back on the
// words for the step that failed, so request_failed at the launch reads differently from
// session_expired at the check. The code is kept in either case.
test.each([
  ['the launch is refused', 'launch', 'miniapp_banned', banned],
  ['the launch fails', 'launch', 'request_failed', '小程序暂时无法打开'],
  ['the first check fails', 'authorize', 'session_expired', '小程序运行连接已失效，请重新打开。'],
])('when %s the run tells why', async (_, call, code, text) => {
  const fail = async () => {
    throw new MiniAppError('No', code)
  }
  const { view } = await start({}, { [call]: fail })
  expect(view()).toMatchObject({ phase: 'over', failure: { text, code } })
})

// The three fail at different depths. The error from prepare shows its own message, the launch
// without a canvas has already begun and must be released, and the bad parameters are refused
// before the relay is called at all, so no call is noted.
test('a phone that can’t isolate the app, a page without a size and bad parameters are told, too', async () => {
  const prepare = async () => {
    throw new MiniAppError('请更新手机应用', 'unsafe_runtime')
  }
  expect((await start({}, { parts: { prepare } })).view().failure?.text).toBe('请更新手机应用')
  const sizeless = await start({ version: { id: 'v1', manifest: {} } })
  expect(sizeless.view().failure?.text).toBe('小程序暂时无法打开')
  expect(sizeless.calls).toContain('release')
  const sneaky = await start({}, { parts: { launchParams: { token: 'x' } } })
  expect(sneaky.view().failure?.text).toBe('分享内容无效，请获取新的小程序分享卡片。')
  expect(sneaky.calls).toEqual([])
})

test('the relay is asked every 30 seconds and on each return; its first no ends the run', async () => {
  const isAllowed = { now: true }
  const { calls, clock, getReady, run, view } = await start(
    {},
    {
      authorize: async () => {
        if (!isAllowed.now) throw new MiniAppError('No', 'session_expired', 410)
        return authorization(launch)
      },
    },
  )
  const checks = () => calls.filter((call) => call === 'authorize').length
  getReady()
  run.pageLoaded()
  await clock.advance(60_000)
  // One check at the start and one after each 30 seconds make three; coming back into view adds
  // the fourth.
  expect(checks()).toBe(3)

  run.seen(true)
  // The flag is up as soon as seen returns, before the relay has answered.
  expect(view().isChecking).toBe(true)
  await settled()
  expect([view().isChecking, checks()]).toEqual([false, 4])

  isAllowed.now = false
  await clock.advance(30_000)
  expect(view().failure?.text).toBe('小程序运行连接已失效，请重新打开。')
  expect(calls.at(-1)).toBe('release')
})

test('an app that leaves the phone no time for anything else is ended', async () => {
  const { clock, getReady, heard, send, view } = await start()
  getReady()
  // All 300 are answered while the clock stands still, so it isn't their number that ends a run.
  for (let id = 0; id < 300; id++) send({ id: `${id}`, method: 'context.get' })
  await vi.waitFor(() => expect(heard).toHaveLength(300))
  expect(view().phase).toBe('shown')
  // The time passes, and no timer gets its turn.
  vi.spyOn(clock, 'now').mockReturnValue(clock.now() + 1001)
  // The clock now reads 1001 ms later although no timer has fired. The run can notice that only
  // when something else wakes it, which this message does.
  send({ id: 'late', method: 'context.get' })
  await vi.waitFor(() =>
    expect(view()).toMatchObject({ phase: 'over', failure: { text: '小程序暂时无法打开' } }),
  )
})

// The run is over before the relay answers. The late launch must still be released, and no check
// may follow it.
test('a launch that comes after the end is given back at once', async () => {
  let go = (_launch: MiniAppLaunch) => {}
  const { calls, run } = await start({}, { launch: () => new Promise((resolve) => (go = resolve)) })
  run.end()
  go(launch)
  await settled()
  expect(calls).toEqual(['launch', 'release'])
})

// Here it is prepare that comes late: the undo it brings is called once, though the run had ended
// before there was anything to undo.
test('what comes after the end is undone at once', async () => {
  let go = (_undo: () => void) => {}
  const prepare = () =>
    new Promise<() => void>((resolve) => {
      go = resolve
    })
  const { calls, run, view } = await start({}, { parts: { prepare } })
  run.end()
  const undo = vi.fn()
  go(undo)
  await settled()
  expect(undo).toHaveBeenCalledOnce()
  expect([view().phase, calls.at(-1)]).toEqual(['over', 'release'])
})

test('whoever asks for the login while that question stands shares its answer, and the end answers the last', async () => {
  let consents = 0
  const { calls, getReady, heard, run, send, view } = await start(
    { permissions: ['login'] },
    {
      login: async () => {
        // The relay refuses until a consent has been counted, so each login takes a refusal, an
        // answer from the user and a second try.
        if (consents === 0) throw new MiniAppError('Not yet', 'login_consent_required', 403)
        return { code: 'once' }
      },
      loginConsent: async () => {
        consents++
      },
    },
  )
  getReady()
  const answer = (id: string) => vi.waitFor(() => expect(heard.some((one) => one.id === id)).toBe(true))
  send({ id: 'a', method: 'login' })
  await vi.waitFor(() => expect(view().isAskingLogin).toBe(true))
  send({ id: 'b', method: 'login' })
  // Waits until the second login has been refused as well, so that both requests depend on the one
  // open question before it is answered.
  await vi.waitFor(() => expect(calls.filter((call) => call === 'login')).toHaveLength(2))
  await settled()
  expect([heard, view().isLoginConsented]).toEqual([[], false])
  run.answerLogin(true)
  await answer('a')
  await answer('b')
  expect(heard.map(({ ok }) => ok)).toEqual([true, true])
  // One consent was sent for two requests, and both got their code.
  expect([view(), consents]).toMatchObject([{ isAskingLogin: false, isLoginConsented: true }, 1])

  // Makes the relay refuse again although the run already counts the login as consented, which
  // brings the question back. The end must then take it away without an answer from the user.
  consents = 0
  send({ id: 'c', method: 'login' })
  await vi.waitFor(() => expect(view().isAskingLogin).toBe(true))
  run.end()
  expect(view().isAskingLogin).toBe(false)
})

// The consent goes from the view at once, before the relay has answered. When the relay fails, it
// is put back, so the view doesn't claim a withdrawal that never took place.
test('a consent that the relay can’t take back stands again, and the user hears of it', async () => {
  const revokeLogin = async () => {
    throw new MiniAppError('No')
  }
  const { run, view } = await start({ permissions: ['login'], loginConsented: true }, { revokeLogin })
  const revoked = run.revokeLogin()
  expect(view().isLoginConsented).toBe(false)
  await revoked
  expect(view().isLoginConsented).toBe(true)
  expect(showToast).toHaveBeenCalledWith(`${app.name}: 操作失败，请重试。`, expect.any(Number))
})
