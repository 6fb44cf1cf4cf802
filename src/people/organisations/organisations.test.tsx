/*
 * Tests the organisation store and the member directory against a relay with canned replies. The
 * organisation store runs on a manual clock, so bursts, late looks and polling can be stepped
 * through exactly. The directory tests create relays for the same account, so what one directory
 * stores is there for the next.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { testRelay } from '#relay/testRelay.ts'
import { clearImAux } from '#shared/im/auxStore.ts'
import { OaOrgStore } from './OaOrgStore.ts'
import { orgDirectoryFor } from './OrgDirectoryStore.ts'

const list = 'GET /app/oa/orgs'
/**
 * The name is the id in capitals, which is how "B" gets into the error text expected further down.
 */
const org = (id: string, counts = {}) => ({ id, name: id.toUpperCase(), memberCount: 3, ...counts })
/**
 * Whatever a test follows goes in here, so that `afterEach` ends it even when an expectation fails
 * halfway.
 */
const stops: (() => void)[] = []

// Otherwise a directory stored by one test would be the starting point of the next.
beforeEach(() => clearImAux())
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
})

function office(replies: Parameters<typeof testRelay>[1]) {
  const relay = testRelay('demo', replies)
  const clock = new ManualClock()
  const store = new OaOrgStore(signedInTo(relay.ctl), clock)
  return { ...relay, clock, store }
}

// In the first row '3', -1 and 2.5 are no valid counts and become 0, so the two unseen updates of
// "c" show as a dot. In the second row one approval waits, and that count takes the place of the
// dot.
test.each([
  [
    [org('a', { todo: '3' }), org('b', { todo: -1 }), org('c', { todo: 2.5, mineUpdated: 2 })],
    { count: 0, dot: true },
  ],
  [[org('a', { todo: 1 }), org('b', { ccUpdated: 5 })], { count: 1, dot: false }],
])('what waits is counted over all organisations', async (orgs, badge) => {
  // The null is dropped while reading, so the length expected below is that of `orgs` without it.
  const { store } = office({ [list]: { orgs: [...orgs, null], primaryOrg: 'a' } })
  await store.refresh()
  expect(store.snapshot()).toMatchObject({
    ...badge,
    primaryOrg: 'a',
    loaded: true,
    loading: false,
    revision: 1,
  })
  expect(store.snapshot().orgs).toHaveLength(orgs.length)
})

// All ten events arrive at one instant of the manual clock, and each restarts the 100 ms wait.
// Nothing is loaded at 99 ms, and one load follows at 100 ms. Listeners are told at once and get
// all ten.
test('a burst of news costs one load, and every listener hears all of it', async () => {
  const { clock, count, store, tellOa } = office({ [list]: { orgs: [] } })
  const [frames, changes] = [vi.fn(), vi.fn()]
  stops.push(store.onFrame(frames), store.onChanged(changes))
  await vi.waitFor(() => expect(store.snapshot().loaded).toBe(true))
  expect(count(list)).toBe(1)
  for (let at = 0; at < 10; at++) tellOa({ event: 'approval', org: `o${at}` })
  await clock.advance(99)
  // Reading `count` starts it afresh: the first load was counted above, so 0 means that nothing
  // was asked since.
  expect(count(list)).toBe(0)
  await clock.advance(1)
  await vi.waitFor(() => expect(store.snapshot().revision).toBe(2))
  expect([count(list), frames.mock.calls.length, changes.mock.calls.length]).toEqual([1, 10, 10])
  for (const stop of stops.splice(0)) stop()
  // Ten polling periods pass without a request, since nobody listens any more.
  await clock.advance(600_000)
  expect(count(list)).toBe(0)
})

test('lists that lag are asked for again some seconds after the news, as long as somebody follows them', async () => {
  const { clock, store, tellOa } = office({ [list]: { orgs: [] } })
  const [changes, late] = [vi.fn(), vi.fn()]
  stops.push(store.onChanged(changes), store.onLate(late))
  tellOa({ event: 'approval', org: 'a' })
  await clock.advance(5000)
  // The event itself names "a"; the late look that follows names no organisation.
  expect([changes.mock.calls, late.mock.calls]).toEqual([[['a'], [undefined]], [[]]])
  store.changed('a')
  await clock.advance(60_000)
  // After the two earlier changes come one from `changed` and two from late looks, which makes 5;
  // late looks number 1 + 2 = 3. Polling loads the list without telling either listener.
  expect([changes.mock.calls.length, late.mock.calls.length]).toEqual([5, 3])
})

test('after an outage all who follow an organisation look again, be it too short for the link to notice', () => {
  const { restoreLink, store } = office({ [list]: { orgs: [] } })
  const changes = vi.fn()
  stops.push(store.onChanged(changes))
  restoreLink()
  window.dispatchEvent(new Event('online'))
  // Both ways back online tell of a change without naming an organisation, as nobody knows what
  // was missed.
  expect(changes.mock.calls).toEqual([[undefined], [undefined]])
})

test('a failure keeps what is known, and counts for nothing once the phone is offline', async () => {
  const { ctl, replies, store } = office({ [list]: { orgs: [org('a')] } })
  await store.refresh()
  replies[list] = {}
  await store.refresh()
  expect(store.snapshot()).toMatchObject({ error: '企业信息暂时无法加载', loading: false, revision: 1 })
  // The status changes while the request is under way. Set beforehand, it would end the load
  // before asking, and the earlier error would stay.
  replies[list] = () => {
    ctl.status = 'connecting'
    return 502
  }
  await store.refresh()
  expect(store.snapshot()).toMatchObject({ error: '', orgs: [{ id: 'a' }] })
})

test('the members of all my organisations are kept, also where a later load fails', async () => {
  const members = [
    { username: 'Lin', realName: '林夏' },
    { username: 'bot', agent: true },
  ]
  const replies = { [list]: { orgs: [org('a'), org('b')] }, [`${list}/a`]: { members }, [`${list}/b`]: 500 }
  const first = orgDirectoryFor(testRelay('demo', replies).ctl)
  await first.refreshOrgDirectory()
  // One failed member request is enough to keep `isLoaded` false, though the members of "a" did
  // arrive.
  expect(first.snapshot()).toMatchObject({ isLoaded: false, isLoading: false, error: 'B: HTTP 500' })

  const relay = testRelay('demo', { ...replies, [`${list}/a`]: 500, [`${list}/b`]: { members: [] } })
  const next = orgDirectoryFor(relay.ctl)
  expect(next.snapshot().orgs).toEqual(first.snapshot().orgs)
  // Account names come back in lower case, and agents are left out of the members.
  expect(next.snapshot().orgs[0]).toEqual({
    id: 'a',
    name: 'A',
    members: [{ username: 'lin', realName: '林夏' }],
  })
  // Now "a" fails and "b" answers. The stored members of "a" stay, "b" gets its empty list, and
  // the quiet run shows no error.
  await next.refreshOrgDirectory({ quiet: true })
  expect(next.snapshot()).toMatchObject({
    error: '',
    orgs: [{ members: [{ username: 'lin' }] }, { members: [] }],
  })
  // An empty list that was really answered replaces the kept members, unlike a failure.
  relay.replies[`${list}/a`] = { members: [] }
  await next.refreshOrgDirectory()
  expect(next.snapshot()).toMatchObject({ isLoaded: true, orgs: [{ members: [] }, { members: [] }] })
})

test('members that could not be had are there once the line is back, however soon that is', async () => {
  const replies = { [list]: { orgs: [org('a')] }, [`${list}/a`]: { members: [] } }
  const relay = testRelay('demo', replies)
  const directory = orgDirectoryFor(relay.ctl)
  stops.push(directory.subscribe(() => {}))
  await vi.waitFor(() => expect(directory.snapshot().isLoaded).toBe(true))
  // Nothing is lacking yet, so this asks without force. The second restore follows closely, finds
  // an error and therefore forces a load.
  relay.restoreLink()
  relay.replies[`${list}/a`] = 502
  await directory.refreshOrgDirectory()
  expect(directory.snapshot().error).not.toBe('')
  relay.replies[`${list}/a`] = { members: [] }
  relay.restoreLink()
  await vi.waitFor(() => expect(directory.snapshot().error).toBe(''))
})

test('members that the relay had no answer for are asked for again, though the line never broke', async () => {
  // The link is not restored in this test, so the retry has to come from a timer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const relay = testRelay('demo', { [list]: 503 })
  const directory = orgDirectoryFor(relay.ctl)
  stops.push(directory.subscribe(() => {}))
  await vi.waitFor(() => expect(directory.snapshot().error).not.toBe(''))
  relay.replies[list] = { orgs: [] }
  await vi.advanceTimersByTimeAsync(30_000)
  await vi.waitFor(() => expect(directory.snapshot()).toMatchObject({ error: '', isLoaded: true }))
})
