/*
 * Checks filing and its rules against a running sandbox, through phones signed in as demo and
 * emma, and tests the computed fields directly through `withComputed`. The sandbox is started
 * once, so what one test files or designs is there for the next. Requests that a correct app would
 * not send are noted as faults in the world; `faults` counts and clears them, which lets a test
 * tell such a mistake from an ordinary refusal.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../server.ts'
import { TestPhone } from '../../../testPhone.ts'
import { approvalIn } from './Approvals.ts'
import { withComputed } from './computed.ts'

let sandbox: Sandbox
type Phone = Awaited<ReturnType<typeof TestPhone.connect>>
let emma: Phone
let demo: Phone
let org: string

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 200 })
  demo = await TestPhone.connect(sandbox, sandbox.demo)
  emma = await TestPhone.connect(sandbox, { username: 'emma', password: 'sandbox-emma' })
  // Both phones work in this organisation, the primary one of demo.
  org = (await demo.ask('GET', '/app/oa/orgs')).body.primaryOrg
})

afterAll(() => sandbox.close())

type Row = Record<string, string>
/**
 * Asked anew each time, so that a test sees types that were added, renamed or deleted in between.
 */
const typeCalled = async (name: string) => {
  const { types } = (await demo.ask('GET', `/app/oa/orgs/${org}/types`)).body
  return types.find((type: Row) => type.name === name)
}
/**
 * Clears as it counts. A test that provokes a fault has to call this, or the fault shows up in the
 * count of a later one.
 */
const faults = () => {
  const noted = sandbox.world.faults.list().length
  sandbox.world.faults.clear()
  return noted
}

test('a claim is computed, reaches whoever decides and can be drawn on once approved', async () => {
  const type = (await typeCalled('报销')).id
  const items = [
    { day: '2026-06-11', what: '交通', amount: '100.10', receipt: [] },
    { day: '2026-06-12', what: '住宿', amount: '0.2', receipt: [] },
  ]
  // Sent without the total and its capitals; the relay has to add them, from 100.10 and 0.2.
  const filed = await emma.ask('POST', '/app/oa/approvals', { org, type, form: { purpose: '上海', items } })
  const { id } = filed.body
  const claim = (await emma.ask('GET', `/app/oa/approvals/${id}`)).body
  expect(claim.form).toMatchObject({ total: 100.3, capitals: '人民币壹佰元叁角' })
  // Signs in as whoever the flow picked, so the test doesn't depend on who that is. One approval
  // has to be enough to finish the claim.
  const [{ approver }] = claim.steps
  const approving = await TestPhone.connect(sandbox, {
    username: approver.username,
    password: `sandbox-${approver.username}`,
  })
  await approving.ask('POST', `/app/oa/approvals/${id}/act`, { action: 'approve', comment: '' })

  const payment = (await typeCalled('付款')).id
  const query = `org=${org}&type=${payment}&field=claims&q=%E4%B8%8A%E6%B5%B7&offset=0`
  // A function, because the same question is asked before and after money is drawn.
  const linkable = async () => (await emma.ask('GET', `/app/oa/approvals/linkable?${query}`)).body.approvals
  expect(await linkable()).toContainEqual({ id, sn: filed.body.sn, title: '上海', remaining: 100.3 })
  const form = { payee: '云杉', amount: '100.3', claims: [id], contract: [] }
  // 50.1 + 50.2 = 100.3 uses up the claim to the last fen. The two payments are still pending,
  // which already counts.
  for (const amount of ['50.1', '50.2'])
    await emma.ask('POST', '/app/oa/approvals', { org, type: payment, form: { ...form, amount } })
  expect((await linkable()).map((row: Row) => row.id)).not.toContain(id)
  // Nothing is left to draw on, so a third payment is refused with the serial number of the claim.
  // As the count at the end shows, this 409 is no fault of the app.
  const again = await emma.ask('POST', '/app/oa/approvals', { org, type: payment, form })
  expect(again).toMatchObject({ status: 409, body: { error: expect.stringContaining(filed.body.sn) } })
  expect(faults()).toBe(0)
})

const computed = (key: string, formula: object) => ({
  key,
  label: key,
  kind: 'computed',
  required: false,
  formula,
})

// The cases cover where a 零 belongs: once for several zeros (20005), not after a group that ends
// in zeros (10005000), across groups (100010000), and before fen without jiao (the negative one).
// An empty amount stays empty, while 0 is written out.
test.each([
  [0, '人民币零元整'],
  ['10.5', '人民币壹拾元伍角'],
  ['20005', '人民币贰万零伍元整'],
  ['100000', '人民币壹拾万元整'],
  ['10005000', '人民币壹仟万伍仟元整'],
  ['100010000', '人民币壹亿零壹万元整'],
  ['-1000000.01', '人民币负壹佰万元零壹分'],
  ['', ''],
])('%j in capitals is "%s"', (amount, text) => {
  // Stands before the amount that it reads, which shows that the order of fields doesn't matter.
  const fields = [computed('capitals', { op: 'amount_uppercase', source: 'amount' })]
  const amounts = { key: 'amount', label: '', kind: 'number', required: true }
  expect(withComputed([...fields, amounts], { amount }).capitals).toBe(text)
})

// Nine hours less one for the break make 480 minutes. Two days are 33 hours less two breaks, 1860.
// Dates without a time run from midnight to midnight, 1440 - 60 = 1380.
test.each([
  ['a day with a break', '2026-06-11T09:00', '2026-06-11T18:00', 480],
  ['two days', '2026-06-11T09:00', '2026-06-12T18:00', 1860],
  ['days alone', '2026-06-11', '2026-06-12', 1380],
  ['nothing yet', '', '2026-06-12T18:00', ''],
])('%s is as long as the form says', (_, start, end, length) => {
  const rest = { breakStart: '12:00', breakEnd: '13:00' }
  const field = (key: string) => ({ key, label: key, kind: 'datetime', required: true })
  const fields = [
    field('start'),
    field('end'),
    computed('length', { op: 'duration_minutes', start: 'start', end: 'end', ...rest }),
  ]
  // `length` is the key of the computed field here, not the size of a list.
  expect(withComputed(fields, { start, end }).length).toBe(length)
})

// Each form breaks one rule: a total that the relay computes itself, no purpose, or a receipt with
// an unknown id.
test.each([
  ['a computed field', { purpose: 'x', items: [], total: 3 }],
  ['a required field that is missing', { items: [] }],
  ['a file that nobody sent', { purpose: 'x', items: [{ day: '', what: '', amount: '', receipt: ['no'] }] }],
])('%s is refused as a fault of the app', async (_, form) => {
  const type = (await typeCalled('报销')).id
  expect(await emma.ask('POST', '/app/oa/approvals', { org, type, form })).toMatchObject({ status: 400 })
  expect(faults()).toBe(1)
})

test('nobody decides about their own paper', async () => {
  const type = (await typeCalled('用印')).id
  const file = (...approvers: string[]) =>
    emma.ask('POST', '/app/oa/approvals', { org, type, form: { paper: '合同' }, approvers })
  // The array is filled from left to right, so the request is through before the faults are
  // counted.
  expect([(await file('zhou', 'emma')).status, faults()]).toEqual([400, 1])
  // The same paper goes through once emma is no longer among the approvers.
  expect([(await file('zhou')).status, faults()]).toEqual([200, 0])
})

// The exception to the rule before: demo is the one human in this firm and names himself as
// approver. The AI colleague is invited first, to show that it doesn't count as another person who
// could decide.
test('the only person of a firm does, though an AI colleague works there', async () => {
  const { id: firm } = (await demo.ask('POST', '/app/oa/orgs', { name: '一人公司' })).body
  await demo.ask('POST', `/app/oa/orgs/${firm}/invite`, { colleagueId: 'col-mia' })
  const fields = [{ key: 'paper', label: '文件', kind: 'text', required: true }]
  const write = { name: '用印', icon: '', fields, visibility: { members: [], departments: [], roles: [] } }
  const designed = await demo.ask('POST', `/app/oa/orgs/${firm}/types`, { ...write, approvers: [], cc: [] })
  const filed = { org: firm, type: designed.body.id, form: { paper: '合同' }, approvers: [demo.account] }
  expect([(await demo.ask('POST', '/app/oa/approvals', filed)).status, faults()]).toEqual([200, 0])
})

test('a kind is designed, tried out and taken out of use by admins only', async () => {
  const common = { required: true }
  const write = {
    name: '采购',
    icon: '🛒',
    fields: [
      { ...common, key: 'what', label: '物品', kind: 'text' },
      { ...common, key: 'rows', label: '明细', kind: 'group', fields: [], minItems: 0, maxItems: 20 },
    ],
    visibility: { members: [], departments: [], roles: [] },
    approvers: [{ approvers: ['$dept_leader', 'chen'], mode: 'any' }],
    cc: ['zhou'],
  }
  // A refusal for lack of rights, which the count at the end shows is not noted as a fault.
  expect(await emma.ask('POST', `/app/oa/orgs/${org}/types`, write)).toMatchObject({ status: 403 })
  const { id } = (await demo.ask('POST', `/app/oa/orgs/${org}/types`, write)).body
  // Three empty lists for visibility come back as visible to all, and a kind without a category
  // gets 其他.
  expect(await typeCalled('采购')).toMatchObject({ id, visibility: { all: true }, category: '其他' })
  const resolved = await demo.ask('POST', `/app/oa/types/${id}/resolve`, { initiator: 'chen', form: {} })
  expect(resolved.body.matchedRuleIndex).toBe(null)
  // Chen is named in the step but is also the initiator, and so must be left out. Searching the
  // whole text finds him wherever he might appear.
  expect(JSON.stringify(resolved.body.steps)).not.toContain('chen')
  await demo.ask('PATCH', `/app/oa/types/${id}`, { ...write, name: '采购申请', approvers: [] })
  // The change sends the whole design again; an empty list of approvers leaves a flow without
  // steps.
  expect((await typeCalled('采购申请')).flow.steps).toEqual([])
  await demo.ask('DELETE', `/app/oa/types/${id}`)
  expect(await typeCalled('采购申请')).toBeUndefined()
  expect(faults()).toBe(0)
})

test('leave that was given is gone from what is left of it', async () => {
  const quotas = `/app/oa/orgs/${org}/leave-quota?unit=hours&who=me&scope=current`
  const left = async () =>
    (await emma.ask('GET', quotas)).body.quotas.find((quota: Row) => quota.kind === '年假').leftHours
  const before = await left()
  // Takes the year from the answer, so that the leave falls into the period the quota is for,
  // whatever the clock says.
  const day = `${(await emma.ask('GET', quotas)).body.year}-06-11`
  const form = { kind: '年假', start: `${day}T09:00`, end: `${day}T12:00`, reason: '' }
  const { id } = (
    await emma.ask('POST', '/app/oa/approvals', { org, type: (await typeCalled('请假')).id, form })
  ).body
  // Filing alone takes nothing off; pending leave doesn't count yet.
  expect(await left()).toBe(before)
  const approvals = approvalIn(sandbox.world, id)!
  // Finished directly in the world, without going through the approvers, since just the outcome
  // matters here.
  approvals.approvals.finish(approvals.approval, 'approved')
  // From 09:00 to 12:00 is 3 hours. Compared with the value before, so leave taken earlier makes
  // no difference.
  expect(await left()).toBe(before - 3)
})
