/*
 * Runs the name search from its smallest parts to whole lists: folding a query, finding its ranges
 * in a text, matching one contact or group, ordering the hits, and cutting a list at its index
 * letters. The real functions run together without mocks, so a change in how a query is folded or
 * how letters are assigned also shows in the tests of the lists above them. Rows are plain data
 * that the callbacks hand over as contacts, groups and messages.
 */
import { expect, test } from 'vitest'
import { alphabetIndexFor, groupByIndexKey, indexKeyOfName } from './alphabetIndex.ts'
import { type ContactFields, matchContact } from './matchContact.ts'
import { matchGroup, parseGroupMemberHits } from './matchGroup.ts'
import { highlightRanges, isSearchableQuery, matchRangesForQuery, normalizeImSearchQuery } from './query.ts'
import { buildSearchContacts, searchContacts, searchContactsAll } from './searchContacts.ts'

test('a query is compared without white space and capitals, and highlighted where it stands', () => {
  expect(normalizeImSearchQuery('  Zhang   San ')).toBe('zhang san')
  expect(matchRangesForQuery('Zhang San', 'zhangsan')).toEqual([[0, 9]])
  // The white space inside the query is dropped but the range counts it in the text: g stands at
  // 4, the space at 5 and S at 6, which gives 4 to 7.
  expect(matchRangesForQuery('Zhang San', 'g s')).toEqual([[4, 7]])
  // Positions are UTF-16 units, so the emoji takes 0 and 1 and the first hit starts at 2. The last
  // A has no x after it and stays outside.
  expect(matchRangesForQuery('😀aXaxA', 'ax')).toEqual([
    [2, 4],
    [4, 6],
  ])
  expect(isSearchableQuery('a'.repeat(64))).toBe(true)
  // One character over the limit of 64 finds nothing, although the text does contain the query.
  expect(matchRangesForQuery('a'.repeat(80), 'a'.repeat(65))).toEqual([])
})

test('ranges that overlap or end outside leave the text whole', () => {
  // A range includes its start and excludes its end, so 3 to 5 may reach the end of a text of
  // length 5.
  expect(
    highlightRanges('abcde', [
      [1, 2],
      [3, 5],
    ]).map(({ text, isHit }) => (isHit ? `[${text}]` : text)),
  ).toEqual(['a', '[b]', 'c', '[de]'])
  // Ranges that can't be applied aren't repaired: the text comes back as one piece without a hit.
  const whole = [{ text: 'abcde', isHit: false }]
  expect(
    highlightRanges('abcde', [
      [2, 4],
      [1, 3],
    ]),
  ).toEqual(whole)
  expect(highlightRanges('abcde', [[4, 6]])).toEqual(whole)
  expect(highlightRanges('', [])).toEqual([{ text: '', isHit: false }])
})

test.each([
  ['by the shown name', 'wang', { account: 'x', remark: 'Wang' }, { name: 'Wang', ranges: [[0, 4]] }],
  [
    'by another name, as it is written, before the shown one is read in pinyin',
    'wang',
    { account: 'wang01', remark: '老王' },
    { name: '老王', ranges: [], via: { field: 'account', text: 'wang01', ranges: [[0, 4]] } },
  ],
  ['by pinyin', 'lw', { account: 'x', remark: '老王' }, { name: '老王', ranges: [] }],
  [
    'by the pinyin of another name',
    'zhangs',
    { account: 'x', remark: 'Boss', nickname: '张三' },
    { name: 'Boss', ranges: [], via: { field: 'nickname', text: '张三', ranges: [] } },
  ],
  ['not at all', 'q', { account: 'x', remark: '老王' }, undefined],
])('a contact is found %s', (_, needle, fields, match) => {
  expect(matchContact(fields, needle)).toEqual(match)
})

test('a group is found by its title or its members, of whom the relay knows more', () => {
  // The user's own remark also contains 林, yet the user doesn't count as a member hit, hence a
  // total of 1.
  const group = {
    title: '徒步',
    at: 1,
    members: [
      { account: 'me', remark: '小林' },
      { account: 'lin', nickname: '林夏' },
    ],
  }
  expect(matchGroup(group, '林', 'me')).toEqual({
    name: '徒步',
    members: [{ key: 'lin', name: '林夏', ranges: [[0, 1]] }],
    memberTotal: 1,
  })
  // The fraction in memberTotal and the two unusable rows check the parser: 7.5 is read as 7, and
  // the good row survives beside them.
  const reply = {
    groups: [
      {
        conv: 'g:1',
        members: [{ account: 'me' }, { account: 'lin' }, { account: 'linda', name: 'Linda' }],
        memberTotal: 7.5,
      },
      { conv: '', members: [] },
      null,
    ],
  }
  const memberHits = parseGroupMemberHits(reply)?.get('g:1')
  // Linda isn't among the group's local members, so she can only come from the relay's hits; the
  // user is left out of these too.
  expect(matchGroup({ ...group, memberHits }, 'lin', 'me')).toMatchObject({
    members: [
      { key: 'lin', name: 'lin' },
      { key: 'linda', name: 'Linda' },
    ],
    memberTotal: 7,
  })
  // A title found by pinyin has an empty list of ranges, which differs from no list at all:
  // groupHits takes the presence of nameRanges as a hit by title.
  expect(matchGroup(group, 'tubu', 'me')).toMatchObject({ nameRanges: [], members: [] })
  expect(parseGroupMemberHits({})).toBeUndefined()
})

/**
 * The accounts serve as names too, and the result is undefined when no contact was found. The
 * callbacks for groups and messages are there for the types, since their lists are empty.
 */
const search = (names: readonly string[], query: string) =>
  searchContactsAll(
    {
      contacts: names.map((account) => ({ account })),
      contactOf: (row) => row,
      groups: [],
      groupOf: () => ({ title: '', at: 0, members: [] }),
      messages: [],
      messageOf: () => ({ at: 0, body: '' }),
      locale: 'zh-CN',
      me: 'Me',
    },
    query,
  ).contacts?.items.map(({ match }) => match.name)

test('contacts come by how well they answer, then by the alphabet; the user is none', () => {
  // The exact name comes first, then the one that starts with the query, then the others by
  // letter: A, L, M, Z. Under A the order isn't that of the input, where ali stands before 阿李.
  expect(search(['zoe li', '李四', 'ali', 'li', '阿李', 'lisa', 'me li', 'me'], 'li')).toEqual([
    'li',
    'lisa',
    '阿李',
    'ali',
    '李四',
    'me li',
    'zoe li',
  ])
  // The account is me and the user is Me, so capitals don't matter when the user is left out.
  expect(search(['me'], 'me')).toBeUndefined()
})

test('each kind shows its first hits and their number', () => {
  const result = searchContacts(
    {
      contacts: [],
      contactOf: () => ({ account: '' }),
      groups: [
        { title: 'x', members: [{ account: 'anna' }], at: 9 },
        { title: 'an old one', members: [], at: 1 },
        { title: 'b new one', members: [{ account: 'an' }], at: 5 },
        { title: 'an', members: [], at: 2 },
      ],
      groupOf: (group) => group,
      messages: [1, 3, 2].map((at) => ({ at, body: 'an' })),
      messageOf: (message) => message,
      locale: 'en',
      me: '',
    },
    'an',
  )
  expect(result.contacts).toBeUndefined()
  expect(result.groups).toMatchObject({ total: 4 })
  // Both hits by title precede x, although x is the newest. The group with the member an would be
  // fourth, so it counts in the total but isn't shown.
  expect(result.groups?.items.map(({ row }) => row.title)).toEqual(['an', 'an old one', 'x'])
  expect(result.messages?.items.map(({ row }) => row.at)).toEqual([3, 2, 1])
})

test('everybody is searched once', () => {
  const fieldsOf = (account: string): ContactFields => ({ account })
  const people = { friends: ['a', 'D', ''], orgMembers: ['b', 'A'], bots: ['C', 'c', 'd'] }
  // D is a friend and keeps that spelling, but is marked as a bot because d is in the list of
  // bots. C wins over c as the earlier spelling, and the empty account is dropped.
  expect(buildSearchContacts(people, fieldsOf)).toEqual([
    { account: 'a' },
    { account: 'D', bot: true },
    { account: 'b' },
    { account: 'C', bot: true },
  ])
})

test.each([
  ['zh-CN', { 阿远: 'A', 张三: 'Z', Émile: 'E', ßeta: 'S', ' lin': 'L', '7up': '#', かな: '#', '': '#' }],
  ['ja-JP', { かな: 'か', カナ: 'か', がく: 'か', Anna: 'A', Émile: 'A', 山田: '#' }],
  ['en', { 李: 'L', Øre: 'O', Żaneta: 'Z', '!': '#', '😀': '#' }],
  ['', { Anna: 'A' }],
])('under %s the names stand under their letters', (locale, names) => {
  const config = alphabetIndexFor(locale)
  // Each table is input and expectation at once: its keys are the names, its values the letters
  // they should get.
  expect(Object.fromEntries(Object.keys(names).map((name) => [name, indexKeyOfName(name, config)]))).toEqual(
    names,
  )
})

test('a list is cut at its letters, in their order', () => {
  // A missing name goes under #, which stands last, and there it comes before 7 although the input
  // has it at the end.
  const groups = groupByIndexKey(
    ['7', '张三', '李四', 'lee', '阿远', undefined],
    (name) => name,
    alphabetIndexFor('zh'),
  )
  expect(groups.map(({ key, items }) => [key, ...items])).toEqual([
    ['A', '阿远'],
    ['L', '李四', 'lee'],
    ['Z', '张三'],
    ['#', undefined, '7'],
  ])
})
