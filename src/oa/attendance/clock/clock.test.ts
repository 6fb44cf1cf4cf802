/*
 * Checks the rules behind reminders and missed punches without drawing anything. Overviews go
 * through readOverview, as a relay's answer would, and then into the functions under test. Moments
 * are fixed instants on one day, and storage and notifications are replaced by a memory store and
 * a mock.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { isMakeupPending, missedPunchForm, missedPunchType } from './missedPunch.ts'
import { readOverview } from './overview.ts'
import { dueReminder, remindOfPunch } from './reminders.ts'

const schedule = {
  mode: 'fixed',
  workday: true,
  workStart: '09:00',
  workEnd: '18:00',
  requiredMinutes: 480,
}
/**
 * The explicit offset keeps the instant the same in whatever zone the tests run.
 */
const at = (time: string) => Date.parse(`2026-05-04T${time}:00+08:00`)
/**
 * The first argument overrides single fields of the schedule, the last one those at the top of the
 * answer.
 */
const overviewWith = (more: object, today: object = {}, rest: object = {}) =>
  readOverview({ config: {}, today, me: { day: '2026-05-04', schedule: { ...schedule, ...more } }, ...rest })!

/**
 * Minutes 540 to 720 are 09:00 to 12:00, so work begins at noon and the reminder is due from 11:45
 * to 13:00.
 */
const morningOff = { leaveIntervals: [{ startMinute: 540, endMinute: 720 }] }
const came = { in: { at: at('09:00') } }

// The rows sit on both sides of each limit: 08:45 is minute 525, exactly 15 before 540, and 08:44
// is one too early.
test.each([
  ['a quarter of an hour before', {}, {}, '08:45', 'in'],
  ['not earlier', {}, {}, '08:44', undefined],
  ['after the leave', morningOff, {}, '11:45', 'in'],
  ['until an hour after', morningOff, {}, '13:01', undefined],
  ['at the end', {}, came, '18:00', 'out'],
  ['not before the end', {}, came, '17:59', undefined],
  ['not once both are there', {}, { ...came, out: { at: at('18:01') } }, '18:30', undefined],
  ['not on a full day of leave', { leave: { kind: '年假' } }, {}, '09:00', undefined],
  ['not on a flexible day', { mode: 'flex' }, {}, '09:00', undefined],
  ['not by a rule that makes no sense', { workEnd: '08:00' }, {}, '09:00', undefined],
])('people are reminded %s', (_, more, today, time, kind) =>
  expect(dueReminder(overviewWith(more, today), at(time))?.kind).toBe(kind),
)

test('a relay that reminds people itself is left to it, and each reminder comes once', () => {
  expect(dueReminder(overviewWith({}, {}, { serverReminders: true }), at('09:00'))).toBeUndefined()
  const [store, notify] = [memoryKeyValue(), vi.fn()]
  // The same reminder is sent twice on purpose; the key stored by the first call has to silence
  // the second.
  const due = dueReminder(overviewWith({}), at('09:00'))!
  remindOfPunch('o1', due, { store, notify })
  remindOfPunch('o1', due, { store, notify })
  expect(notify.mock.calls).toEqual([['打卡提醒', '该打上班卡了', 'oa-punch-in']])
  expect(store.keys()).toEqual(['tovra.oa.punchNudge.o1.2026-05-04.in'])
})

/**
 * Without options the kind field takes free text, and the form uses the full label.
 */
const makeup = (options?: string[]) =>
  ({ name: '补卡申请', fields: [{ key: 'when' }, { key: 'kind', options }] }) as unknown as OaApprovalType

// An end at 02:00 belongs to the night after, hence 5 May in the second row. Its options also show
// the shorter word being matched. The last row offers no option for coming, so there is no form at
// all.
test.each([
  ['out', '18:00', undefined, { kind: '下班卡', when: '2026-05-04T18:00' }],
  ['out', '02:00', ['上班', '下班'], { kind: '下班', when: '2026-05-05T02:00' }],
  ['in', '18:00', ['上班卡'], { kind: '上班卡', when: '2026-05-04T09:00' }],
  ['in', '18:00', ['下班卡'], undefined],
] as const)('the form for a missed punch, %s with work until %s', (side, workEnd, options, form) =>
  expect(
    missedPunchForm(makeup(options && [...options]), '2026-05-04', side, { workStart: '09:00', workEnd }),
  ).toEqual(form),
)

test('a punch that somebody decides about already is not asked for again', () => {
  // The null row has to be dropped while reading; otherwise the search for the side "in" would
  // stumble over it.
  const { alerts } = readOverview({
    config: {},
    alerts: [{ day: '2026-05-04', kind: 'missing_out', text: '缺下班卡', makeupPending: true }, null],
  })!
  expect([isMakeupPending(alerts, '2026-05-04', 'out'), isMakeupPending(alerts, '2026-05-04', 'in')]).toEqual(
    [true, false],
  )
  // The first type has a fitting name but no field for the moment, so the second one is chosen.
  expect(missedPunchType([{ name: '补卡', fields: [] } as unknown as OaApprovalType, makeup()])).toEqual(
    makeup(),
  )
})
