/*
 * Checks the way of a notification from its text to the opened place: parsing, the choice of
 * screen, the search for a colleague, the wait in WaitingRoute and the intent that started the
 * app. The pending route, the open rooms and the requested chat are module state that the tests
 * share, so they are emptied or taken after use. Time comes from a ManualClock, which moves only
 * when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeColleague } from '#people/roster/colleague.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import {
  clearPendingIosPushRoute,
  pendingIosPushRoute,
  queueIosPushRoute,
  takePendingImOpen,
} from '#shared/pendingRoutes.ts'
import { openRooms } from '#ui/rooms.ts'
import { colleagueFinder } from './colleagueFinder.ts'
import { openLaunchIntent } from './launchIntent.ts'
import { openRoute } from './openRoute.ts'
import { readNotificationRoute } from './places.ts'
import { WaitingRoute } from './WaitingRoute.ts'

/**
 * vi.mock is moved above the imports, so the object that it returns has to be hoisted as well.
 * Each test can then give rosterFor its own result.
 */
const rosters = vi.hoisted(() => ({ rosterFor: vi.fn() }))
vi.mock('#people/roster/Roster.ts', () => rosters)

beforeEach(() => vi.stubGlobal('window', { dispatchEvent: () => true }))
// A route that a test leaves pending would otherwise be found by the drain of the next one.
afterEach(() => {
  vi.unstubAllGlobals()
  const pending = pendingIosPushRoute()
  if (pending) clearPendingIosPushRoute(pending)
})

// Parts are split at ":" before they are decoded, so "mac%3A1" stays one part and becomes "mac:1".
// An empty session and a "%" that can't be decoded both give no place.
test.each([
  ['im:contacts', { tab: 'im', open: 'view:contacts' }],
  ['im:g:42', { tab: 'im', open: 'g:42' }],
  ['workspace:mac%3A1:workspace-main', { tab: 'workspace', host: 'mac:1', session: 'workspace-main' }],
  ['code:mac:s%201', { tab: 'code', host: 'mac', session: 's 1' }],
  ['oa', { tab: 'oa' }],
  ['oa:o1:a1', { tab: 'oa', org: 'o1', approval: 'a1' }],
  ['code:mac:', undefined],
  ['workspace:%:s', undefined],
  ['pet:mac:s', undefined],
])('%s names %o', (route, place) => expect(readNotificationRoute(route)).toEqual(place))

const mac = { device: 'mac', name: '书房', online: true }
const cloud = { device: 'cloud-1', name: '云 Nimbra', online: true }
const colleagues = [
  { id: 'c1', name: '小满', hostId: 'mac', sessionId: 'mia' },
  { id: 'oa', name: 'OA 专员', kind: 'oa', hostId: 'mac', sessionId: 'specialist' },
].map(normalizeColleague)
/**
 * Answers by session alone, so "code:gone:specialist" finds its colleague although no such
 * computer is listed.
 */
const colleagueOf = async (session: string) => colleagues.find(({ sessionId }) => sessionId === session)

const ann = { account: 'ann', username: 'ann', httpAuth: () => ({ base: 'https://relay', token: 't' }) }

// The computer "gone" is in neither list, which leads to the fallback of each tab. "pet" is no
// known tab and must cause no call at all.
test.each([
  ['workspace:mac:wsar-1', 'openAssistant', [mac, 'wsar-1']],
  ['workspace:cloud-1:workspace-main', 'openAssistant', [cloud, 'workspace-main']],
  ['workspace:gone:workspace-main', 'showAssistants', []],
  ['code:mac:s1', 'openComputer', [mac, 's1']],
  ['code:gone:s1', 'selectTab', ['code']],
  ['pet:mac:s1', undefined, []],
  ['code:mac:mia', 'openColleague', [mac, 'mia']],
] as const)('%s leads to %s', async (route, action, args) => {
  const navigator = {
    openAssistant: vi.fn(),
    openColleague: vi.fn(),
    openComputer: vi.fn(),
    selectTab: vi.fn(),
    showAssistants: vi.fn(),
  }
  await openRoute(route, {
    ctl: { ...ann, hosts: [mac], moduleHosts: [cloud] },
    navigator,
    colleagueOf,
  })
  // Gathers the calls of all five mocks, so a second, unwanted navigation fails the test too.
  const calls = Object.entries(navigator).flatMap(([name, { mock }]) =>
    mock.calls.map((call) => [name, call]),
  )
  expect(calls).toEqual(action ? [[action, args]] : [])
})

test.each([
  ['workspace:mac:wsphone-1', { room: 'phoneControl', host: 'mac', sessionId: 'wsphone-1' }],
  ['oa:o1:a1', { room: 'office', view: 'inbox', target: { org: 'o1', approval: 'a1' } }],
  ['code:gone:specialist', { room: 'specialist', session: 'specialist', name: 'OA 专员' }],
])('%s opens over the tabs', async (route, place) => {
  // The navigator has no methods, so a route that went to a tab instead of a room would throw.
  const navigator = {} as Parameters<typeof openRoute>[1]['navigator']
  await openRoute(route, { ctl: { ...ann, hosts: [mac], moduleHosts: [] }, navigator, colleagueOf })
  expect(openRooms.snapshot().open).toEqual([place])
  // The rooms outlive the test, and the next case expects its own place alone.
  openRooms.closeAll()
})

test('nothing opens for whoever has signed in while the colleague was looked for', async () => {
  const navigator = {} as Parameters<typeof openRoute>[1]['navigator']
  // The sign-in ends while openRoute awaits the colleague. Had it gone on, it would have called a
  // method that the empty navigator lacks.
  const late = async () => void endGeneration()
  await openRoute('code:mac:s1', {
    ctl: { ...ann, hosts: [mac], moduleHosts: [] },
    navigator,
    colleagueOf: late as () => Promise<undefined>,
  })
})

test('a colleague who isn’t on the list of last time is looked for', async () => {
  const [mia] = colleagues
  const roster = {
    rows: [] as typeof colleagues,
    snapshot: () => ({ rows: roster.rows }),
    refreshColleagueList: vi.fn(async () => {
      // The first search finds no row and refreshes; the second finds mia on the expected
      // computer, so one refresh serves both.
      roster.rows = [mia!]
    }),
  }
  rosters.rosterFor.mockReturnValue(roster)
  const find = colleagueFinder({} as Parameters<typeof colleagueFinder>[0])
  expect([await find('mia', 'mac'), await find('mia', 'mac')]).toEqual([mia, mia])
  expect(roster.refreshColleagueList).toHaveBeenCalledOnce()
})

test('a chat is asked for, and opens where the chats are', async () => {
  const navigator = {} as Parameters<typeof openRoute>[1]['navigator']
  await openRoute('im:d:1', { ctl: { ...ann, hosts: [], moduleHosts: [] }, navigator, colleagueOf })
  expect(takePendingImOpen('ann')).toBe('d:1')
})

function setUp() {
  const clock = new ManualClock()
  // The services read these fields at each call, so a test can change the sign-in, the recipient
  // or the computers between two drains.
  const it = { signIn: 'ann' as string | undefined, recipient: 'u1', hosts: ['mac'], fails: false }
  const opened: string[] = []
  const routes = new WaitingRoute({
    clock,
    signIn: () => it.signIn,
    isCurrentRecipient: async (recipient) => recipient === it.recipient,
    isHostKnown: (device) => it.hosts.includes(device),
    open: (route) => {
      if (it.fails) throw new Error('not yet')
      opened.push(route)
    },
  })
  return { it, clock, routes, opened }
}

test('a notification waits until someone is signed in, and for its own account', async () => {
  const { it, routes, opened } = setUp()
  // The first drain stops for want of a sign-in, the second because u1 isn't u2. Neither clears
  // the route, which is why it can still open later.
  queueIosPushRoute('im:d:1', 'u2')
  it.signIn = undefined
  await routes.drain()
  it.signIn = 'ann'
  await routes.drain()
  expect(opened).toEqual([])

  it.recipient = 'u2'
  await routes.drain()
  // The route was cleared when it opened, so a further drain must not open it twice.
  await routes.drain()
  expect(opened).toEqual(['im:d:1'])
})

test.each([
  ['is listed after 3 s', 3000, 3000],
  ['never comes', undefined, 10_000],
])('a computer that %s', async (_, listedAfter, openedAfter) => {
  const { it, clock, routes, opened } = setUp()
  queueIosPushRoute('code:pc:s1')
  await routes.drain()
  // The computer is listed at 2900 ms, between two looks 500 ms apart, so the look at 3000 ms is
  // the first to find it.
  if (listedAfter) clock.after(listedAfter - 100, () => it.hosts.push('pc'))
  await clock.advance(openedAfter - 1)
  expect(opened).toEqual([])
  await clock.advance(1)
  expect(opened).toEqual(['code:pc:s1'])
  // No retry may be left on the clock once the route has opened.
  expect(clock.pending).toBe(0)
})

test.each([
  ['finishes a word', 1000, ['im:d:1']],
  ['has turned to writing', 20_000, []],
])('a notification that can be followed late, when its user %s', async (_, ms, expected) => {
  // The first drain notes when the route was seen. Writing 1000 ms later is within the 2000 ms
  // allowed and the route opens; writing after 20,000 ms drops it. Either way it is no longer
  // pending.
  const { it, clock, routes, opened } = setUp()
  queueIosPushRoute('im:d:1', 'u1')
  it.recipient = ''
  await routes.drain()
  await clock.advance(ms)
  routes.userWrites()
  it.recipient = 'u1'
  await routes.drain()
  expect([opened, pendingIosPushRoute()]).toEqual([expected, undefined])
})

test('a notification is looked at again when something has changed during the last look', async () => {
  const { it, routes, opened } = setUp()
  queueIosPushRoute('im:d:1', 'u1')
  it.recipient = ''
  // Not awaited: this look has already asked about the old recipient, and the drain below arrives
  // while it is busy. Only the repeat after it can open the route.
  const first = routes.drain()
  it.recipient = 'u1'
  await routes.drain()
  await first
  await settled()
  expect(opened).toEqual(['im:d:1'])
})

test('of two notifications the later one opens', async () => {
  const { routes, opened } = setUp()
  queueIosPushRoute('im:d:1', 'u1')
  const first = routes.drain()
  // Replaces the pending route during the first look, whose check after the await then fails. Its
  // finally block starts the drain that opens the second one.
  queueIosPushRoute('im:d:2')
  await first
  await settled()
  expect(opened).toEqual(['im:d:2'])
})

test('a shell that is gone opens nothing more', async () => {
  const { clock, routes, opened } = setUp()
  queueIosPushRoute('code:pc:s1')
  await routes.drain()
  routes.end()
  await clock.advance(20_000)
  expect([opened, clock.pending]).toEqual([[], 0])
  // Ending cancels the retry but leaves the route in the queue.
  expect(pendingIosPushRoute()).toBeDefined()
})

// Workspace and code routes wait in any case, a chat only when it names a recipient. An "oa" route
// doesn't wait: it opens at once or, for another account, is dropped.
test.each([
  ['workspace:mac:s1', undefined, 'waits'],
  ['im:d:1', undefined, 'opens'],
  ['im:d:1', 'u1', 'waits'],
  ['oa:o1:a1', 'u1', 'opens'],
  ['oa:o1:a1', 'u2', 'is ignored'],
])('the notification %s for %s that started the app %s', async (route, recipient, outcome) => {
  const open = vi.fn()
  const isCurrentRecipient = async (id: unknown) => id === 'u1'
  await openLaunchIntent({ route, ...(recipient && { recipient }) }, { isCurrentRecipient, open })
  expect(open).toHaveBeenCalledTimes(outcome === 'opens' ? 1 : 0)
  expect(pendingIosPushRoute()).toEqual(
    outcome === 'waits' ? { route, ...(recipient && { recipient }) } : undefined,
  )
})
