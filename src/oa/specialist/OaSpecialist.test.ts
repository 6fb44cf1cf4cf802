import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { testRelay } from '#relay/testRelay.ts'
import { Listeners } from '#shared/Listeners.ts'
import { OaSpecialist } from './OaSpecialist.ts'

const session = 'oa-me'
const request = 'GET /app/colleagues/oa/session'
const colleague = { id: 'oa', kind: 'oa', name: 'OA 专员', sessionId: session }
/**
 * A lease held by that computer and ready at once; with ready true but no lease the reply counts
 * as unreadable, as the last test shows.
 */
const on = (hostId: string) => ({ colleague, ready: true, lease: { hostId, epoch: 1 } })
const nowhere = { colleague, ready: false }

const page = new EventTarget()
/**
 * Replaced by setUp, and called before the globals are restored, so that following ends while the
 * stubbed window and document still stand.
 */
let stop = () => {}

beforeEach(() => {
  vi.stubGlobal('window', page)
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
})
afterEach(() => {
  stop()
  vi.unstubAllGlobals()
})

function setUp(reply: object) {
  const relay = testRelay('me', { [request]: reply })
  const hosts = ['mac', 'pc'].map((device) => ({ device, name: device, online: true }) as HostRow)
  // Both computers are online, since a lease leads somewhere only if its holder is among these
  // hosts and online.
  const ctl = Object.assign(relay.ctl, { hosts })
  const clock = new ManualClock()
  const specialist = new OaSpecialist(signedInTo(ctl), (id) => id === session, clock)
  const moves = new Listeners()
  const it = { shown: undefined as { session: string; host: string } | undefined }
  // The place is stored before anybody is told, because the specialist reads shown() again as soon
  // as it hears of a move.
  const show = (shown: typeof it.shown) => {
    it.shown = shown
    moves.tell()
  }
  stop = specialist.follow({
    shown: () => it.shown,
    subscribe: moves.add,
    open: ({ device }, session) => show({ session, host: device }),
    leave: () => show(undefined),
  })
  const says = () => specialist.snapshot()
  return { ...relay, clock, specialist, it, show, says }
}

test.each([nowhere, { ...nowhere, lease: { epoch: 3 } }])(
  'the conversation opens as soon as a computer has taken it over: %j',
  async (before) => {
    const { clock, count, it, replies, says, specialist } = setUp(before)
    // Not awaited: open resolves only once a computer is found, and the clock stands still until
    // the test moves it.
    void specialist.open(session)
    await vi.waitFor(() => expect(says().notice).toBe('等待在线电脑接管 OA 专员，可取消等待。'))
    replies[request] = on('mac')
    // One retry pause of 5000 ms, after which the search asks again and finds mac.
    await clock.advance(5000)
    await vi.waitFor(() => expect(it.shown).toEqual({ session, host: 'mac' }))
    // What nobody asked for fails in silence.
    replies[request] = 500
    // Starts the count afresh, so that the 1 below stands for the single look of the 10-second
    // watch.
    count(request)
    await clock.advance(10_000)
    await settled()
    expect(count(request)).toBe(1)
    expect(says()).toEqual({ notice: '', isBlocked: false, isWaiting: false })
  },
)

test('who gives up waiting is led nowhere any more', async () => {
  const { clock, count, it, replies, says, specialist } = setUp(nowhere)
  void specialist.open(session)
  await vi.waitFor(() => expect(says().isBlocked).toBe(true))
  // Aborts the pause between two tries; with nothing in sight the watch has nothing to ask about
  // either, hence 0 requests in a whole minute.
  specialist.giveUp()
  replies[request] = on('mac')
  count(request)
  await clock.advance(60_000)
  await settled()
  expect([it.shown, says().notice, count(request)]).toEqual([undefined, '', 0])
})

test.each([
  ['goes along with what was written', false, 'pc', /已切换电脑/],
  ['stays where the draft can not be saved', true, 'mac', /文字草稿暂存失败/],
])('a conversation that moves %s', async (_, fails, host, notice) => {
  const { clock, it, replies, says, specialist } = setUp(on('mac'))
  await specialist.open(session)
  const moves = vi.fn()
  // Plays the keeper of the draft, which answers by writing into the event's detail; the
  // specialist reads it right after the event.
  const move = ({ detail }: CustomEvent) => {
    // A copy, since the mock keeps references and would otherwise show hadAttachments as changed
    // in the next line.
    moves({ ...detail })
    Object.assign(detail, fails ? { failed: true } : { hadAttachments: true })
  }
  page.addEventListener('tovra:oa-route-draft', move as EventListener)
  onTestFinished(() => page.removeEventListener('tovra:oa-route-draft', move as EventListener))
  replies[request] = on('pc')
  await clock.advance(10_000)
  await vi.waitFor(() => expect(says().notice).toMatch(notice))
  expect(moves).toHaveBeenCalledWith({ sessionId: session, from: 'mac', to: 'pc', hadAttachments: false })
  // A failed handover leaves the tab on mac and blocks sending; otherwise the tab is on pc and
  // free.
  expect([it.shown?.host, says().isBlocked]).toEqual([host, fails])
  // A later look finds nothing new, and the notice stays.
  if (!fails) await clock.advance(30_000)
  expect(says().notice).toMatch(notice)
})

test('the conversation is followed however it was opened, and to another relay', async () => {
  const { it, replies, show, specialist, tellRegion } = setUp(on('mac'))
  // Nobody called open here: the tab's own move makes the specialist look, and the lease leads
  // from pc to mac.
  show({ session, host: 'pc' })
  await vi.waitFor(() => expect(it.shown?.host).toBe('mac'))
  replies[request] = on('pc')
  // The clock isn't moved, so it is the change of relay that causes the new look.
  tellRegion('intl')
  await vi.waitFor(() => expect(it.shown?.host).toBe('pc'))
  replies[request] = on('mac')
  expect(await specialist.verify(session, 'pc')).toBe(false)
})

test('nothing is sent to a computer that has lost the conversation', async () => {
  const { it, replies, specialist } = setUp(on('mac'))
  await specialist.open(session)
  expect(await specialist.verify(session, 'mac')).toBe(true)
  // Other conversations aren't bound to the lease and pass without a request.
  expect(await specialist.verify('another', 'mac')).toBe(true)
  replies[request] = on('pc')
  // The refusal comes at once while the tab follows in the background, which is why the next line
  // has to wait.
  expect(await specialist.verify(session, 'mac')).toBe(false)
  await vi.waitFor(() => expect(it.shown?.host).toBe('pc'))
  // While nobody can tell the message waits.
  replies[request] = 500
  await expect(specialist.verify(session, 'pc')).rejects.toMatchObject({ linkDown: true })
})

test.each([
  [{ colleague: { ...colleague, sessionId: 'new' }, ready: false }, 'OA 专员会话已变化，请重新打开。'],
  [{ colleague, ready: true }, '无法读取 OA 专员连接状态'],
  [{ colleague: { ...colleague, kind: '' }, ready: false }, '无法读取 OA 专员连接状态'],
])('%o is no way to the conversation', async (reply, notice) => {
  const { it, says, specialist } = setUp(reply)
  await specialist.open(session)
  // A reason in place of a lease ends the search without a retry, so nothing is left blocked or
  // waiting.
  expect(says()).toEqual({ notice, isBlocked: false, isWaiting: false })
  expect(it.shown).toBeUndefined()
})
