/*
 * Pins down how names are ranked against typed text, from the folding of the query through the
 * pinyin table to sorted lists. The expected numbers are ranks, where lower is better and
 * undefined means no match.
 */
import { expect, test } from 'vitest'
import { workTime } from '../testWorkTime.ts'
import { foldPinyinQuery, matchesNameQuery, rankNameMatch, sortByNameMatch } from './matchRank.ts'
import { pinyinTable } from './pinyinTable.ts'
import { pinyinTokensOf, readingsOf } from './readings.ts'

// Characters after the first may be skipped, so "zf" reads 张三丰 with rank 2, but "sf" starts at the
// second character and gets 3. "fs" fails because the order must hold, and "zhangsa" because a
// half-typed syllable needs the option.
test.each([
  ['张三丰', { 张三丰: 0, 张三: 1, zsf: 2, zf: 2, zhangsanfeng: 2, 'zhang san': 2, 张sf: 2, sf: 3, 三丰: 3 }],
  ['张三丰', { zhangsa: undefined, fs: undefined, a: undefined }],
  ['吕布', { lvb: 2, lub: 2, lüb: 2 }],
  ['abc', { ac: 2, b: 3, bc: 3, ca: undefined }],
  ['Zoë', { zoe: 0, Zoë: 0 }],
  ['重庆', { chongqing: 2, zhongqing: 2, qing: 3 }],
])('%s is found by %o', (name, ranks) => {
  for (const [query, rank] of Object.entries(ranks)) {
    expect([query, rankNameMatch({ names: [name] }, query)]).toEqual([query, rank])
  }
})

test('the last syllable may be half typed where that is allowed', () => {
  expect(rankNameMatch({ names: ['张三丰'] }, 'zhangsa', { allowFinalPinyinPartial: true })).toBe(2)
  // No syllable of 三 begins with "sx", and after "s" alone 丰 can't supply the "x".
  expect(rankNameMatch({ names: ['张三丰'] }, 'zhangsx', { allowFinalPinyinPartial: true })).toBeUndefined()
})

test('what is literal is found as it is written only', () => {
  const entry = { names: ['Lin', undefined], literal: ['产品部', ''] }
  expect(rankNameMatch(entry, '品部')).toBe(3)
  expect(rankNameMatch(entry, 'cpb')).toBeUndefined()
})

test('a list is sorted by how well its rows answer, and stays as it is without a query', () => {
  const rows = ['小王', '王三', '王', '李'].map((name) => ({ names: [name] }))
  const namesFor = (query: string) => sortByNameMatch(rows, query).map(({ names }) => names[0])
  expect(namesFor('王')).toEqual(['王', '王三', '小王'])
  // 王三 and 王 both have rank 2 and keep their order in the input; 李 doesn't answer and is left out.
  expect(namesFor('w')).toEqual(['王三', '王', '小王'])
  // Separators alone fold to an empty query, which counts as no search.
  expect(namesFor(' -·')).toEqual(['小王', '王三', '王', '李'])
})

test('a colleague is found by name, title and computer', () => {
  const mia = { name: '小满', title: '周报和文案', hostLabel: 'Mac Studio' }
  expect(['xm', 'xiaom', '文案', 'zb', 'macst', ''].filter((query) => !matchesNameQuery(mia, query))).toEqual(
    [],
  )
  // The computer's name is matched only as written, so its initials find nothing.
  expect(matchesNameQuery(mia, 'ms')).toBe(false)
})

test('folding twice changes nothing more', () => {
  for (const text of ['Lü Bu', 'ＡＢ·Ｃ', 'Ǖ', '“a”-b_c', "Xi'an"]) {
    expect(foldPinyinQuery(foldPinyinQuery(text))).toBe(foldPinyinQuery(text))
  }
  expect(foldPinyinQuery('ＡＢ·Ｃ')).toBe('abc')
})

test('the table reads characters beyond the basic plane and with several readings', () => {
  expect(pinyinTable.trim().split('\n').length).toBeGreaterThan(400)
  expect(readingsOf('行')).toEqual(['hang', 'heng', 'xing'])
  expect(readingsOf('𩽾')).toEqual(['an'])
  // The character comes first, then first letter and syllable for each reading; "nu" is added
  // last, for people who type "u" instead of "v".
  expect(pinyinTokensOf('女')).toEqual(['女', 'n', 'nv', 'r', 'ru', 'nu'])
  expect(readingsOf('a')).toEqual([])
})

test('a hostile name of a million letters is answered at once', () => {
  const started = workTime()
  // The final "!" rules out a match, so the whole name is scanned. Positions reached in the query
  // are kept without duplicates, which holds the work per character to the query's few positions.
  expect(rankNameMatch({ names: ['ab'.repeat(500_000)] }, 'aab!')).toBeUndefined()
  expect(workTime() - started).toBeLessThan(2000)
})
