/*
 * Tests the reading of a group record and the changes applied to it, without a server. The cases
 * share one group, read from a partly broken record.
 */
import { expect, test } from 'vitest'
import { type GroupEvent, groupRoleOf, readGroupInfo, reduceGroupEvent } from './groupRecord.ts'

const mia = { colleagueId: 'mia', name: 'Mia', title: '', avatar: '', owner: 'ann' }
/**
 * Of four member rows, `null` and `{}` are dropped; the unknown role `king` becomes `member`. The
 * agent `7` is dropped too, and `soon` gives 0.
 */
const group = readGroupInfo(
  {
    title: '露营',
    members: [{ username: 'Ann', role: 'owner', joinedAt: 1 }, null, { username: 'bob', role: 'king' }, {}],
    agents: [mia, 7],
    dissolveAt: 'soon',
  },
  'g:1',
)!

test('a broken row costs only itself, a record of another group is none', () => {
  expect(group).toMatchObject({
    members: [
      { username: 'Ann', role: 'owner' },
      { username: 'bob', role: 'member', joinedAt: 0 },
    ],
    agents: [{ colleagueId: 'mia' }],
    dissolveAt: 0,
    orgId: '',
    voiceAutoAgent: false,
  })
  // No record, one without members, and one that names another group.
  for (const reply of [undefined, {}, { members: [], conv: 'g:2' }])
    expect(readGroupInfo(reply, 'g:1')).toBeUndefined()
})

/**
 * Starts from the same `group` each time, so no case builds on another.
 */
const shown = (event: GroupEvent) => {
  const { agents, members, title } = reduceGroupEvent(group, event)
  const people = members.map(({ role, username }) => `${username} ${role}`)
  return [title, ...people, ...agents.map(({ name }) => name)].join(', ')
}

// `Bob` and `ann` differ in case from the members they must find.
test.each<[GroupEvent, string]>([
  [{ kind: 'title', title: '徒步' }, '徒步, Ann owner, bob member, Mia'],
  [{ kind: 'role', username: 'bob', role: 'admin' }, '露营, Ann owner, bob admin, Mia'],
  [{ kind: 'transfer', username: 'bob', me: 'ann' }, '露营, Ann member, bob owner, Mia'],
  [{ kind: 'kick', username: 'Bob' }, '露营, Ann owner, Mia'],
  [{ kind: 'invite', username: 'cy', at: 5 }, '露营, Ann owner, bob member, cy member, Mia'],
  [
    { kind: 'agent-add', agent: { ...mia, colleagueId: 'leo', name: 'Leo' } },
    '露营, Ann owner, bob member, Mia, Leo',
  ],
  [{ kind: 'agent-remove', colleagueId: 'mia' }, '露营, Ann owner, bob member'],
])('after %o the group is "%s"', (event, outcome) => expect(shown(event)).toBe(outcome))

test('whoever is in the group already stays once', () => {
  // `toBe` asks for the very same object, not an equal copy.
  expect(reduceGroupEvent(group, { kind: 'invite', username: 'ann', at: 5 })).toBe(group)
  expect(reduceGroupEvent(group, { kind: 'agent-add', agent: mia })).toBe(group)
  expect(groupRoleOf(group, 'ann')).toBe('owner')
})
