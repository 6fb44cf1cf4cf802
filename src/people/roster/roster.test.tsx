/*
 * Runs the roster against a test relay: reading single rows, loading and keeping the lists,
 * reloading on news, changing accounts, and what is said of a computer. Most tests get their
 * roster from rosterFor and read it through snapshot. One builds it by hand to delay what was
 * kept. Where the order of events matters, heldReply leaves an answer open until give is called,
 * so that something can happen in the middle of a load.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ValueStore } from '#platform/ValueStore.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import {
  type AiColleague,
  normalizeColleague,
  normalizeColleagueGroup,
  withoutOaColleagues,
} from './colleague.ts'
import { areHostsKnown, hostBadge, hostPresence, hostTooOldMessage } from './hostPresence.ts'
import { colleagueGroupCache, KeptLists } from './KeptLists.ts'
import { clearColleagueCaches, isKnownColleagueSession, Roster, rosterFor } from './Roster.ts'

const tr = (text: string) => text
const list = 'GET /app/colleagues'
const mia = { id: 'mia', name: '小满', title: '文案', hostId: 'pc', sessionId: 's1' }
const namesIn = ({ rows }: { rows: readonly { id: string }[] }) => rows.map(({ id }) => id)

// Rosters and kept lists are shared through the module, so without this a test would begin with
// the colleagues of the one before.
beforeEach(() => clearColleagueCaches())

// Numbers become text, as 7 becomes '7', and empty entries of kbIds fall out. The odd values of
// busy, pinnedAt, lastActiveAt and avatar count as not given: toEqual takes a missing key and an
// undefined one for the same.
test('a row of the relay is read with care', () => {
  expect(
    normalizeColleague({
      ...mia,
      id: 7,
      busy: 'true',
      pinnedAt: 0,
      lastActiveAt: -1,
      avatar: '',
      kbIds: [5, ''],
    }),
  ).toEqual({
    ...mia,
    id: '7',
    kbIds: ['5'],
    createdAt: 0,
    updatedAt: 0,
  })
  const move = { id: 'm', state: 'committed', sourceHostId: 'a', targetHostId: 'b', sessionId: 's' }
  expect(normalizeColleague({ kbIds: [''], migration: move })).toMatchObject({ kbIds: [], migration: move })
  // A state that isn't recognized drops the whole migration, not just its state.
  expect(normalizeColleague({ migration: { ...move, state: 'started' } })).not.toHaveProperty('migration')
  expect(normalizeColleague(null)).toMatchObject({ id: '', name: '' })
  // String() throws on an object whose toString is no function, so this row shows that such a
  // value ends as an empty name and not as an error.
  expect(normalizeColleague({ id: 'x', name: { toString: 1 }, kbIds: [{}] })).toMatchObject({
    name: '',
    kbIds: [],
  })
  expect(normalizeColleagueGroup({ id: 'g', name: ' 组 ', position: '2' })).toEqual({
    id: 'g',
    name: '组',
    position: 0,
    updatedAt: 0,
  })
  // A name of nothing but spaces is empty once trimmed, and a group without a name is no group.
  expect(normalizeColleagueGroup({ id: 'g', name: ' ' })).toBeUndefined()
  const rows = [mia]
  // The very same array comes back when there is nothing to take out, so a comparison by identity
  // sees no change.
  expect(withoutOaColleagues(rows)).toBe(rows)
  expect(withoutOaColleagues([mia, { kind: 'oa' }, null])).toEqual([mia, null])
})

test('the roster is there at the next start, and the relay has the last word', async () => {
  const relay = testRelay('demo', {
    [list]: {
      colleagues: [mia, null, { name: 'nobody' }, mia],
      groups: [{ id: 'g', name: '组' }, {}, { id: 'g', name: '组' }],
    },
  })
  // The reply holds a null, a row without an id and mia twice; one mia is left. The groups are
  // sifted in the same way.
  const roster = rosterFor(relay.ctl)
  expect(roster.snapshot()).toMatchObject({ rows: [], loading: true })
  await roster.refreshColleagueList()
  expect(roster.snapshot()).toMatchObject({ loading: false, errored: false, groups: [{ id: 'g' }] })
  expect(namesIn(roster.snapshot())).toEqual(['mia'])
  expect(isKnownColleagueSession(relay.ctl, 's1')).toBe(true)
  expect(isKnownColleagueSession(relay.ctl, '')).toBe(false)

  // A second controller for the same account stands for the next start. Its relay fails, so mia
  // can come only from what the first roster kept, and the failed load has to leave her there.
  const offline = testRelay('demo', { [list]: 500 })
  const next = rosterFor(offline.ctl)
  await vi.waitFor(() => expect(namesIn(next.snapshot())).toEqual(['mia']))
  await next.refreshColleagueList()
  expect(next.snapshot()).toMatchObject({ errored: true, groups: [{ id: 'g' }] })
  // An answer that came but holds no list of colleagues empties the rows without counting as an
  // error. It says nothing of groups, so those stay.
  offline.replies[list] = { colleagues: 'none' }
  await next.refreshColleagueList()
  expect(next.snapshot()).toMatchObject({ errored: false, rows: [], groups: [{ id: 'g' }] })
})

test('what the phone has kept never comes over what the relay has told', async () => {
  const { reply, give } = heldReply<AiColleague[]>()
  const store = new ValueStore<AiColleague[]>('none', 'none', () => undefined)
  // Reading what was kept hangs until give, which is called after the relay's answer is in. This
  // forces the order in which an old list could overwrite a newer one.
  const rows = Object.assign(new KeptLists(store, 0), { read: () => reply })
  const { ctl } = testRelay('demo', { [list]: { colleagues: [mia] } })
  const roster = new Roster(signedInTo(ctl), { rows, groups: colleagueGroupCache })
  await roster.refreshColleagueList()
  give([normalizeColleague({ ...mia, id: 'old' })])
  // An overwrite would come a little later, so the test leaves it time to happen before it looks.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(namesIn(roster.snapshot())).toEqual(['mia'])
})

test('however often it is asked during a load, one more follows, and only that counts', async () => {
  const { reply, give } = heldReply<object>()
  const relay = testRelay('demo', { [list]: () => reply })
  const roster = rosterFor(relay.ctl)
  const stop = roster.subscribe(() => {})
  // Both of these ask for a load while the first is still open. Together they may lead to one more
  // request, which makes two in all.
  relay.tellColleagues()
  relay.restoreLink()
  // The answer is exchanged before the first request gets its own, so the second load finds 'new'
  // and the outcome shows which of the two counted.
  relay.replies[list] = { colleagues: [{ ...mia, id: 'new' }] }
  give({ colleagues: [mia] })
  await vi.waitFor(() => expect(namesIn(roster.snapshot())).toEqual(['new']))
  expect(relay.count(list)).toBe(2)
  stop()
  // With no subscriber left, news from the relay leads to no request. The count starts again after
  // each look, hence 0 and not 2.
  relay.tellColleagues()
  expect(relay.count(list)).toBe(0)
})

test('a relay that had no answer is asked again, though the line never broke', async () => {
  // Just these two timers are faked, so that the wait for another try can be skipped while
  // promises run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const relay = testRelay('demo', { [list]: 503 })
  const roster = rosterFor(relay.ctl)
  // Nobody calls refreshColleagueList here: subscribing has to start the first load, and a timer
  // the next.
  onTestFinished(roster.subscribe(() => {}))
  await vi.waitFor(() => expect(roster.snapshot().errored).toBe(true))
  relay.replies[list] = { colleagues: [mia] }
  await vi.advanceTimersByTimeAsync(30_000)
  await vi.waitFor(() => expect(namesIn(roster.snapshot())).toEqual(['mia']))
})

test('nobody sees the colleagues of who was signed in before', async () => {
  const { reply, give } = heldReply<object>()
  const relay = testRelay('demo', { [list]: () => reply })
  const before = rosterFor(relay.ctl)
  const loading = before.refreshColleagueList()
  // The same controller now belongs to another account while the first load is open. The late
  // answer must show up neither in the old roster nor in the new one.
  relay.ctl.username = 'lin'
  const after = rosterFor(relay.ctl)
  give({ colleagues: [mia] })
  await loading
  expect([before, after].map((roster) => namesIn(roster.snapshot()))).toEqual([[], []])
  // The end of a sign-in parts rosters too, even where controller and username stay the same.
  endGeneration()
  expect(rosterFor(relay.ctl)).not.toBe(after)
})

test('nobody is told to sign in while a relay is being found', async () => {
  const { ctl, tellStatus } = testRelay('demo', { [list]: { colleagues: [mia] } })
  const { httpAuth } = ctl
  // Without credentials the roster can't ask yet, but that counts as loading and not as signed
  // out.
  ctl.httpAuth = () => null
  const roster = rosterFor(ctl)
  const stop = roster.subscribe(() => {})
  expect(roster.snapshot()).toMatchObject({ loading: true, signedOut: false })
  ctl.httpAuth = httpAuth
  // Nothing else is called once the credentials are there, so the change of status has to be
  // enough to start the load.
  tellStatus('connecting')
  await vi.waitFor(() => expect(namesIn(roster.snapshot())).toEqual(['mia']))
  stop()
})

test('the office assistant is for those who have an office', async () => {
  const colleagues = [mia, { ...mia, id: 'oa', kind: 'oa' }]
  // When the question about offices fails, nothing is known and the assistant stays. An answer
  // with an empty list takes it away.
  const relay = testRelay('demo', { [list]: { colleagues }, 'GET /app/oa/orgs': 500 })
  const roster = rosterFor(relay.ctl)
  await roster.refreshColleagueList()
  expect(namesIn(roster.snapshot())).toEqual(['mia', 'oa'])
  relay.replies['GET /app/oa/orgs'] = { orgs: [] }
  await roster.refreshColleagueList()
  expect(namesIn(roster.snapshot())).toEqual(['mia'])
})

test('a computer is called deleted only where that is sure', () => {
  const hosts = [{ device: 'pc', name: ' Mac ', online: true, version: '2.1' }]
  const presence = (hostId: string, isKnown: boolean, cloud?: string[]) =>
    hostPresence(hostBadge(hostId, hosts, tr, cloud), isKnown)
  expect(presence('pc', true)).toBe('online')
  expect([true, false].map((isKnown) => presence('gone', isKnown))).toEqual(['host-gone', 'unknown'])
  // Without a list of cloud assistants this one counts as known and is offline. With an empty list
  // it is missing from it, and so gone.
  expect(presence('cloud-1', true)).toBe('offline')
  expect(presence('cloud-1', true, [])).toBe('host-gone')
  // A computer that isn't in the list goes by the first eight characters of its id.
  expect(hostBadge('0123456789', hosts, tr).label).toBe('01234567')
  expect(hostTooOldMessage(hosts, 'pc', tr)).toMatch(/^「Mac」\(v2.1\)上的/)

  const region = { status: 'online', hostsSeen: true }
  // A single region that isn't online, or hasn't sent its computers, makes the whole list unsure.
  const known = (...regions: object[]) =>
    areHostsKnown({ regions: () => regions } as Parameters<typeof areHostsKnown>[0])
  expect([
    known(region, region),
    known(region, { ...region, status: 'connecting' }),
    known({ ...region, hostsSeen: false }),
  ]).toEqual([true, false, false])
})
