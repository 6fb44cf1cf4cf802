/*
 * Runs the daily reports and the leave quotas against a test office whose answers are set by
 * method and path. An entry may be an object, a status number or a function, so a test can change
 * the answer between two requests, and a held reply arrives when the test says so. Results are
 * read from the stores' snapshots and from what the save callback was given. The last test calls
 * the two leave parsers directly, without a store.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { heldReply } from '#relay/testRelay.ts'
import { testOffice } from '../../testOffice.ts'
import { DailyReports } from './DailyReports.ts'
import { LeaveQuotas } from './LeaveQuotas.ts'
import { parseLeaveDisplay, readLeaveQuota } from './leaveQuota.ts'

const schedule = { mode: 'fixed', workday: true, workStart: '09:00', workEnd: '18:00' }
const days = [{ day: '2026-05-04', weekday: 1, result: 'normal', schedule }, { day: 7 }]
/**
 * Holds rows that can't be read on purpose: a day whose date is a number, and a member that is a
 * bare text. The export has to succeed in spite of them.
 */
const members = [{ memberId: 'm1', username: 'ann', realName: '=1+1', days }, 'broken']

beforeAll(() => {
  // Both globals become one event target that calls itself visible, so a listener put on either of
  // them lands on the same object.
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', page)
})

test.each([
  ['a whole month is saved, and a name stays a text', { members, next: null }, [`"'=1+1"`], ''],
  ['a part of it is not', { members, next: 'more' }, [], 'Attendance CSV requires all pages'],
])('%s', async (_, reply, cells, error) => {
  const { organisation, path } = testOffice({}, { 'GET /app/oa/orgs/o1/attendance/daily': reply })
  expect(path).toBe('/app/oa/orgs/o1')
  const saved: string[] = []
  const reports = new DailyReports(
    organisation,
    { month: '2026-05', day: '', member: 'all' },
    async (file) => {
      // The file comes as base64. `atob` gives one character per byte, so these have to become
      // bytes again before they are decoded as UTF-8.
      saved.push(new TextDecoder().decode(Uint8Array.from(atob(file), (letter) => letter.charCodeAt(0))))
    },
  )
  await reports.exportCsv()
  expect(reports.snapshot().error).toContain(error)
  // The number of cells doubles as the number of files expected: one for the whole month, none
  // when `next` says that more pages follow.
  expect(saved).toHaveLength(cells.length)
  for (const cell of cells) expect(saved[0]).toContain(cell)
})

test('an export goes on when something else is shown, and ends once its page is left', async () => {
  const { organisation } = testOffice({}, { 'GET /app/oa/orgs/o1/attendance/daily': { members, next: null } })
  const save = vi.fn(async () => {})
  const reports = new DailyReports(organisation, { month: '2026-05', day: '', member: 'all' }, save)
  // The export is called first, while the filter still says May. `show` then moves the filter to
  // June, yet the file keeps the name of May.
  await Promise.all([reports.exportCsv(), reports.show({ month: '2026-06' })])
  expect(save).toHaveBeenCalledWith(expect.any(String), 'attendance-2026-05.csv', 'text/csv')
  const leave = reports.subscribe(() => {})
  await vi.waitFor(() => expect(reports.snapshot().isLoading).toBe(false))
  const exported = reports.exportCsv()
  // Leaving while the second export is under way must keep it from saving. The one call counted
  // below is that of the first export.
  leave()
  await exported
  expect(save).toHaveBeenCalledOnce()
})

test('days that change while they are looked at, or while the phone sleeps, are read anew', async () => {
  // The reply is a function that returns this same object, so emptying `members` changes what the
  // next request gets.
  const result = { members: [{ username: 'lin' }] as object[] }
  const { organisation, tellOa } = testOffice({}, { 'GET /app/oa/orgs/o1/attendance/daily': () => result })
  const reports = new DailyReports(organisation, { month: '2026-05', day: '', member: 'all' })
  const leave = reports.subscribe(() => {})
  await vi.waitFor(() => expect(reports.snapshot().report?.members).toHaveLength(1))
  result.members = []
  // The test asks for no reload itself; the event for `o1` has to bring it about.
  tellOa({ event: 'org', org: 'o1' })
  await vi.waitFor(() => expect(reports.snapshot().report?.members).toHaveLength(0))
  leave()
})

test('what comes late for one month never stands under another', async () => {
  const late = heldReply<object>()
  // The first request gets the held reply, the second gets June, and further ones would get 404.
  const answers = [late.reply, { members: [{ username: 'june' }] }]
  const reply = () => answers.shift() ?? 404
  const { organisation } = testOffice({}, { 'GET /app/oa/orgs/o1/attendance/daily': reply })
  const reports = new DailyReports(organisation, { month: '2026-05', day: '', member: 'all' })
  // Collects what every change showed, not just the last state, so that even a short mix of May's
  // people under June would be seen.
  const seen = new Set<string>()
  const leave = reports.subscribe(() => {
    const { filter, report } = reports.snapshot()
    for (const { username } of report?.members ?? []) seen.add(`${filter.month} ${username}`)
  })
  // One answer left means that May's request has taken the held one. Without this wait June's
  // request could take it instead.
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  const loaded = reports.show({ month: '2026-06' })
  late.give({ members: [{ username: 'may' }] })
  await loaded
  expect([...seen]).toEqual(['2026-06 june'])
  leave()
})

const display = (hoursPerDay: number) => ({ hoursPerDay, canManage: true })
const quotas = (hoursPerDay: number) => ({
  unit: 'hours',
  quotas: [],
  year: 2026,
  display: display(hoursPerDay),
})

test('a list that was under way when the day was given other hours leaves them alone', async () => {
  const list = heldReply<object>()
  const { organisation, path, replies } = testOffice({})
  replies[`GET ${path}/leave-quota`] = () => list.reply
  replies[`POST ${path}/leave-display`] = display(7.5)
  const store = new LeaveQuotas(organisation, true)
  // The list is asked for first but answers last, still saying 8 hours. Its quotas are taken,
  // while the 7.5 saved in between has to stay.
  const loading = store.reload()
  expect(await store.saveDisplay(7.5)).toBe(undefined)
  list.give(quotas(8))
  await loading
  expect(store.snapshot()).toMatchObject({ quotas: [], display: { hoursPerDay: 7.5 } })
  // This row names no user and no unit. The quotas read before aren't kept beside the error: they
  // become undefined.
  replies[`GET ${path}/leave-quota`] = { quotas: [{ who: {}, total: 5 }] }
  await store.reload()
  expect(store.snapshot()).toMatchObject({ quotas: undefined, error: expect.stringContaining('小时额度') })
})

test.each([
  ['was given', 80, 80, 502, undefined],
  ['was deleted, for a browser that asked twice,', -1, undefined, 404, undefined],
  ['was never there', -1, undefined, 404, 'HTTP 404'],
  ['stays as it was', 80, 40, 502, 'HTTP 502'],
])('leave that %s is told so, whatever the answer', async (_, hours, total, status, trouble) => {
  const { organisation, path, replies } = testOffice({})
  const ann = (totalHours: number) => ({
    who: { username: 'ann' },
    kind: '年假',
    unit: 'hours',
    totalHours,
    usedHours: 0,
    leftHours: totalHours,
  })
  const listed = (totalHours: number | undefined) => ({
    ...quotas(8),
    quotas: totalHours === undefined ? [] : [ann(totalHours)],
  })
  // Before the request ann has 40 hours, except in the case where there never was a quota. That
  // earlier state is what tells the two 404 answers to a deletion, asked for with -1, apart.
  replies[`GET ${path}/leave-quota`] = listed(hours === -1 && trouble ? undefined : 40)
  replies[`POST ${path}/leave-quota`] = () => {
    // The list changes before the failing status goes out, as when a request was carried out but
    // its answer was lost. With 80 asked for and 80 listed a 502 is no trouble; with 40 listed it
    // is.
    replies[`GET ${path}/leave-quota`] = listed(total)
    return status
  }
  replies[`POST ${path}/leave-display`] = 502
  const store = new LeaveQuotas(organisation, true)
  await store.reload()
  expect(await store.set('ann', '年假', hours)).toBe(trouble)
  // Both saves get a 502. The list says 8 hours a day, so saving 8 counts as done, while 9 is
  // reported as failed.
  expect([await store.saveDisplay(8), await store.saveDisplay(9)]).toEqual([undefined, 'HTTP 502'])
})

test('only hours that make a day, and quotas that were converted, count', () => {
  expect([0, 169, '8'].map((hoursPerDay) => parseLeaveDisplay({ hoursPerDay, canManage: true }))).toEqual(
    Array(3).fill(undefined),
  )
  // More may be used than was given: 8 less 12 leaves -4, and the negative rest is kept as it is.
  const row = { who: { username: 'ann' }, kind: '年假', totalHours: 8, usedHours: 12, leftHours: -4 }
  expect(readLeaveQuota(row)?.hours).toBe(undefined)
  expect(readLeaveQuota({ ...row, unit: 'hours' })?.hours).toEqual({ total: 8, used: 12, left: -4 })
})
