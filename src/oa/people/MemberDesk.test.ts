/*
 * Runs MemberDesk against a sandbox relay and, in the last test, against scripted answers that can
 * fail on demand. The tests follow a change from the desk to the organisation's reloaded snapshot,
 * and check who gets told when an answer is lost, late or overtaken by a loss of rights. Changes
 * are awaited one after another because the desk drops a call made while it is busy. Tests that
 * start stayTrue end by calling stop.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../sandbox/server.ts'
import { organisationFor } from '../Organisation.ts'
import { testOffice } from '../testOffice.ts'
import { MemberDesk } from './MemberDesk.ts'
import { departmentOps, memberOps, type OaMemberOp } from './memberOps.ts'

/**
 * Shared by the tests; each call of office() makes its own account and organisation, so their
 * changes don't meet.
 */
const phone = testPhone(startSandbox)

// Plain event targets are enough for code that adds listeners to these globals; they bring no DOM,
// so nothing can be rendered here.
beforeAll(() => {
  vi.stubGlobal('document', new EventTarget())
  vi.stubGlobal('window', new EventTarget())
})

/** The owner of an organisation with nine departments and five people. */
async function office() {
  const account = phone.newAccount()
  const order = { action: 'organisation', account: account.username, people: 5 }
  const { org } = phone.sandbox.control(order) as { org: string }
  const organisation = organisationFor(await phone.signIn(account), org)
  const say = vi.fn()
  const desk = new MemberDesk(organisation, say)
  const stop = desk.stayTrue()
  await vi.waitFor(() => expect(organisation.snapshot().detail.isReady).toBe(true))
  // Looks the row up at the time of the call, so a later use sees the reloaded member. A username
  // that isn't there gives undefined in spite of the assertion.
  const member = (username: string) =>
    organisation.snapshot().members.find((one) => one.username === username)!
  return { account, desk, member, ops: memberOps(organisation.path), org, organisation, say, stop }
}

// runMemberOp calls changed() without waiting for the reload, hence the waitFor before reading
// what a change has brought. Nine departments and the new one make ten, with the new one last.
// Five people and the added colleague, less the two removed, leave four members.
test('every change reaches the relay, and the members show it', async () => {
  const { desk, member, ops, organisation, stop } = await office()
  const { runMemberOp } = desk
  await runMemberOp(ops.setRealName(member('staff1'), '赵一'))
  await runMemberOp(ops.setJobTitle(member('staff1'), '店长'))
  await runMemberOp(ops.setRole(member('staff1'), 'admin'))
  await runMemberOp(ops.createDepartment('总部'))
  await runMemberOp(ops.addColleague('col-mia'))
  await vi.waitFor(() => expect(organisation.snapshot().departments).toHaveLength(10))
  const { id } = organisation.snapshot().departments.at(-1)!
  await runMemberOp(ops.setDepartment(member('staff1'), id))
  await runMemberOp(departmentOps.rename(id, '总店'))
  await runMemberOp(departmentOps.setLeader(id, 'staff1'))
  await vi.waitFor(() => expect(organisation.snapshot().departments.at(-1)).toMatchObject({ name: '总店' }))
  expect(member('staff1')).toMatchObject({ realName: '赵一', jobTitle: '店长', role: 'admin', deptId: id })

  // The name is typed with spaces and a capital, yet the invitation is listed, and later
  // withdrawn, as "lin".
  const invited = vi.fn()
  await runMemberOp(ops.invite(' Lin '), invited)
  expect(invited).toHaveBeenCalledTimes(1)
  await vi.waitFor(() => expect(organisation.snapshot().invites).toMatchObject([{ username: 'lin' }]))
  await runMemberOp(ops.withdrawInvite('lin'))
  await runMemberOp(ops.remove(member('小满')))
  await runMemberOp(ops.remove(member('staff2')))
  await runMemberOp(departmentOps.remove(id))
  await vi.waitFor(() =>
    expect(organisation.snapshot()).toMatchObject({ invites: [], members: { length: 4 } }),
  )
  // Removing the department leaves staff1 in the organisation, only without a department.
  await vi.waitFor(() => expect(member('staff1').deptId).toBeUndefined())
  stop()
})

test('a change whose answer gets lost is told by what has come about, and a late answer leaves another sheet alone', async () => {
  const { account, desk, member, ops, organisation, say, stop } = await office()
  const [room, other] = organisation.snapshot().departments.map(({ id }) => id) as [string, string]
  const done = vi.fn()
  const [staff, path] = [member('staff1'), 'POST /app/oa/orgs/:org']
  // Pairs each change with the request whose answer is to be lost. The last two share a request,
  // so hindering is set up again in every round.
  const changes: [request: string, op: OaMemberOp][] = [
    [`${path}/departments`, ops.createDepartment('总部')],
    [`${path}/role`, ops.setRole(staff, 'admin')],
    [`${path}/job-title`, ops.setJobTitle(staff, '店长')],
    [`${path}/real-name`, ops.setRealName(staff, '赵一')],
    [`${path}/set-dept`, ops.setDepartment(staff, other)],
    ['PATCH /app/oa/departments/:department', departmentOps.rename(room, '总店')],
    ['PATCH /app/oa/departments/:department', departmentOps.setLeader(room, 'staff2')],
  ]
  for (const [request, op] of changes) {
    phone.sandbox.control({ action: 'hinder', account: account.username, request })
    desk.sheet.open({ kind: 'directoryOps' })
    // The first call sets busy before its first await, so the second returns without sending
    // anything. The first gets no proper answer, reloads, finds its isDone turned true and closes
    // the sheet as after a success.
    await Promise.all([desk.runMemberOp(op, done), desk.runMemberOp(op)])
    expect([request, desk.sheet.snapshot().now]).toEqual([request, undefined])
  }
  // Each of the seven changes was reported done once, and none led to a message.
  expect([say.mock.calls, done.mock.calls.length]).toEqual([[], changes.length])
  expect(member('staff1')).toMatchObject({ realName: '赵一', jobTitle: '店长', role: 'admin', deptId: other })

  // No sheet is open when this call starts, so its sender is undefined. The invite sheet opened
  // before the answer is therefore neither closed nor taken for the sender, and done stays at
  // seven calls.
  const late = desk.runMemberOp(ops.createDepartment('分部'), done)
  desk.sheet.open({ kind: 'invite' })
  await late
  expect([done.mock.calls.length, desk.sheet.snapshot().now?.what.kind]).toEqual([changes.length, 'invite'])
  stop()
})

test('whoever is an admin no longer sees the sheets of one close', async () => {
  const { desk, organisation, stop } = await office()
  const dept = organisation.snapshot().departments[0]!.id
  desk.openPage({ kind: 'department', id: dept })
  desk.sheet.open({ kind: 'deptRename', dept })
  // These requests go past the desk, which learns of the lost role only through its subscription
  // to the organisation.
  await organisation.ask('POST', `${organisation.path}/transfer`, { body: { username: 'staff1' } })
  const other = await phone.signIn({ username: 'staff1', password: 'sandbox-staff1' })
  const theirs = organisationFor(other, organisation.id)
  await theirs.ask('POST', `${theirs.path}/role`, {
    body: { username: organisation.signIn.me, role: 'member' },
  })
  await vi.waitFor(() => expect(desk.sheet.snapshot().now).toBeUndefined())
  // Losing the admin role closes the sheet but not the page, which goes only once its department
  // is missing from a loaded view.
  expect(desk.pages.snapshot().open).toHaveLength(1)
  await theirs.ask('DELETE', `/app/oa/departments/${dept}`)
  await vi.waitFor(() => expect(desk.pages.snapshot().open).toEqual([]))
  stop()
})

test('a department whose answer got lost isn’t founded once more under the same name', async () => {
  const departments: object[] = []
  let isAway = false
  // Founds the department and then answers 502, after which loading fails too, so the desk can't
  // see that the change has come about.
  const found = vi.fn(() => {
    departments.push({ id: `d${departments.length}`, name: '总部' })
    isAway = true
    return 502
  })
  const { organisation, path } = testOffice(
    {},
    {
      'GET /app/oa/orgs/o1': () => (isAway ? 503 : { members: [], departments, myRole: 'owner' }),
      'POST /app/oa/orgs/o1/departments': found,
    },
  )
  const [say, done] = [vi.fn(), vi.fn()]
  const desk = new MemberDesk(organisation, say)
  // Builds the operation anew each time; the desk recognises a repetition by method, path and
  // body, not by the object.
  const create = () => desk.runMemberOp(memberOps(path).createDepartment('总部'), done)
  await create()
  expect([say.mock.calls.length, done.mock.calls.length]).toEqual([1, 0])
  isAway = false
  await organisation.reloadRole()
  // The repeated request makes the desk reload first. It finds the department, skips the POST and
  // reports done, so found stays at one call. No sheet was open before or after, which counts as
  // the sender still being there.
  await create()
  expect([say.mock.calls.length, done.mock.calls.length, found.mock.calls.length]).toEqual([1, 1, 1])
})
