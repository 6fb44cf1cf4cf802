/*
 * Checks how names after an "@" are found in a text, whom they mean, and which name is written so
 * that others understand it. Nearly all cases share one list of people whose names clash on
 * purpose.
 */
import { describe, expect, test } from 'vitest'
import {
  findMentions,
  mentionedAccounts,
  mentionNameFor,
  mentionsAgent,
  mentionsForOthers,
  personNames,
} from './mentions.ts'

/**
 * 李雷 is the real name of two people and so means neither; 小蓝 belongs to a person and an AI, and
 * the AI wins. The blank alias must not become a name.
 */
const people = [
  { username: 'Ann1', realName: 'Ann', nickname: '安' },
  { username: 'anna1', realName: 'Anna', aliases: ['小安', ' '] },
  { username: 'li1', realName: '李雷' },
  { username: 'li2', realName: '李雷', nickname: '雷雷' },
  { username: 'han', realName: '小蓝', nickname: 'Ann' },
  { username: 'agent:blue', realName: '小蓝' },
]

test.each([
  ['@Anna', ['anna1']],
  ['hi @ann. ok', ['ann1']],
  ['(@ANN)', ['ann1']],
  ['@ann.x @ann_x @ann-b', []],
  ['@小安你好', ['anna1']],
  ['me@ann x.@ann @@ann', []],
  ['@李雷', []],
  ['@li1 @雷雷 @li1', ['li1', 'li2']],
  ['@小蓝 看看', ['agent:blue']],
  ['@agent:blue', ['agent:blue']],
  ['@', []],
])('%j mentions %j', (text, accounts) => expect(mentionedAccounts(text, people)).toEqual(accounts))

test('a mention keeps its place and its writing', () =>
  expect(findMentions('a @ANNA!', people)).toEqual([{ start: 2, end: 7, username: 'anna1', name: 'ANNA' }]))

test('others read no name that only the user knows, and all else as it was written', () =>
  expect(mentionsForOthers('小安 @小安你好，@ANN @小蓝 @李雷 @小安.', people)).toBe(
    '小安 @Anna你好，@ANN @小蓝 @李雷 @Anna.',
  ))

// In the first link the path goes on after the name, so the mention lies inside the link and
// stays. The last two are rewritten to lin, the only name here that others know.
test('a link keeps a name that the user has for somebody, unless that only follows it', () => {
  const friends = [{ username: 'lin', aliases: ['Tom', '小林'] }]
  expect(mentionsForOthers('https://example.org/@tom/1 https://example.org/@小林 @Tom', friends)).toBe(
    'https://example.org/@tom/1 https://example.org/@lin @lin',
  )
})

test('only an AI among the mentioned counts as one', () => {
  expect(mentionsAgent('@小蓝', people)).toBe(true)
  expect(mentionsAgent('小蓝 @ann', people)).toBe(false)
})

describe('the name to insert', () => {
  // han falls back to the username, because 小蓝 means the AI and Ann is somebody's real name, which
  // beats a nickname.
  test.each([
    [0, 'Ann'],
    [3, '雷雷'],
    [2, 'li1'],
    [4, 'han'],
  ])('of person %d is %s', (at, name) => expect(mentionNameFor(people[at]!, people)).toBe(name))

  test('comes from all names of a person', () =>
    expect(personNames({ username: 'a', realName: ' ', nickname: ' b ', aliases: ['a', 'c'] })).toEqual([
      'b',
      'a',
      'c',
    ]))
})
