/*
 * Checks the places that wait until their screen can open them: pushed routes, attendance days,
 * agent requests and chats. Each is put into a slot of the module and announced by an event, then
 * peeked at or taken. The slots outlive a single test, so whatever is left waiting would show up
 * in the next one. A stubbed window records the events.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  clearPendingIosPushRoute,
  openAttendanceFromPush,
  openAttentionRoute,
  pendingIosPushRoute,
  pushRouteFromNotification,
  queueIosPushRoute,
  requestImOpen,
  takeAttendanceOpen,
  takeAttentionOpen,
  takePendingImOpen,
} from './pendingRoutes.ts'

let events: unknown[][]

beforeEach(() => {
  events = []
  const dispatchEvent = ({ type, detail }: CustomEvent) => {
    // A CustomEvent created without a detail has null there, so such events are recorded by their
    // type alone.
    events.push(detail === null ? [type] : [type, detail])
    return true
  }
  vi.stubGlobal('window', { dispatchEvent })
})
afterEach(() => {
  vi.unstubAllGlobals()
  // Reading a pushed route doesn't remove it, so it is cleared here; the tests of the other slots
  // take out what they put in.
  const pending = pendingIosPushRoute()
  if (pending) clearPendingIosPushRoute(pending)
})

// The limit is exact: "im:" and 998 letters make 1001 characters, one too many. A refused route
// must neither wait nor raise an event.
test.each<[string, unknown[], object | undefined]>([
  ['a conversation', ['im:g:42'], { route: 'im:g:42' }],
  [
    'a session, for its account',
    ['workspace:mac:main', 'u1'],
    { route: 'workspace:mac:main', recipient: 'u1' },
  ],
  ['another screen', ['oa:o1:a1'], undefined],
  ['a line break', ['im:a\nb'], undefined],
  ['more than 1000 characters', [`im:${'a'.repeat(998)}`], undefined],
  ['an empty recipient', ['im:a', ''], undefined],
  ['a recipient that is no text', ['im:a', 7], undefined],
])('%s as a pushed route', (_, [route, recipient], pending) => {
  expect(queueIosPushRoute(route as string, recipient)).toBe(pending !== undefined)
  expect(pendingIosPushRoute()).toEqual(pending)
  expect(events).toEqual(pending ? [['tovra:ios-push-route']] : [])
})

// An empty route gives way to the conversation. With neither, the empty string is queued and
// refused.
test.each([
  [{ route: 'code:mac:s1', conv: 'd:1' }, 'code:mac:s1'],
  [{ route: '', conv: 'd:1' }, 'im:d:1'],
  [{}, undefined],
  [undefined, undefined],
])('the notification %j leads to %s', (data, route) => {
  expect(pushRouteFromNotification(data)).toBe(route !== undefined)
  expect(pendingIosPushRoute()?.route).toBe(route)
})

test('a route is cleared by whoever opened it, not a newer one', () => {
  queueIosPushRoute('im:a')
  const first = pendingIosPushRoute()!
  queueIosPushRoute('im:b')
  // Clearing compares the object itself, so the older one leaves the newer route in place.
  clearPendingIosPushRoute(first)
  expect(pendingIosPushRoute()).toEqual({ route: 'im:b' })
})

test('an attendance day waits with the kind of its notice', () => {
  // The organisation is decoded, "o%2F1" to "o/1". Further down, 30 February is refused although
  // its digits fit the pattern.
  expect(openAttendanceFromPush('oa-att:o%2F1:2025-02-28', 'missed', 'u1')).toBe(true)
  const target = { org: 'o/1', day: '2025-02-28', kind: 'missed', recipient: 'u1' }
  expect(events).toEqual([['tovra:attendance-open', target]])
  expect([takeAttendanceOpen(), takeAttendanceOpen()]).toEqual([target, undefined])
  expect(openAttendanceFromPush('oa-att:o1:2025-02-30')).toBe(false)
})

// What follows a third colon is ignored, an empty id is refused, and so is a lone "%", which can't
// be decoded.
test.each([
  ['attention:mac%3A1:ask-1', { host: 'mac:1', id: 'ask-1' }],
  ['attention:mac:ask-1:more:yet', { host: 'mac', id: 'ask-1' }],
  ['attention:mac:', undefined],
  ['attention:%:ask-1', undefined],
  [undefined, undefined],
])('the request %s', (route, detail) => {
  expect(openAttentionRoute(route)).toBe(detail !== undefined)
  expect(events).toEqual(detail ? [['tovra:attention-open', detail]] : [])
  expect([takeAttentionOpen(), takeAttentionOpen()]).toEqual([detail, undefined])
})

test('a chat is opened by its own account only', () => {
  // Zero is no message position, so the request is the bare conversation; with 12 it becomes an
  // object. Bob's attempt leaves it waiting for ann.
  requestImOpen('ann', 'd:1', 0)
  expect(takePendingImOpen('bob')).toBeUndefined()
  expect(takePendingImOpen('ann')).toBe('d:1')

  requestImOpen('ann', 'd:1', 12)
  expect(takePendingImOpen('ann')).toEqual({ account: 'ann', conv: 'd:1', seq: 12 })

  // One event for each request; taking raises none.
  expect(events).toHaveLength(2)
})
