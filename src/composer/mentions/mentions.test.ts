/*
 * Checks how a mention is written into a draft, whom a typed name finds, and which name a group
 * gets to read. The helpers build the names that one user knows and a small group; the tests pass
 * both through mentionRoster and mentionable, then into the shared matching functions. Often a
 * name goes full circle: it is picked or written first, then read back out of a message to see
 * that it still means the same account.
 */
import { expect, test } from 'vitest'
import { mentionCandidates } from '#markdown/mentions/mentionCandidates.ts'
import { peopleNames } from '#people/contacts/names.ts'
import { mentionedAccounts, mentionsAgent, mentionsForOthers } from '#shared/im/mentions.ts'
import { mentionInDraft } from './mentionInDraft.ts'
import { mentionable, mentionInGroup, mentionRoster } from './mentionPeople.ts'

// In the last case the "@" is taken off first, which leaves "好的 " with its space, so no second one
// is added.
test.each([
  ['', '@小满 '],
  ['好的', '好的 @小满 '],
  ['好的 ', '好的 @小满 '],
  ['@', '@小满 '],
  ['好的 @', '好的 @小满 '],
])('"%s" goes on with "%s"', (draft, written) => expect(mentionInDraft(draft, '小满')).toBe(written))

/** How people are called by a user who works at two firms. */
const firms = [
  {
    id: 'north',
    name: '南山咨询',
    members: [
      { username: 'me', realName: '叶知秋' },
      { username: 'emma', realName: 'Emma Clarke', primaryOrg: true },
      { username: 'wei', realName: '王伟' },
    ],
  },
  {
    id: 'south',
    name: '云杉连锁',
    members: [
      { username: 'me', realName: '小叶' },
      { username: 'emma', realName: '柯艾玛' },
      { username: 'mo', realName: '林默' },
    ],
  },
]
/**
 * Nicknames and remarks are keyed by account; the firms above are always part of it. Somebody in
 * neither firm, such as lin, has no real name.
 */
const namesWith = (nicknames: Record<string, string>, remarks: Record<string, string> = {}) =>
  peopleNames(
    { bots: [], nicknames: new Map(Object.entries(nicknames)), remarks: new Map(Object.entries(remarks)) },
    firms,
  )
/**
 * The AI colleague is in every such group, so a member with the nickname 小满 shares a name with it.
 */
const groupOf = (members: readonly string[], orgId = '') => ({
  orgId,
  members: members.map((username) => ({ username })),
  agents: [{ name: '小满', colleagueId: 'c1' }],
})

// The remark 夏夏 is the user's own name for lin, so it labels the entry, while the nickname 林夏 is
// what goes into the message.
test('members answer to remark, name and pinyin, and the right one is told by a name that all know', () => {
  const info = groupOf(['lin', 'ming', 'me'])
  const names = namesWith({ lin: '林夏', ming: '周明' }, { lin: '夏夏' })
  const found = (query: string) =>
    mentionCandidates(mentionRoster(info, names, query), 'me', query, names.displayNameOf)
  // One character, the full pinyin of the nickname, the start of the remark's pinyin, and the
  // account.
  for (const query of ['夏', 'linxia', 'xiax', 'lin']) {
    expect(found(query).map(({ username }) => username)).toEqual(['lin'])
    expect(found(query)[0]).toMatchObject({ label: '夏夏', insert: '林夏' })
    const text = `@${found(query)[0]!.insert} 在吗`
    // Read back with a roster made without the query, so the match can't come from an alias that
    // the search itself added.
    expect(mentionedAccounts(text, mentionable(mentionRoster(info, names)))).toEqual(['lin'])
  }
})

// lin and mo share the nickname 小林: mo is told apart by the real name from the group's firm, lin
// has none and falls back to the account. So does mia, whose nickname is also the AI's. gone isn't
// a member but is still named, as mentionInGroup adds the person itself. The remarks stay out of
// what is written.
test('whoever is mentioned in a group is told from others of the same name', () => {
  const names = namesWith(
    { lin: '小林', mo: '小林', mia: '小满', gone: '阿远' },
    { lin: '欠钱不还', gone: '前同事' },
  )
  const group = groupOf(['lin', 'mo', 'mia'], 'south')
  const mention = (username: string) => mentionInGroup(group, names, username)
  expect(['lin', 'mo', 'mia', 'gone'].map(mention)).toEqual(['lin', '林默', 'mia', '阿远'])
})

// Both become the username "agent:小满", so the mention needn't decide between them.
test('the name of two AI colleagues reaches an AI like that of one', () => {
  const group = {
    ...groupOf(['lin']),
    agents: ['c1', 'c2'].map((colleagueId) => ({ name: '小满', colleagueId })),
  }
  const people = mentionable(mentionRoster(group, namesWith({ lin: '小林' })))
  expect(['@小满 在吗', '@小林 在吗'].map((text) => mentionsAgent(text, people))).toEqual([true, false])
})

/**
 * The bot belongs to neither firm; its kind alone tells it from an outsider.
 */
const withBot = (group: ReturnType<typeof groupOf>) => ({
  ...group,
  members: [...group.members, { username: 'wiki', kind: 'bot' }],
})

// wei is only in the first firm, mo only in the second and lin in neither, which decides whether
// one firm holds the whole group. Where none does, the nickname 小鹿 is written.
test.each([
  ['a group of colleagues reads the real name', groupOf(['me', 'emma', 'wei']), 'Emma Clarke'],
  ['a bot among them is no stranger', withBot(groupOf(['me', 'emma', 'wei'])), 'Emma Clarke'],
  ['a firm’s group reads the one that its firm has', groupOf(['me', 'emma', 'mo'], 'south'), '柯艾玛'],
  ['a group with somebody from outside reads none', groupOf(['me', 'emma', 'lin']), '小鹿'],
  ['nor does one with colleagues from both firms', groupOf(['me', 'emma', 'wei', 'mo']), '小鹿'],
  ['nor one of a firm that the user isn’t in', groupOf(['me', 'emma'], 'east'), '小鹿'],
])('%s, and every name means her', (_, group, written) => {
  const names = namesWith({ emma: '小鹿' }, { emma: '艾玛同学' })
  const people = mentionable(mentionRoster(group, names))
  expect(mentionInGroup(group, names, 'emma')).toBe(written)
  // Either firm's real name and the remark find her, even in groups that don't get to read them.
  // For others the typed name is replaced by the one that this group reads.
  for (const typed of ['Emma Clarke', '柯艾玛', '艾玛同学']) {
    expect(mentionedAccounts(`@${typed} 在吗`, people)).toEqual(['emma'])
    expect(mentionsForOthers(`@${typed} 在吗`, people)).toBe(`@${written} 在吗`)
  }
  // "keaima" is pinyin for her name at the second firm. It finds her in the other groups too, yet
  // what gets inserted remains the name that suits the group.
  const [found] = mentionCandidates(
    mentionRoster(group, names, 'keaima'),
    'me',
    'keaima',
    names.displayNameOf,
  )
  expect(found).toMatchObject({ username: 'emma', insert: written })
})

// Without a group the person is compared with nobody else, so the nickname will do.
test('as long as nobody knows who is in a group, it reads no real name', () =>
  expect(mentionInGroup(undefined, namesWith({ emma: '小鹿' }), 'emma')).toBe('小鹿'))
