/*
 * Checks the rules for groups: their kind, the days allowed until they dissolve, the countdown,
 * the badge that tells company groups from personal ones, and the text shown after leaving a
 * company.
 */
import { expect, test } from 'vitest'
import {
  dissolveCountdown,
  groupKind,
  groupOrgBadge,
  isValidDissolveDays,
  leftCompanyGroupsText,
} from './groups.ts'

// A time to dissolve outranks the company, but '0' counts as no time although it is a filled
// string.
test.each([
  [{ dissolveAt: 5, orgId: 'o1' }, 'temp'],
  [{ dissolveAt: '0', orgId: 'o1' }, 'org'],
  [{ orgId: '' }, 'personal'],
  [{}, 'personal'],
])('%j is %s', (group, kind) => expect(groupKind(group)).toBe(kind))

test.each([
  [1, true],
  [365, true],
  [0, false],
  [366, false],
  [1.5, false],
  ['7', false],
])('%j days: %s', (days, valid) => expect(isValidDissolveDays(days)).toBe(valid))

// Seconds are dropped: 5,459,999 ms are 90 whole minutes, so 1 hour and 30 minutes. 1500 minutes
// are one day of 1440 and one hour.
test.each([
  [90 * 60_000 + 59_999, { days: 0, hours: 1, minutes: 30, ended: false }],
  [1500 * 60_000, { days: 1, hours: 1, minutes: 0, ended: false }],
  [0, { days: 0, hours: 0, minutes: 0, ended: true }],
])('%d ms are left', (left, countdown) => expect(dissolveCountdown(1000 + left, 1000)).toEqual(countdown))

test('company groups are told from personal ones', () => {
  const myOrgs = [{ id: 'o1', name: 'Acme' }]
  expect(groupOrgBadge({ kind: 'group', orgId: 'o1', myOrgs })).toEqual({ kind: 'org', orgName: 'Acme' })
  expect(groupOrgBadge({ kind: 'group', orgId: '', myOrgs })).toEqual({ kind: 'personal' })
  // A missing orgId means that the kind isn't known, unlike '', which means personal.
  expect(groupOrgBadge({ kind: 'group', myOrgs })).toBeUndefined()
  expect(groupOrgBadge({ kind: 'dm', orgId: 'o1', myOrgs })).toBeUndefined()
  expect(groupOrgBadge({ kind: 'group', orgId: 'o1', myOrgs: [] })).toBeUndefined()
})

// Groups are counted, but owners are named once: a owns two of the three. A third owner becomes
// "…".
test.each([
  [undefined, ''],
  [{ removed: 0 }, ''],
  [{ removed: 2, transferred: [] }, '已同时退出 2 个公司群'],
  [
    { removed: 3, transferred: [{ to: 'a' }, { to: 'b' }, { to: 'a' }] },
    '已同时退出 3 个公司群,3 个群的群主已转给 a、b',
  ],
  [
    { removed: 3, transferred: [{ to: 'a' }, { to: 'b' }, { to: 'c' }] },
    '已同时退出 3 个公司群,3 个群的群主已转给 a、b…',
  ],
])('leaving a company: %j', (result, text) =>
  expect(leftCompanyGroupsText(result, (chinese) => chinese)).toBe(text),
)
