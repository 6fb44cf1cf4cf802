/*
 * Runs a search over two groups of rows and checks which keys are left. Case doesn't count, and a
 * text value is matched as well as a label.
 */
import { expect, test } from 'vitest'
import { findEntries, type MeGroup } from './meEntries.ts'

const groups: MeGroup[] = [
  {
    title: 'Privacy',
    entries: [
      { key: 'location', label: 'Location settings', content: 'a row of its own' },
      { key: 'cache', label: 'Cache', value: '1.5 MB' },
    ],
  },
  { title: 'About', entries: [{ key: 'about', label: 'Updates', value: 'v3.2.0' }] },
]

// "own" stands just in a row's content, which isn't searched, so it finds nothing.
test.each([
  ['', ['location', 'cache', 'about']],
  ['UPDATES', ['about']],
  ['v3', ['about']],
  ['location', ['location']],
  ['own', []],
])('"%s" finds %j', (query, found) => {
  const left = findEntries(groups, query)
  expect(left.flatMap(({ entries }) => entries.map(({ key }) => key))).toEqual(found)
  expect(left.every(({ entries }) => entries.length > 0)).toBe(true)
})
