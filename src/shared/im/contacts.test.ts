/*
 * Checks how contacts are named and sorted into colleagues, outsiders, bots and possible friends.
 * Two of the tables start from a complete set of arguments, over which each row lays its own
 * changes. Many rows expect undefined, the answer where the data can't settle the question or the
 * question has no meaning.
 */
import { describe, expect, test } from 'vitest'
import {
  contactDisplayName,
  contactRelation,
  contactSubtitle,
  isBotContact,
  memberCandidates,
  profileRelation,
  strangerKind,
} from './contacts.ts'

const orgs = [
  {
    id: 'o1',
    name: 'Acme',
    members: [
      { username: 'li', realName: '李雷' },
      { username: 'me', realName: '我' },
    ],
  },
]
/**
 * The second organisation comes without a member list, so someone not found, such as "zoe", may
 * still belong to it and can't be called an outsider.
 */
const partial = [...orgs, { id: 'o2', name: 'Bolt' }]
const mates = new Set(['li', 'me'])

test('a contact is called by the nearest name', () => {
  // An empty remark counts as none, so the real name is next, ahead of the nickname.
  expect(contactDisplayName('li', { remark: '', realName: '李雷', nickname: '雷' })).toBe('李雷')
  expect(contactDisplayName('li')).toBe('li')
  expect(contactSubtitle('li', '李雷', { deptName: '研发', jobTitle: '工程师' })).toBe('研发 · 工程师')
  expect(contactSubtitle('li', '李雷', { jobTitle: '工程师' })).toBe('工程师')
  expect(contactSubtitle('li', '李雷')).toBe('li')
  // The label already shows the account, so nothing is left to add.
  expect(contactSubtitle('li', 'li', {})).toBe('')
  expect(contactSubtitle('li', '李雷', { deptName: '研发', hasDouble: true })).toBe('li · 研发')
})

test('a bot is flagged, of that kind, or mine', () => {
  const myBots = new Set(['bot1'])
  // The name is normalised before the lookup, while the set must hold normalised names already.
  expect(isBotContact({ username: ' BOT1 ', myBots })).toBe(true)
  expect(isBotContact({ username: 'x', kind: 'bot', myBots })).toBe(true)
  expect(isBotContact({ username: 'x', flag: true, myBots })).toBe(true)
  expect(isBotContact({ username: 'x', myBots })).toBe(false)
})

describe('someone is', () => {
  const relation = { username: 'LI', me: 'me', orgs, mates }

  test.each([
    ['of my organisation', {}, 'internal'],
    ['an outsider', { username: 'zoe' }, 'external'],
    ['me', { username: 'Me' }, undefined],
    ['a bot', { isBot: true }, undefined],
    ['deleted', { username: '(已注销)' }, undefined],
    ['nobody', { username: ' ' }, undefined],
    ['unknown while members are missing', { username: 'zoe', orgs: partial }, undefined],
    ['no outsider to a person without organisation', { username: 'zoe', orgs: [] }, undefined],
  ])('%s', (_, change, expected) => expect(contactRelation({ ...relation, ...change })).toBe(expected))

  // A filled list of organisations makes someone internal whatever the viewer has; an empty one
  // makes an outsider only for a viewer with an organisation.
  test.each([
    [null, true, undefined],
    [{ self: true, orgs: [{}] }, true, undefined],
    [{ kind: 'bot' }, true, undefined],
    [{ orgs: [{}] }, false, 'internal'],
    [{ orgs: [] }, true, 'external'],
    [{}, false, undefined],
  ])('by the profile %j: %s', (profile, viewerHasOrg, expected) =>
    expect(profileRelation(profile, viewerHasOrg)).toBe(expected),
  )
})

describe('the other side of a chat is', () => {
  const chat = { peer: 'Zoe', me: 'me', friends: ['han'], orgs, mates }

  // Somebody's bot is settled before the directory is consulted, so a partial one doesn't matter
  // there. Blocking, my own bots and existing friends are ruled out earlier still.
  test.each([
    ['a possible friend', {}, 'friend'],
    ['someone’s bot', { peerIsBot: true, orgs: partial }, 'othersBot'],
    ['my bot', { peerIsBot: true, peerIsMyBot: true }, undefined],
    ['blocked', { blocked: true }, undefined],
    ['a friend', { friends: ['ZOE '] }, undefined],
    ['unknown without the list of friends', { friends: undefined }, undefined],
    ['a colleague', { peer: 'li' }, undefined],
    ['unknown without the directory', { orgs: undefined }, undefined],
    ['unknown with a part of it', { orgs: partial }, undefined],
    ['deleted', { peer: '(已注销)' }, undefined],
  ])('%s', (_, change, expected) => expect(strangerKind({ ...chat, ...change })).toBe(expected))
})

// "Me" is left out as myself, "Han" through the exclusion " HAN ", and the empty name is dropped;
// "li", both friend and colleague, stays once.
test('friends and colleagues can join a group, each once', () =>
  expect(memberCandidates('Me', ['Han', 'li', ''], orgs, [' HAN ', 'x'])).toEqual(['li']))
