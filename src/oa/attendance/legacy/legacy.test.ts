/*
 * Tests `LegacyMonth` against a fake relay and a fixed clock. `setUp` replaces the organisation's
 * `ask`, notes each attendance request in `asked`, and notes the name and decoded text of each
 * file in `saved`. The tests then drive the store directly and compare its snapshot, the requests
 * and the exported table.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { testOffice } from '../../testOffice.ts'
import { LegacyMonth } from './LegacyMonth.ts'

/**
 * The last day of March: a step back that kept the day would ask for 31 February and land in March
 * again.
 */
const noon = new Date(2026, 2, 31, 12).getTime()
/**
 * The second name begins with "=", so the table must put an apostrophe before it.
 */
const [me, eve] = [{ username: 'me' }, { username: 'eve', realName: '=1+1' }]
const field = { id: 'f1', approvalId: 'a1', place: '"杭州"', lat: 30.2, lng: 120.1, photos: [{ id: 'p1' }] }
/**
 * The third punch has a text for its time and must be left out of the view and the table.
 */
const punches = [
  { day: '2026-03-30', who: me, kind: 'in', at: noon, status: 'ok', method: 'geo' },
  { day: '2026-03-30', who: eve, kind: 'out', at: noon, status: 'late', method: 'field', field },
  { day: '2026-03-30', who: eve, kind: 'out', at: 'soon' },
]
const leaves = [eve, me].map((who) => ({ day: '2026-03-02', kind: '年假', who }))
/**
 * The second row has no `leave`, which the table shows as 0.
 */
const summary = [
  { who: me, days: 20, late: 1, early: 0, leave: 2 },
  { who: eve, days: 19, late: 0, early: 3 },
]

function setUp({ isTeam = true } = {}) {
  const asked: string[] = []
  const saved: string[] = []
  const { organisation } = testOffice({})
  // The store calls what this returns when its last listener goes, so it has to be a function.
  organisation.onChanged = () => () => {}
  const { ask } = organisation
  organisation.ask = async (method, path, question) => {
    const request = path.replace('/app/oa/orgs/o1/attendance/', '')
    // `replace` leaves a path without the prefix unchanged; such questions go to the original
    // `ask`.
    if (request === path) return ask(method, path, question)
    asked.push(request)
    if (request.startsWith('summary')) return { ok: { summary } }
    const isMine = request.includes('who=me')
    const own = <Row extends { who: object }>(rows: Row[]) => rows.filter(({ who }) => !isMine || who === me)
    // Leave comes back unfiltered even for "me", so that the store's own filter is put to the
    // test.
    return { ok: { records: own(punches), leaves } }
  }
  const store = new LegacyMonth(organisation, isTeam, {
    clock: new ManualClock(noon),
    saveFile: async (file, name) => {
      const bytes = Uint8Array.from(atob(file), (letter) => letter.charCodeAt(0))
      // `ignoreBOM` keeps the byte order mark in the decoded text, where the expected table looks
      // for it.
      saved.push(name, new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes))
    },
  })
  return { asked, saved, store }
}

test('months go back one by one, and forward only until now', async () => {
  const { asked, store } = setUp()
  await store.step(-1)
  expect([store.month, store.isCurrentMonth]).toEqual(['2026-02', false])
  await store.step(1)
  expect([store.month, store.isCurrentMonth]).toEqual(['2026-03', true])
  // The current month is left out of the records request but named in the summary's.
  expect(asked).toEqual([
    'records?who=me&month=2026-02',
    'summary?month=2026-02',
    'records?who=me',
    'summary?month=2026-03',
  ])
})

test.each([
  ['*', ['me', 'eve'], 2],
  ['eve', ['eve'], 1],
  ['', ['me'], 2],
])('for the member "%s" the punches of %j are shown', async (member, names, leaveCount) => {
  const { store } = setUp()
  await store.choose(member)
  const { leaves: shown, records } = store.snapshot()
  expect(records?.map(({ who }) => who.username)).toEqual(names)
  expect(shown).toHaveLength(leaveCount)
})

test('nobody sees the leave of others among their own records', async () => {
  const { asked, store } = setUp({ isTeam: false })
  await store.reload()
  expect(store.snapshot().leaves.map(({ who }) => who.username)).toEqual(['me'])
  expect(asked).toEqual(['records?who=me'])
})

test('a month is saved as the table that it has always been, whatever is looked at meanwhile, but not once its page is left', async () => {
  const { saved, store } = setUp()
  const exported = store.exportCsv()
  // Steps to February while the export of March is waiting for its answers.
  void store.step(-1)
  expect(await exported).toBe('已导出')
  expect(saved[0]).toBe('attendance-2026-03.csv')
  expect(saved[1]?.split('\n')).toEqual([
    '\uFEFF月度汇总 2026-03',
    '成员,出勤天数,迟到,早退,已批假勤',
    '"me",20,1,0,2',
    `"'=1+1(eve)",19,0,3,0`,
    '',
    '打卡明细',
    '日期,成员,类型,时间,状态,方式,关联审批,出差地点,纬度,经度,照片数量',
    '2026-03-30,"me",上班,3/31 12:00,ok,geo,"","",,,',
    `2026-03-30,"'=1+1(eve)",下班,3/31 12:00,late,field,"a1","""杭州""",30.2,120.1,1`,
  ])
  const leave = store.subscribe(() => {})
  const dropped = store.exportCsv()
  // Ends the only subscription, which aborts the export: it gives no notice, and `saved` still
  // holds just the name and text of the first file.
  leave()
  expect(await dropped).toBe(undefined)
  expect(saved).toHaveLength(2)
})
