/*
 * Checks the rules for members without a browser: which actions a role allows, how a removal names
 * its target, and how pages, search and keys pick rows. Members are built through readOaMember, so
 * that they have the shape that the rules rely on.
 */
import { expect, test } from 'vitest'
import { type OaMember, readOaMember } from '#shared/office/members.ts'
import { memberOps } from './memberOps.ts'
import { findMember, membersOfPage, oaMemberActions, searchMembers } from './memberRules.ts'

/**
 * Traits override the defaults, so a row states just what matters to it; the members made from
 * role alone share the id m1.
 */
const member = (traits: Record<string, unknown>): OaMember =>
  readOaMember({ username: 'lin', memberId: 'm1', ...traits })!
const [owner, admin, plain] = ['owner', 'admin', 'member'].map((role) => member({ role }))
const agent = member({ agent: true, colleagueId: 'c1' })
/**
 * Has no membership id either, so there is nothing left to name it by in a request. That is why
 * even the owner may do nothing here, while the same account with the id m2 can be removed.
 */
const gone = member({ username: '(已注销)', memberId: undefined })

// After the title come the user's role, whether they have payroll rights, the member, and the
// expected actions. These are joined in the order in which they are offered, so a changed order
// fails too.
test.each([
  ['the owner and themselves', 'owner', false, owner, 'realName jobTitle dept'],
  ['the owner and an admin', 'owner', false, admin, 'realName jobTitle dept role kick'],
  ['an admin and the owner', 'admin', false, owner, 'jobTitle dept'],
  ['an admin and another one', 'admin', false, admin, 'jobTitle dept'],
  ['an admin and a member', 'admin', false, plain, 'jobTitle dept kick'],
  ['an admin who pays and the owner', 'admin', true, owner, 'jobTitle dept'],
  ['somebody who pays and a member', 'member', true, plain, 'realName'],
  ['somebody who pays and the owner', 'member', true, owner, ''],
  ['a member', 'member', false, plain, ''],
  ['an admin and an AI colleague', 'admin', false, agent, 'kick'],
  ['the owner and somebody who can no longer be named', 'owner', false, gone, ''],
  ['an admin and an account that is gone', 'admin', false, { ...gone, memberId: 'm2' }, 'kick'],
] as const)('what may be done: %s', (_, myRole, myPayroll, whom, actions) =>
  expect(oaMemberActions({ myRole, myPayroll }, whom!).join(' ')).toBe(actions),
)

// From the first choice to the last resort: membership id for people, colleague id for AI, then
// the account.
test.each([
  ['a person by the membership', plain, { memberId: 'm1' }],
  ['an AI colleague by its id', agent, { colleagueId: 'c1' }],
  ['whoever has no such id by the name', { ...plain, memberId: undefined }, { username: 'lin' }],
])('%s is removed', (_, whom, body) => expect(memberOps('/o').remove(whom as OaMember).body).toEqual(body))

// The deleted account stands at index 2, which gives the key "deleted:2". The query shows that
// spaces and case don't matter: " SALES " finds the department Sales.
test('people without a department are those without an id of one, whoever they are', () => {
  const members = [plain!, agent, gone, member({ deptId: 'd1', deptName: 'Sales', memberId: 'm3' })]
  expect(membersOfPage(members, { kind: 'unassigned' })).toHaveLength(3)
  expect(membersOfPage(members, { kind: 'department', id: 'd1' })).toEqual([members[3]])
  expect(searchMembers(members, ' SALES ')).toEqual([members[3]])
  expect(findMember(members, 'member:m3')).toBe(members[3])
  expect(findMember(members, 'deleted:2')).toBe(gone)
})
