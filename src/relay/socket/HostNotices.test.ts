/*
 * Checks how notices travel from a scripted relay to the screens that watch a computer, and how
 * subscriptions are kept alive. A real `Controller` runs against `ScriptedRelay`, which seals
 * messages with the shared key, records the frames sent and moves the clock by hand. The first
 * half covers delivery: which handler hears what, in which order and how often. The second half
 * covers the `notices.subscribe` requests after grants, sleep and reconnection.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Controller } from '../controller.ts'
import { computer, ScriptedRelay } from '../scriptedRelay.ts'
import type { HostWatchHandlers } from './HostNotices.ts'

let relay: ScriptedRelay
let ctl: Controller

// Two computers are online and `mac` is selected, which leaves `pc` as one that can be watched
// without being selected.
beforeEach(async () => {
  relay = await ScriptedRelay.start()
  ctl = new Controller(relay.adapters)
  ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
  relay.greet(computer('mac'), computer('pc'))
  ctl.host = 'mac'
})

const cut = { revision: 1, runId: 'r', cutIndex: 2 }

// The rows give the message id, the event as sent, the handler and what it should hear. The second
// `__run__` row loses its cut because the run ids differ, the `__sessions__` row because `{}` is
// no cut.
test.each<[string, unknown, keyof HostWatchHandlers, unknown]>([
  ['__attention__', { id: 'a' }, 'attention', { id: 'a' }],
  ['__run__', { runId: 'r', historyReset: cut }, 'run', { runId: 'r', historyReset: cut, device: 'pc' }],
  ['__run__', { runId: 'other', historyReset: cut }, 'run', { runId: 'other', device: 'pc' }],
  ['__workspace__', { changed: 1 }, 'workspace', { changed: 1 }],
  ['__queue__', { sessionId: 's' }, 'queue', { sessionId: 's' }],
  [
    '__sessions__',
    { world: 'phone-control', sessionId: 'wsphone-1', historyReset: {} },
    'sessions',
    { world: 'workspace', sessionId: 'wsphone-1' },
  ],
  ['__config__', { ttsAutoPlay: true, ttsVoice: 'v' }, 'config', { ttsVoice: 'v' }],
  ['__ws__', { wsId: 1 }, 'ws', { wsId: 1 }],
  ['__tcp__', { tcpId: 1 }, 'tcp', { tcpId: 1 }],
])('%s %j reaches who watches that computer', async (id, event, handler, heard) => {
  const watcher = vi.fn()
  const elsewhere = vi.fn()
  ctl.watchHost('pc', { [handler]: watcher })
  // The same kind of handler on the other computer must stay silent, or notices would leak between
  // hosts.
  ctl.watchHost('mac', { [handler]: elsewhere })
  await relay.say('pc', { id, event })
  expect(watcher.mock.calls).toEqual([[heard]])
  expect(elsewhere).not.toHaveBeenCalled()
})

// These ids are known but their events are unusable: an unknown call type, an array where a record
// is due, and no event at all.
test.each([
  ['__call__', { type: 'nonsense' }],
  ['__workspace__', [1]],
  ['__run__', undefined],
])('%s with %j reaches nobody', async (id, event) => {
  const heard = vi.fn()
  ctl.watchHost('mac', { call: heard, callRead: heard, workspace: heard, run: heard })
  await relay.say('mac', { id, event })
  expect(heard).not.toHaveBeenCalled()
})

test('only the selected computer speaks to the whole app', async () => {
  const heard = vi.fn()
  ctl.onRun(heard)
  ctl.onRunNotify = heard
  ctl.onBgTasks(heard)
  ctl.onSessionsChanged(heard)
  ctl.onConfigChanged(heard)
  ctl.onWsFrame = heard
  const ids = ['__run__', '__bgtasks__', '__sessions__', '__config__', '__ws__']
  for (const id of ids) await relay.say('pc', { id, event: {} })
  expect(heard).not.toHaveBeenCalled()
  for (const id of ids) await relay.say('mac', { id, event: {} })
  // Six calls from five notices: `__run__` reaches both `onRun` and `onRunNotify`, the other four
  // reach one listener apiece.
  expect(heard).toHaveBeenCalledTimes(6)
})

test('one faulty screen keeps no other from hearing', async () => {
  // The error thrown below is expected, so it should not clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard = vi.fn()
  // This watcher does two awkward things at once: it leaves the set while that is being gone
  // through, and it throws. The watcher added after it must still be called.
  const unwatch = ctl.watchHost('mac', {
    bgTasks() {
      unwatch()
      throw new Error('faulty')
    },
  })
  ctl.watchHost('mac', { bgTasks: heard })
  await relay.say('mac', { id: '__bgtasks__', event: 1 })
  expect(heard).toHaveBeenCalledOnce()
})

test('messages are handed on in the order in which they came, whatever they take to decrypt', async () => {
  const order: unknown[] = []
  ctl.watchHost('mac', { queue: (event) => order.push(event) })
  // This message is not encrypted. It shows that waiting for decryption holds up the sealed
  // messages only.
  ctl.onColleagues(() => order.push('meanwhile'))
  const big = new Uint8Array(4_000_000)
  // Small messages follow large ones, so they would overtake them if each were handed on as soon
  // as it was decrypted.
  const sizes = [big, undefined, big, undefined]
  const payloads = await Promise.all(
    sizes.map((bytes, at) => relay.seal({ id: '__queue__', event: at }, bytes)),
  )
  for (const payload of payloads) relay.socket.deliver({ t: 'from-host', host: 'mac', payload })
  relay.socket.deliver({ t: 'colleagues' })
  await vi.waitFor(() => expect(order).toHaveLength(5))
  // `meanwhile` was delivered last and is heard first; the sealed four keep their order.
  expect(order).toEqual(['meanwhile', 0, 1, 2, 3])
})

test('what the relay sends twice is heard once', async () => {
  const heard: unknown[] = []
  ctl.watchHost('mac', { queue: (event) => heard.push(event) })
  // The event 2 is sealed twice, which gives two separate messages with equal content.
  const payloads = await Promise.all([1, 2, 2].map((event) => relay.seal({ id: '__queue__', event })))
  // Payload 0 comes three times and counts once. Payloads 1 and 2 both count although their events
  // are equal, so a repetition is told by the message and not by what it says.
  for (const at of [0, 0, 1, 0, 2]) {
    relay.socket.deliver({ t: 'from-host', host: 'mac', payload: payloads[at] })
  }
  await vi.waitFor(() => expect(heard).toHaveLength(3))
  // A further message flushes the queue: had a repetition been let through late, it would stand
  // before `last`.
  await relay.say('mac', { id: '__queue__', event: 'last' })
  expect(heard).toEqual([1, 2, 2, 'last'])
})

test('what was encrypted with another key is dropped', async () => {
  const heard = vi.fn()
  ctl.watchHost('mac', { queue: heard })
  // The other start value gives this relay a key of its own.
  const stranger = await ScriptedRelay.start(9)
  const payload = await stranger.seal({ id: '__queue__', event: 1 })
  relay.socket.deliver({ t: 'from-host', host: 'mac', payload })
  relay.socket.deliver({ t: 'from-host', host: 'mac', payload: 'nonsense' })
  // The good message after the two bad ones shows that they did not block the queue.
  await relay.say('mac', { id: '__queue__', event: 2 })
  expect(heard.mock.calls).toEqual([[2]])
})

// The period is half the time granted, within bounds: 60,000 gives 30,000, while 1000 gives 500
// and is raised to 2000. Without a grant the default lifetime applies and the period ends up at
// the upper bound of 600,000.
test.each([
  [60_000, 30_000],
  [1000, 2000],
  [undefined, 600_000],
])('a computer that grants %s ms is asked again every %i ms', async (ttlMs, period) => {
  ctl.watchHost('mac', {})
  await relay.answer('notices.subscribe', { ttlMs })
  // Counted after the first subscription, so that only renewals are measured.
  const sent = relay.socket.sent.length
  const asks = () => relay.socket.sent.slice(sent).filter(({ t }) => t === 'to-host').length
  await relay.clock.advance(period - 1)
  expect(asks()).toBe(0)
  await relay.clock.advance(1)
  await relay.command('notices.subscribe')
})

test('a computer that slept is subscribed to again as soon as it wakes', async () => {
  ctl.watchHost('mac', {})
  await relay.answer('notices.subscribe', {})
  // Going offline drops the subscription, which is why the next list leads to a new request
  // without waiting for the renewal.
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac', { online: false })] })
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac')] })
  expect((await relay.command('notices.subscribe')).host).toBe('mac')
})

test('a computer is subscribed to when it comes online, and again over each new socket', async () => {
  ctl.host = undefined
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac', { online: false })] })
  const unwatch = ctl.watchHost('mac', {})
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac')] })
  await relay.answer('notices.subscribe', {})
  // An unchanged list must not bring a second request; the subscription still stands.
  relay.socket.deliver({ t: 'hosts', hosts: [computer('mac')] })
  relay.socket.cut()
  await relay.clock.advance(1000)
  relay.greet(computer('mac'))
  await relay.answer('notices.subscribe', {})
  // From here on nobody watches, so neither the new socket nor 20 minutes of renewals may produce
  // a frame.
  unwatch()
  relay.socket.cut()
  await relay.clock.advance(1000)
  relay.greet(computer('mac'))
  await relay.clock.advance(1_200_000)
  expect(relay.socket.sent.filter(({ t }) => t === 'to-host')).toEqual([])
})

test('neither this device nor a cloud assistant is subscribed to', async () => {
  ctl.selfHostId = 'me'
  for (const host of ['me', 'cloud-1']) ctl.watchHost(host, {})
  // Lasts as long as the longest renewal period, so a request by the timer would show up too.
  await relay.clock.advance(600_000)
  expect(relay.socket.sent.filter(({ t }) => t === 'to-host')).toEqual([])
})
