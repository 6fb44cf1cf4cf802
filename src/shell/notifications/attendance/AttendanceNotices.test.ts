/*
 * Drives `AttendanceNotices` without a browser: bare event targets stand for `window` and
 * `document`, and a test relay sends the frames. `setUp` starts a new store and leaves its stop
 * function in `stop` for the clean-up. The tests then send frames, events or tapped pushes, and
 * read either the waiting titles or the rooms that were opened. `openRooms` outlives a single
 * test, so it is emptied after each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { OaEvent } from '#relay/socket/frames.ts'
import { testRelay } from '#relay/testRelay.ts'
import { emit } from '#shared/events.ts'
import { openAttendanceFromPush } from '#shared/pendingRoutes.ts'
import { hangRoomAbove, openRooms } from '#ui/rooms.ts'
import { AttendanceNotices } from './AttendanceNotices.ts'

const route = 'oa-att:o1:2026-12-24'
const notice = {
  t: 'oa',
  event: 'att-notice',
  org: 'o1',
  day: '2026-12-24',
  kind: 'missed',
  title: '缺卡提醒',
  body: '昨天没有下班打卡',
  route,
}
const place = {
  room: 'office',
  view: 'att',
  target: { org: 'o1', attendanceDay: '2026-12-24', attendanceKind: 'missed' },
}
let visibility = 'visible'
let stop = () => {}

beforeEach(() => {
  visibility = 'visible'
  vi.stubGlobal('window', new EventTarget())
  // A getter, so a test changes what the page reports by assigning `visibility`.
  const document = Object.defineProperty(new EventTarget(), 'visibilityState', { get: () => visibility })
  vi.stubGlobal('document', document)
})
afterEach(() => {
  stop()
  openRooms.closeAll()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function setUp(ctl: object = {}) {
  const relay = testRelay('me', { 'GET /account/me': { id: 'u1' }, 'GET /app/oa/orgs': { orgs: [] } })
  Object.assign(relay.ctl, ctl)
  const notices = new AttendanceNotices(signedInTo(relay.ctl as unknown as MultiNodeController))
  stop = notices.follow()
  return { ...relay, notices, shown: () => notices.snapshot().waiting.map(({ title }) => title) }
}

test('a reminder shows once, and leads to its day', async () => {
  const { notices, shown, tellOa } = setUp()
  // There is no 30 February, and the route names another day: nothing may wait after such a frame.
  tellOa({ ...notice, day: '2026-02-30' } as OaEvent)
  expect(shown()).toEqual([])
  tellOa(notice as OaEvent)
  expect(shown()).toEqual(['缺卡提醒'])
  const open = () => notices.open(notices.snapshot().waiting[0]!)
  // Whoever stays with what is under way still has the reminder.
  const clear = hangRoomAbove({ open: () => {}, close: () => {}, questions: () => [() => false] })
  open()
  expect(shown()).toEqual(['缺卡提醒'])
  clear()
  open()
  await vi.waitFor(() => expect(openRooms.snapshot().open).toEqual([place]))
  // The same organisation, day and kind once more: its key is still remembered though the reminder
  // itself is gone.
  tellOa(notice as OaEvent)
  expect(shown()).toEqual([])
})

test('reminders wait for each other, and one of a punch goes once that is made', async () => {
  const { notices, shown, tellOa } = setUp()
  tellOa({ ...notice, kind: 'pre_in', title: '上班打卡' } as OaEvent)
  tellOa(notice as OaEvent)
  tellOa({ ...notice, kind: 'post_out', title: '下班打卡' } as OaEvent)
  expect(shown()).toEqual(['上班打卡', '缺卡提醒', '下班打卡'])
  // Only the punch in was made, so `pre_in` goes while `missed` and `post_out` stay.
  emit('tovra:attendance-clocked', { org: 'o1', day: '2026-12-24', in: true, out: false })
  expect(shown()).toEqual(['缺卡提醒', '下班打卡'])
  notices.close(notices.snapshot().waiting[0]!)
  expect(shown()).toEqual(['下班打卡'])
  const tomorrow = { day: '2026-12-25', route: 'oa-att:o1:2026-12-25', title: '昨天缺卡' }
  // A frame of the 25th also clears the `post_out` of the 24th that still waits, so only the new
  // title is left.
  tellOa({ ...notice, ...tomorrow } as OaEvent)
  expect(shown()).toEqual(['昨天缺卡'])
})

test('whoever wakes the phone the next morning isn’t reminded of yesterday’s punch', () => {
  const { shown, tellOa } = setUp()
  tellOa({ ...notice, kind: 'post_out', title: '下班打卡' } as OaEvent)
  tellOa(notice as OaEvent)
  const wakeAt = (time: string) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${time}+08:00`) })
    window.dispatchEvent(new Event('focus'))
  }
  // At 01:00 the 24th still counts as the attendance day, so both stay. By 08:00 it is over:
  // `post_out` goes, and `missed` stays because it isn't among the punch kinds.
  wakeAt('2026-12-25T01:00')
  expect(shown()).toEqual(['下班打卡', '缺卡提醒'])
  wakeAt('2026-12-25T08:00')
  expect(shown()).toEqual(['缺卡提醒'])
})

test('what the system shows is not repeated on return', () => {
  const { shown, tellOa } = setUp()
  visibility = 'hidden'
  // Nothing is added while hidden, yet the frame counts as told, which is why the repeat below
  // shows nothing.
  tellOa(notice as OaEvent)
  visibility = 'visible'
  tellOa(notice as OaEvent)
  expect(shown()).toEqual([])
})

test.each([
  ['the signed-in account', 'u1', [place]],
  ['another account', 'u2', []],
])('a tapped reminder for %s', async (_, recipient, open) => {
  const { count } = setUp()
  openAttendanceFromPush(route, 'missed', recipient)
  await vi.waitFor(() => expect(count('GET /account/me')).toBe(1))
  // Leaves time for a wrong room to open; otherwise the row that expects none would pass at once.
  await new Promise((resolve) => setTimeout(resolve, 20))
  await vi.waitFor(() => expect(openRooms.snapshot().open).toEqual(open))
})

test('a tap that starts the app leads to its day once the sign-in is restored', async () => {
  const { ctl, tellStatus } = setUp({ httpAuth: () => null })
  openAttendanceFromPush(route, 'missed', 'u1')
  // The sign-in has to be there before the status is told, for that is when the store looks at the
  // pending tap again.
  ctl.httpAuth = () => ({ base: ctl.base, token: 'token' })
  tellStatus('connecting')
  await vi.waitFor(() => expect(openRooms.snapshot().open).toEqual([place]))
})
