/*
 * Checks how contacts become one flat list of lines, which slice of that list is drawn, and how
 * accounts are counted. The tests share one set of sources in which the user is 'Ann' while the
 * member is 'ann', so leaving the user out must not depend on case. What contactItems builds goes
 * on into lettersIn and itemTops, and the tops go into itemsWithin.
 */
import { expect, test } from 'vitest'
import { contactItems, contactTally, itemsWithin, itemTops, lettersIn } from './contactItems.ts'

const member = (username: string, realName: string) => ({ username, realName })
const orgs = [
  { id: 'a', name: '青桐', members: [member('zhou', '周敏'), member('ann', '安'), member('chen', '陈晨')] },
  { id: 'b', name: '空' },
]
const friends = [{ username: 'lin' }, { username: 'chen' }]
const displayNameOf = (account: string) => (account === 'lin' ? '阿林' : account)
const sources = { orgs, friends, displayNameOf, me: 'Ann', locale: 'zh', friendsTitle: '好友' }

test('everybody stands under a letter of each organisation, the user nowhere', () => {
  const items = contactItems(sources)
  const lines = items.map((item) => {
    if (item.kind === 'head') return `${item.title} ${item.count}`
    if (item.kind === 'letter') return item.letter
    return item.kind === 'member' ? item.member.realName : item.friend.username
  })
  // A is missing because 安 stood there alone and is the user, and 空 gets a head though it lists no
  // members.
  expect(lines).toEqual(['青桐 2', 'C', '陈晨', 'Z', '周敏', '空 0', '好友 2', 'lin', 'chen'])
  expect([...lettersIn(items)]).toEqual(['C', 'Z'])
  expect(new Set(items.map(({ key }) => key)).size).toBe(items.length)
})

test('whoever has no real name stands under the letter of what they are called here', () => {
  const members = [member('lin', ''), member('chen', '陈晨')]
  const lettersOf = (displayNameOf: (account: string) => string) => [
    ...lettersIn(contactItems({ ...sources, orgs: [{ id: 'a', name: '青桐', members }], displayNameOf })),
  ]
  // The members array is the same in both calls, so a changed display name alone has to move lin
  // from A to Z.
  expect(lettersOf(displayNameOf)).toEqual(['A', 'C'])
  expect(lettersOf(() => '周周')).toEqual(['C', 'Z'])
})

test('only what reaches into the stretch is drawn', () => {
  const tops = itemTops(contactItems(sources), { head: 40, letter: 30, row: 60 })
  expect(tops).toEqual([0, 40, 70, 130, 160, 220, 260, 300, 360, 420])
  // Item 1 ends exactly at 70 and is left out; item 4 begins at 160, before 165, so to is 5, one
  // past it.
  expect(itemsWithin(tops, { top: 70, bottom: 165 })).toEqual({ from: 2, to: 5 })
  expect(itemsWithin(tops, { top: -500, bottom: 10 })).toEqual({ from: 0, to: 1 })
  expect(itemsWithin(tops, { top: 9000, bottom: 9999 })).toEqual({ from: 9, to: 9 })
})

test('somebody who is friend and colleague counts as both', () => {
  const bots = [{ name: 'Wiki' }]
  expect(contactTally({ ...sources, bots, colleagues: [] })).toEqual({
    friends: 2,
    mates: 2,
    bots: 1,
    colleagues: 0,
  })
})
