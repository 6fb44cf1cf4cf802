/*
 * Checks the two pure steps behind the directory: sorting colleagues into sections, and choosing
 * the rows to draw for a stretch of the scrolled list. No rendering is involved; rows are built by
 * a helper that uses the name as id and conversation too.
 */
import { expect, test } from 'vitest'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { HostPresence } from '#people/roster/hostPresence.ts'
import { type DirectoryRow, directorySections, drawnSections, isAway } from './sections.ts'

const row = (
  name: string,
  changes: Partial<AiColleague> = {},
  presence: HostPresence = 'online',
  activeAt = 0,
) =>
  ({
    colleague: {
      id: name,
      name,
      title: '',
      hostId: 'h',
      sessionId: name,
      createdAt: 0,
      updatedAt: 0,
      ...changes,
    },
    place: 'Mac',
    presence,
    activeAt,
    line: '',
  }) satisfies DirectoryRow

const asTheyAre = (row: DirectoryRow) => ({ activeAt: row.activeAt, isAway: isAway(row) })
const design = { id: 'g1', name: '设计', position: 0, updatedAt: 0 }

test('colleagues stand under their groups, pinned ones on top too, those away at the end', () => {
  // `away` has the latest activity, 90, and must still come last; `pinned` has none and must come
  // first. The group of `lost` isn't among those given, so it falls under "未分组".
  const rows = [
    row('away', { groupId: 'g1' }, 'offline', 90),
    row('old', { groupId: 'g1' }, 'online', 10),
    row('recent', { groupId: 'g1' }, 'online', 50),
    row('pinned', { groupId: 'g1', pinnedAt: 5 }),
    row('lost', { groupId: 'deleted' }, 'unknown'),
  ]
  const sections = directorySections(
    rows,
    [design, { ...design, id: 'g2', name: '空' }],
    asTheyAre,
    (text) => text,
  )
  // The second group has no colleagues and gets no section.
  expect(sections.map(({ label, rows }) => [label, ...rows.map(({ colleague }) => colleague.name)])).toEqual([
    ['置顶', 'pinned'],
    ['设计', 'pinned', 'recent', 'old', 'away'],
    ['未分组', 'lost'],
  ])
})

test('of thousands only those in sight are drawn, each in its place', () => {
  const many = (key: string, count: number) => ({
    key,
    label: key,
    rows: Array.from({ length: count }, (_, at) => row(`${key}${at}`)),
  })
  const sections = [many('a', 100), many('closed', 50), many('b', 1000)]
  // At 72 a row, the first 98 rows take 7056, so 7100 falls within `a98`.
  const drawn = drawnSections(sections, (key) => key === 'closed', { top: 7100, bottom: 7500 })
  // Heights count all rows of an open section, 100 × 72 = 7200 and 1000 × 72 = 72,000, while the
  // folded one keeps its place in the list with none.
  expect(
    drawn.map(({ drawn, from, height }) => [from, height, ...drawn.map(({ colleague }) => colleague.name)]),
  ).toEqual([
    [98, 7200, 'a98', 'a99'],
    [0, 0],
    [0, 72_000, 'b0', 'b1', 'b2'],
  ])
})
