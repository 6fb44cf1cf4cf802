/*
 * Checks the lists behind the picker without rendering: how sections are built and searched, how
 * rows keep their places, and how recent recipients are stored. One input is built into `sections`
 * once, and several tests read it without changing it. Its data holds the awkward cases on
 * purpose: the user among friends and members, doubles, blanks, and a bot written in two ways.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { readConversations } from '#shared/im/conversations.ts'
import { forwardRecentsKey, noteForwardedTo, readForwardRecents, recentForwardItems } from './recents.ts'
import {
  buildRecipientSections,
  forwardDestination,
  isSectionOpen,
  organisationSections,
  type RecipientInput,
  type RecipientSection,
  type RecipientTarget,
  searchRecipients,
  targetsByKey,
} from './recipients.ts'
import { steadyOrder } from './steadyOrder.ts'

const names: Record<string, string> = { lin: '林夏', wang: '王五', zhou: '周明', helper: '日报' }
const nameOfUser = (account: string) => names[account] ?? account
const subtitleOf = (account: string) => `${account} · 店员`
const contactFieldsOf = (account: string) => ({ account, nickname: names[account] })
/**
 * The chat with `Helper` has a capital that the bot `helper` lacks, so the two meet only if
 * accounts are normalized before they are compared.
 */
const convs = readConversations([
  { id: 'g:source', kind: 'group', title: '设计组' },
  { id: 'g:team', kind: 'group', title: '产品周会', faces: ['me', 'wang'] },
  { id: 'd:lin', kind: 'direct', peer: 'lin' },
  { id: 'd:helper', kind: 'direct', peer: 'Helper' },
  { id: 'd:me', kind: 'direct', peer: 'me' },
  { id: 'p:1', kind: 'colleague-private', title: '小满' },
  { id: 's:me', kind: 'self', system: 'file-transfer' },
])!
/**
 * The user, the second `lin` and the blank must all fall out, which leaves two people.
 */
const members = ['zhou', 'me', 'lin', 'lin', '']
const input: RecipientInput = {
  convs,
  srcConv: 'g:source',
  me: 'me',
  friends: ['wang', 'lin', 'me'],
  orgs: organisationSections(
    [
      { id: '1', name: '青桐', members },
      { id: '2', name: '空', members: ['me'] },
    ],
    { locale: 'zh', me: 'me', nameOfUser, subtitleOf },
  ),
  bots: ['helper', 'other'],
  agents: [{ id: 'x', name: '小满', role: '周报', online: true }],
  assistants: [{ host: 'pc', name: '助理 · Mac', online: false }],
  // Lowercases the peer because `names` is keyed in lower case; `Helper` would otherwise find no
  // name.
  nameOfConv: (row) => row.title || nameOfUser(row.peer.toLowerCase()),
  nameOfUser,
  subtitleOf,
  groupNotes: new Map(),
  labels: {
    recent: 'recent',
    agents: 'agents',
    assistants: 'assistants',
    friends: 'friends',
    bots: 'bots',
    group: 'group',
    offline: 'offline',
    fileTransfer: 'files',
  },
}
const sections = buildRecipientSections(input)
const keysOf = (list: readonly RecipientSection[]) =>
  Object.fromEntries(list.map(({ items, key }) => [key, items.map((item) => item.key)]))

test('everybody is listed where they belong, but for the user, the source and bots with a chat', () => {
  // The source group, the chat with oneself and the private chat without a peer are missing from
  // recent. `org:2` had the user as its one member and vanishes as an empty section. `helper` has
  // a chat, so bots keeps `other` alone. In `org:1` 林夏 comes before 周明, by L and Z, though the
  // members came the other way round.
  expect(keysOf(sections)).toEqual({
    recent: ['c:g:team', 'c:d:lin', 'c:d:helper', 'c:s:me'],
    agents: ['a:x'],
    assistants: ['s:pc'],
    'org:1': ['u:lin', 'u:zhou'],
    friends: ['u:wang', 'u:lin'],
    bots: ['b:other'],
  })
  const targets = targetsByKey(sections)
  expect(targets.get('c:d:helper')).toMatchObject({ kind: 'bot', sub: 'bots' })
  expect(targets.get('s:pc')).toMatchObject({ sub: 'offline', ai: { host: 'pc' } })
  const destinations = ['c:g:team', 'c:d:lin', 'c:s:me', 'b:other'].map((key) =>
    forwardDestination(targets.get(key)!),
  )
  // Groups and the file chat are addressed by conversation, people and bots by account, even when
  // they were picked from a recent chat.
  expect(destinations).toEqual([{ conv: 'g:team' }, { to: 'lin' }, { conv: 's:me' }, { to: 'other' }])
})

// `linx` is no part of the account `lin` and matches through the sound of 林夏. `wang` finds the
// group by a member in its `faces`, and 周报 the agent by its role, which is its `searchAlias`.
test.each([
  ['linx', { recent: ['c:d:lin'], 'org:1': ['u:lin'], friends: ['u:lin'] }],
  ['wang', { recent: ['c:g:team'], friends: ['u:wang'] }],
  ['周报', { agents: ['a:x'] }],
  ['mac', { assistants: ['s:pc'] }],
  ['nobody', {}],
])('%s finds %o', (query, found) => {
  const hits = searchRecipients(sections, query, { contactFieldsOf, me: 'me' })
  expect(keysOf([...hits])).toEqual(found)
  // No section is named as open, so the collapsible ones count as open because of the query alone.
  expect(hits.every((section) => isSectionOpen(section, [], query))).toBe(true)
})

test('a message or a new name that comes meanwhile moves nobody under the finger', () => {
  // One function for both calls below, since it holds the places between them.
  const inPlace = steadyOrder()
  const section = (key: string, ...keys: string[]) => {
    const items = keys.map((key): RecipientTarget => ({ key, kind: 'contact', name: key }))
    return { key, title: key, collapsible: false, items }
  }
  // The first call fixes the places by section: b is 0 and a is 1 in `org`, the reverse in
  // `friends`.
  expect(keysOf(inPlace([section('org', 'b', 'a'), section('friends', 'a', 'b')]))).toEqual({
    org: ['b', 'a'],
    friends: ['a', 'b'],
  })
  // `new` comes first but gets place 2, behind a and b. Swapping the sections changes nothing, as
  // places are kept by section key.
  expect(keysOf(inPlace([section('friends', 'new', 'b', 'a'), section('org', 'a', 'b')]))).toEqual({
    friends: ['a', 'b', 'new'],
    org: ['b', 'a'],
  })
})

test('the last ones are remembered, newest first; whoever is gone is passed over', () => {
  const store = memoryKeyValue({ [forwardRecentsKey('me')]: '["A","B","D","E","F"]' })
  // B moves to the front instead of standing twice, and F falls off as the sixth of B, C, A, D, E,
  // F.
  noteForwardedTo('me', ['B', 'C'], store)
  expect(readForwardRecents('me', store)).toEqual(['B', 'C', 'A', 'D', 'E'])
  store.set(forwardRecentsKey('me'), '[1]')
  expect(readForwardRecents('me', store)).toEqual([])
  // `gone` has no target and is skipped, while the others keep their stored order.
  const shown = recentForwardItems(['u:lin', 'gone', 'a:x'], targetsByKey(sections))
  expect(shown.map(({ key }) => key)).toEqual(['u:lin', 'a:x'])
})
