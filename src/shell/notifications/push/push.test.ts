/*
 * Checks what pushes do to the app, through the registration, taps on notifications and
 * notifications that come in. The registration runs on a clock moved by hand, with callbacks that
 * read a changeable state. The other two groups hand payloads to `openTapped` or `takeReceived`
 * and compare the events dispatched on a stubbed `window`. Delivered notifications are a plain
 * array that the mocked plugin filters.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { clearPendingIosPushRoute, pendingIosPushRoute, takeAttendanceOpen } from '#shared/pendingRoutes.ts'
import { openTapped } from './openTapped.ts'
import { PushRegistration } from './PushRegistration.ts'
import { takeReceived } from './takeReceived.ts'

/**
 * `vi.mock` is moved above the imports, so what its factory refers to is made by `vi.hoisted`,
 * which runs before them too.
 */
const delivered = vi.hoisted(() => ({ data: [] as Record<string, unknown>[] }))
vi.mock('#platform/plugins/pushNotifications.ts', () => ({
  removeDeliveredPushes: async (matches: (data: object) => boolean) => {
    delivered.data = delivered.data.filter((data) => !matches(data))
  },
}))

const events: [type: string, detail?: unknown][] = []
// A CustomEvent made without a detail carries null, so such an event is recorded as its type
// alone, for example `['tovra:attention-refresh']`.
beforeEach(() => {
  events.length = 0
  const dispatchEvent = ({ type, detail }: CustomEvent) =>
    events.push(detail === null ? [type] : [type, detail])
  vi.stubGlobal('window', { dispatchEvent })
})
afterEach(() => vi.unstubAllGlobals())

describe('the relay learns where to notify the phone', () => {
  function phone() {
    const clock = new ManualClock()
    // Read afresh by the callbacks below, so a test can change permission, sign-in or the relay's
    // answer midway without building another registration.
    const it = { allowed: true, signIn: 'mia 1' as string | undefined, takes: true }
    const uploads: string[] = []
    const requestToken = vi.fn(async () => {})
    const registration = new PushRegistration({
      clock,
      mayNotify: async () => it.allowed,
      requestToken,
      pushAuthKey: () => it.signIn,
      async upload(token) {
        // Noted before the answer is given, so refused uploads count as well, each with the
        // sign-in of that moment.
        uploads.push(`${it.signIn} ${token}`)
        return it.takes
      },
    })
    return { it, clock, uploads, requestToken, registration }
  }

  // Waking again with B under the same sign-in sends nothing more. After the change to `mia 2`,
  // waking alone sends the latest token again, B and not A.
  test('once for each token and each renewal of the sign-in', async () => {
    const { it, uploads, requestToken, registration } = phone()
    registration.wake()
    await settled()
    expect(requestToken).toHaveBeenCalledOnce()
    registration.takeToken('A')
    registration.takeToken('B')
    await vi.waitFor(() => expect(uploads).toEqual(['mia 1 A', 'mia 1 B']))
    await settled()
    registration.wake()
    registration.takeToken('B')
    await settled()
    it.signIn = 'mia 2'
    registration.wake()
    await vi.waitFor(() => expect(uploads).toEqual(['mia 1 A', 'mia 1 B', 'mia 2 B']))
  })

  // Six uploads are the first one and its five repeats, all within 111 seconds; the hour after
  // that adds none. Waking brings the seventh, and as it is accepted, another hour adds no eighth.
  test('a refusal is followed by five more tries, and by others when the app comes back', async () => {
    const { it, clock, uploads, registration } = phone()
    it.takes = false
    registration.wake()
    registration.takeToken('A')
    await clock.advance(111_000)
    await vi.waitFor(() => expect(uploads).toHaveLength(6))
    await clock.advance(3_600_000)
    expect(uploads).toHaveLength(6)
    it.takes = true
    registration.wake()
    await clock.advance(3_600_000)
    expect(uploads).toHaveLength(7)
  })

  // Each case stops the registration after it was woken. A failed token request must then neither
  // lead to an upload nor leave a timer waiting, which `clock.pending` shows.
  test.each<[string, (given: ReturnType<typeof phone>) => void]>([
    ['the user forbids it', ({ it }) => (it.allowed = false)],
    ['nobody is signed in', ({ it }) => (it.signIn = undefined)],
    ['the app is out of sight', ({ registration }) => registration.sleep()],
  ])('but not while %s', async (_, happen) => {
    const given = phone()
    const { clock, registration, uploads } = given
    registration.wake()
    happen(given)
    await clock.advance(1000)
    registration.tokenFailed()
    await clock.advance(3_600_000)
    expect([uploads, clock.pending]).toEqual([[], 0])
  })

  test('a token that never comes is asked for again', async () => {
    const { clock, requestToken, registration } = phone()
    registration.wake()
    // One millisecond short of 21 seconds there is still the single request; the next millisecond
    // brings the second.
    await clock.advance(20_999)
    expect(requestToken).toHaveBeenCalledOnce()
    await clock.advance(1)
    expect(requestToken).toHaveBeenCalledTimes(2)
  })
})

const day = { route: 'oa-att:o1:2026-12-01', oaAtt: { recipient: 'u1', kind: 'missed' } }

// The host in a route is percent-encoded, so `mac%3A1` arrives as `mac:1`. A day ends `openTapped`
// early and therefore brings no refresh, whereas a route that can't be opened still does.
test.each([
  [
    'a request',
    { route: 'attention:mac%3A1:q1' },
    [['tovra:attention-open', { host: 'mac:1', id: 'q1' }], ['tovra:attention-refresh']],
  ],
  ['a request without a host', { route: 'attention::q1' }, [['tovra:attention-refresh']]],
  ['a chat', { conv: 'g:1', recipient: 'u1' }, [['tovra:ios-push-route'], ['tovra:attention-refresh']]],
  [
    'a day',
    day,
    [['tovra:attendance-open', { org: 'o1', day: '2026-12-01', recipient: 'u1', kind: 'missed' }]],
  ],
  ['a day of nobody', { ...day, oaAtt: {} }, []],
  ['nothing that the app knows', null, [['tovra:attention-refresh']]],
])('a tap on the notification of %s leads there', (_, data, expected) => {
  openTapped(data)
  expect(events).toEqual(expected)
  // What a tap leaves waiting outlives the test case, so both kinds are taken away before the next
  // one.
  takeAttendanceOpen()
  const pending = pendingIosPushRoute()
  if (pending) clearPendingIosPushRoute(pending)
})

describe('a notification that comes while the app is on screen', () => {
  const services = { isCurrentRecipient: async (id: unknown) => id === 'u1', isCurrent: () => true }
  // Organisation and day repeat what the route `oa-att:o1:2026-12-01` says. The last case below
  // changes the organisation to `o2`, and the contradiction alone keeps the notice from being
  // shown.
  const oaAtt = { ...day.oaAtt, org: 'o1', day: '2026-12-01' }
  const notice = { title: '缺卡', body: '今天没有下班卡', data: { ...day, oaAtt } }

  test.each([
    ['its recipient', notice, services, 1],
    ['somebody else', { ...notice, data: { ...day, oaAtt: { ...oaAtt, recipient: 'u2' } } }, services, 0],
    ['whoever has left', notice, { ...services, isCurrent: () => false }, 0],
    [
      'another day than it says',
      { ...notice, data: { ...day, oaAtt: { ...oaAtt, org: 'o2' } } },
      services,
      0,
    ],
  ])('reminds %s of a punch', async (_, notification, services, shown) => {
    await takeReceived(notification, services)
    expect(events).toHaveLength(shown)
    if (shown) expect(events[0]![1]).toMatchObject({ recipient: 'u1', kind: 'missed', title: '缺卡' })
  })

  // Revision 2 was resolved, so the notice of revision 1 goes. Revision 3 of the same request
  // stays, as do another request's notice and one without any attention data.
  test('withdraws those of a request that was answered elsewhere, but no later ones', async () => {
    const of = (id: string, revision: number) => ({ attention: { host: 'mac', id, revision } })
    delivered.data = [of('q', 1), of('q', 3), of('other', 1), {}]
    await takeReceived({ data: { attention: { ...of('q', 2).attention, state: 'resolved' } } }, services)
    expect(delivered.data).toEqual([of('q', 3), of('other', 1), {}])
    expect(events).toEqual([['tovra:attention-refresh']])
  })
})
