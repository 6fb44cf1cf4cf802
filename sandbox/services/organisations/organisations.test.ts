/*
 * Tests the organisations from outside: phones send requests to a running sandbox, and control
 * orders prepare what would take many requests. One sandbox serves all tests, so those that change
 * something found an organisation of their own rather than touching the demo account's. Most
 * checks read the organisation's detail again after a change, which shows that the change was kept
 * and not merely answered.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox

beforeAll(async () => {
  // Starting is awaited once for the file; the tests then share this sandbox and what earlier ones
  // left in it.
  sandbox = await startSandbox({ speed: 200 })
})

afterAll(() => sandbox.close())

const connect = () => TestPhone.connect(sandbox)
/**
 * Hands back only the body, so a refused request shows up as missing fields and not as a status.
 * Where the status matters, the tests ask directly.
 */
const detailOf = async (phone: Awaited<ReturnType<typeof connect>>, org: string) =>
  (await phone.ask('GET', `/app/oa/orgs/${org}`)).body

test('the demo account works at two organisations, in which there is everybody', async () => {
  const demo = await TestPhone.connect(sandbox, sandbox.demo)
  const { orgs, primaryOrg } = (await demo.ask('GET', '/app/oa/orgs')).body
  // The primary organisation has to be the first in the list.
  expect([orgs.length, orgs[0].id]).toEqual([2, primaryOrg])
  const { departments, members, myRole } = await detailOf(demo, primaryOrg)
  expect(myRole).toBe('admin')
  const roles = members.map(({ role }: { role: string }) => role)
  // Comparing sets asks that each of the three roles occurs and no other does, however many
  // members there are.
  expect(new Set(roles)).toEqual(new Set(['owner', 'admin', 'member']))
  // The members include a closed account and, below, an agent, so both kinds of row are covered
  // besides ordinary people.
  expect(members).toContainEqual(expect.objectContaining({ username: '(已注销)', deleted: true }))
  expect(members).toContainEqual(expect.objectContaining({ agent: true, colleagueId: 'col-mia' }))
  expect(departments).toContainEqual(
    expect.objectContaining({ leader: { username: 'zhou', realName: '周敏' } }),
  )
})

test('somebody is invited, joins, gets a place and is sent away, also from the groups', async () => {
  const [owner, other] = await Promise.all([connect(), connect()])
  const { id } = (await owner.ask('POST', '/app/oa/orgs', { name: '小店' })).body
  const path = `/app/oa/orgs/${id}`
  // An account that does not belong to the organisation is refused; the same account gets in
  // further down once it has accepted.
  expect(await other.ask('GET', path)).toMatchObject({ status: 403 })
  await owner.ask('POST', `${path}/invite`, { username: other.account })
  const { invites } = (await other.ask('GET', '/app/oa/invites')).body
  expect(invites).toMatchObject([{ org: id, orgName: '小店', invitedBy: { username: owner.account } }])
  await other.ask('POST', '/app/oa/invites/respond', { org: id, accept: true })
  // Inviting a member again is no error, but says that they are there already.
  const again = await owner.ask('POST', `${path}/invite`, { username: other.account })
  expect(again.body).toEqual({ already: true })

  const department = (await owner.ask('POST', `${path}/departments`, { name: '前台' })).body.id
  await owner.ask('POST', `${path}/set-dept`, { username: other.account, dept: department })
  await owner.ask('PATCH', `/app/oa/departments/${department}`, { leader: other.account })
  // The founder was added first, so the one who joined is at index 1.
  expect((await detailOf(owner, id)).members[1]).toMatchObject({ deptName: '前台', role: 'member' })
  // Leading a department does not make somebody an administrator, so the leader may not delete it.
  expect(await other.ask('DELETE', `/app/oa/departments/${department}`)).toMatchObject({ status: 403 })

  const group = { title: '小店群', members: [owner.account], agents: [], groupKind: 'org', orgId: id }
  // The one who is about to be sent away creates the group and thus owns it. The owner of the shop
  // is the only other member and so the only possible heir.
  await other.ask('POST', '/app/im/groups', group)
  const { memberId } = (await detailOf(owner, id)).members[1]
  // This names the member by memberId, whereas the requests above used the username.
  const dismissed = await owner.ask('POST', `${path}/kick`, { memberId })
  // One group was left and passed on, so it appears both in the count and in the list of
  // transfers.
  expect(dismissed.body).toEqual({ groups: { removed: 1, transferred: [{ to: owner.account }] } })
  // The department lost its leader with the dismissal; the empty name is shown as null.
  expect((await detailOf(owner, id)).departments[0].leader).toBe(null)
  expect(await owner.ask('POST', `${path}/leave`)).toMatchObject({ status: 403 })
})

test('an order founds one with 300 people, all of whom can sign in', async () => {
  const phone = await connect()
  // The 300 include the phone's own account. As that is only an administrator, one of the staff
  // has to be the owner.
  const order = { action: 'organisation', account: phone.account, people: 300, role: 'admin' }
  const { org } = sandbox.control(order) as { org: string }
  const { members, myRole } = await detailOf(phone, org)
  expect([members.length, myRole]).toEqual([300, 'admin'])
  const boss = members.find(({ role }: { role: string }) => role === 'owner').username
  // The staff accounts have passwords derived from their names, which lets the test sign in as
  // whoever turned out to be the owner.
  const owner = await TestPhone.connect(sandbox, { username: boss, password: `sandbox-${boss}` })
  expect(await owner.ask('POST', `/app/oa/orgs/${org}/transfer`, { username: phone.account })).toMatchObject({
    status: 200,
  })
  // Asked by the phone that was an administrator before, this shows that the role really changed
  // hands.
  expect((await detailOf(phone, org)).myRole).toBe('owner')
})

// Each row gives the rest of the title, the value of careful and the accounts expected on the two
// payslips. The first row expects neither payslip to be matched to an account.
test.each([
  ['leaves payslips of a name that several bear to the people', true, [undefined, undefined]],
  ['hands them all to the first, unless it is careful', undefined, ['staff1', 'staff1']],
])('a relay %s', async (_, careful, matched) => {
  const phone = await connect()
  const { org } = sandbox.control({ action: 'organisation', account: phone.account }) as { org: string }
  // Founding without a number of people already employs staff1 and staff2, so this only gives two
  // existing members the same real name.
  for (const account of ['staff1', 'staff2'])
    sandbox.control({ action: 'employ', account, org, realName: '王伟' })
  // With careful undefined the spread adds nothing, so the order goes out without that field and
  // its default is tested.
  sandbox.control({ action: 'payroll', org, month: '2026-05', ...(careful && { careful }) })
  const { items } = (await phone.ask('GET', `/app/oa/orgs/${org}/payslips`)).body
  const rows = items.filter(({ name }: { name: string }) => name === '王伟')
  // Both payslips must be there, in order; a missing row would fail as well as a wrong match.
  expect(rows.map(({ who }: { who?: { username: string } }) => who?.username)).toEqual(matched)
})

test('an answer is lost although its request was carried out, and an older relay tells of no abilities', async () => {
  const phone = await connect()
  const { org } = sandbox.control({ action: 'organisation', account: phone.account }) as { org: string }
  const request = 'POST /app/oa/orgs/:org/rename'
  sandbox.control({ action: 'hinder', account: phone.account, request })
  const rename = (name: string) => phone.ask('POST', `/app/oa/orgs/${org}/rename`, { name })
  // The phone sees a failure, yet the next line finds the new name: the request was carried out
  // and only its answer got lost.
  await expect(rename('新名字')).rejects.toThrow()
  expect((await detailOf(phone, org)).name).toBe('新名字')
  // The same request now gets its answer, so the hindrance held for one request only.
  expect(await rename('再改')).toMatchObject({ status: 200 })
  const types = async () => (await phone.ask('GET', `/app/oa/orgs/${org}/types`)).body
  expect(await types()).toHaveProperty('capabilities')
  sandbox.control({ action: 'outdate', org, on: true })
  // Searching the whole reply as text covers the field at the top as well as the one within each
  // type.
  expect(JSON.stringify(await types())).not.toContain('capabilities')
})
