/*
 * Checks which cells pass a filter and in what order rows come out, on plain values and small
 * rows, with a function that gives the cell of a row.
 */
import { describe, expect, test } from 'vitest'
import { filterSortRows, rowMatchesFilters } from './filterSort.ts'

/**
 * Cell, operator, value and whether the row passes. Texts that are numbers compare as such, so
 * '10' is greater than 9, but an empty cell isn't less than 1. 0 and false don't count as empty.
 */
const filterCases: [unknown, string, unknown, boolean][] = [
  [3, 'eq', '3', true],
  [true, 'eq', 'true', true],
  ['a', 'ne', 'b', true],
  ['Report', 'contains', 'PORT', true],
  [undefined, 'empty', undefined, true],
  ['  ', 'empty', undefined, true],
  [0, 'notempty', undefined, true],
  [false, 'notempty', undefined, true],
  ['10', 'gt', 9, true],
  ['x', 'gt', 1, false],
  ['', 'lt', 1, false],
  [true, 'gt', 0, true],
  [1, 'between', 0, true],
]
test.each(filterCases)('%j %s %j: %s', (cell, op, value, expected) =>
  expect(rowMatchesFilters([{ col: 'a', op, value }], () => cell)).toBe(expected),
)

test('a filter without a column lets nothing through', () => {
  expect(rowMatchesFilters([null], () => 1)).toBe(false)
  expect(rowMatchesFilters([{ op: 'notempty' } as never], () => 1)).toBe(false)
  expect(rowMatchesFilters([], () => 1)).toBe(true)
})

describe('sorting', () => {
  // The cells serve as the rows themselves, so the result shows the order directly.
  const sorted = (cells: unknown[], dir: 'asc' | 'desc') =>
    filterSortRows(cells, (cell) => cell, [], [{ col: 'a', dir }])

  test('numbers go by value, texts by pinyin, empty cells last either way', () => {
    expect(sorted(['10', '', '9'], 'asc')).toEqual(['9', '10', ''])
    expect(sorted(['10', '', '9'], 'desc')).toEqual(['10', '9', ''])
    // By pinyin these are Li, Wang and Zhang.
    expect(sorted(['张', '李', '王'], 'asc')).toEqual(['李', '王', '张'])
  })

  test('a later column decides among equals, then the order of before', () => {
    const rows = [
      { name: 'a', n: 1 },
      { name: 'b', n: 2 },
      { name: 'a', n: 3 },
      { name: 'c', n: 2 },
    ]
    const cellOf = (row: (typeof rows)[number], col: string) => row[col as 'name' | 'n']
    // The entry with the direction 'up' doesn't disturb the others: by name come a, a, b, c, and
    // between the two a's the higher `n` goes first, which gives 3, 1, 2, 2.
    const sorts = [
      { col: 'name', dir: 'up' } as never,
      { col: 'name', dir: 'asc' },
      { col: 'n', dir: 'desc' },
    ] as const
    expect(filterSortRows(rows, cellOf, [{ col: 'n', op: 'lt', value: 9 }], sorts).map(({ n }) => n)).toEqual(
      [3, 1, 2, 2],
    )
    expect(filterSortRows(rows, cellOf, [], [])).toEqual(rows)
  })
})
