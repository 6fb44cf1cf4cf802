/*
 * Checks the list's logic without drawing anything: folder keys and labels, grouping, which groups
 * are open, and which part is visible. Four sample sessions, read through readSessionRow like real
 * ones, serve the later tests, so a change to them shifts several expectations at once. The
 * storage is kept in memory and can be read again by a second OpenGroups, as after a restart.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { row } from '../testCodeHost.ts'
import { homeRelativeLabel, sessionTimeLabel } from './labels.ts'
import { forcedGroups, hiddenRowCount, OpenGroups, openGroups } from './OpenGroups.ts'
import { groupSessionsByProject, projectGroupKey, shortestDistinctLabels } from './projectGroups.ts'
import { readSessionRow } from './sessionListRow.ts'
import { visibleGroups } from './visibleGroups.ts'

// A lone "/" would be trimmed to nothing and fall together with sessions that have no folder; its
// first character is kept for that reason.
test.each([
  ['C:\\Code\\App\\', 'c:/code/app'],
  ['/w/app//', '/w/app'],
  ['/', '/'],
  ['', ''],
])('the folder %s has the key %s', (path, key) => expect(projectGroupKey(path)).toBe(key))

// Both "app" folders clash at one part and grow to two, while "lib" stays short. Case is ignored
// in comparing but kept in the label. "/app" has no part left to add, so "C:\app" alone grows, and
// "/" has no parts and stands for itself.
test.each([
  [
    ['/a/x/app', '/b/y/app', '/c/z/lib'],
    ['x/app', 'y/app', 'lib'],
  ],
  [
    ['/x/App', '/y/app', ''],
    ['x/App', 'y/app', ''],
  ],
  [
    ['/app', 'C:\\app', '/'],
    ['app', 'C:/app', '/'],
  ],
])('%j are told apart as %j', (paths, labels) => expect(shortestDistinctLabels(paths)).toEqual(labels))

// "/rooted" begins like "/root", but a home folder must end at a slash or at the end of the path.
test.each([
  ['/Users/ann/code/app/', 'code/app'],
  ['C:\\Users\\ann\\code', 'code'],
  ['/home/bob', '~'],
  ['/rooted/x', '/rooted/x'],
])('%s reads %s', (path, label) => expect(homeRelativeLabel(path)).toBe(label))

test('a session of today shows its time, another one its day', () => {
  const now = new Date(2026, 11, 20, 12).getTime()
  const times = [new Date(2026, 11, 20, 9, 5), new Date(2026, 11, 19, 23, 59)]
  expect(times.map((time) => sessionTimeLabel(time.getTime(), now))).toEqual(['09:05', '12/19'])
})

test('a session that was pinned at no time is not pinned', () => {
  expect(readSessionRow(row('a', 0, { pinnedAt: 0 }))?.pinnedAt).toBeUndefined()
})

const folders = (...paths: string[]) => ({ projectWorkspace: { folders: paths.map((path) => ({ path })) } })
/**
 * The first session names its api folder in two spellings, which must give one group with the
 * session in it once. The third has no folder and lands under the empty key.
 */
const rows = [
  row('both', 0, folders('/w/api', '/w/web', '/w/API/')),
  row('web', 1, { cwd: '/w/web' }),
  row('none', 2, { cwd: '' }),
  row('pinned', 3, { cwd: '/w/web', pinnedAt: 7 }),
].map((one) => readSessionRow(one)!)

const group = (pinnedGroups = new Map<string, number>()) => groupSessionsByProject(rows, { pinnedGroups })

test('sessions stand under each of their folders, pinned groups first', () => {
  const drawn = (groups: ReturnType<typeof group>) =>
    groups.map(({ label, sessions }) => [label, ...sessions.map(({ id }) => id)].join(' '))
  // Within web the pinned session moves ahead and the other two keep their order. The last text
  // starts with a space because that group's label is empty.
  expect(drawn(group())).toEqual(['api both', 'web pinned both web', ' none'])
  const pinned = new Map([
    ['/w/web', 1],
    ['', 2],
  ])
  // The group pinned at 2 stands before the one pinned at 1, so the latest pin leads.
  expect(group(pinned).map(({ key }) => key)).toEqual(['', '/w/web', '/w/api'])
})

/**
 * Each OpenGroups made here shares one storage, so reopen shows what was really saved and not what
 * the first one holds in memory.
 */
function openList() {
  const storage = memoryKeyValue()
  const groups = new OpenGroups('ann', 'mac', storage)
  const openWith = (shown: { query?: string; opened?: { id: string } } = {}) => {
    const forced = forcedGroups({ query: '', groups: group(), rows, ...shown })
    return { forced, open: [...openGroups(groups.snapshot(), forced)] }
  }
  return { groups, openWith, reopen: () => new OpenGroups('ann', 'mac', storage).snapshot() }
}

test('what was opened stays open, within limits; what opened by itself is closed for now only', () => {
  const { groups, openWith, reopen } = openList()
  groups.toggle('/w/web', openWith().forced)
  expect([openWith().open, [...reopen().remembered]]).toEqual([['/w/web'], ['/w/web']])

  // A search opens all three groups by itself. Toggling api then closes it for this query alone:
  // the next query "xy" has three open again, and the storage still holds just web.
  const search = { query: 'x' }
  groups.toggle('/w/api', openWith(search).forced)
  expect(openWith(search).open).toEqual(['/w/web', ''])
  expect(openWith({ query: 'xy' }).open).toHaveLength(3)
  expect([...reopen().remembered]).toEqual(['/w/web'])

  groups.collapseAll()
  // The opened session lies in api and web, so both open although everything was collapsed.
  expect(openWith({ opened: { id: 'both' } }).open).toEqual(['/w/api', '/w/web'])
  // These are 201 keys against a limit of 200, so the oldest, g0, drops out.
  for (let n = 0; n <= 200; n++) groups.toggle(`g${n}`, openWith().forced)
  expect([reopen().remembered.size, reopen().remembered.has('g0')]).toEqual([200, false])
})

test('sessions in closed groups count as hidden once', () => {
  // Four different sessions lie in the list. "both" is in the closed web group as well, but shows
  // under api, which leaves three hidden.
  expect(hiddenRowCount(group(), new Set(['/w/api']))).toBe(3)
  expect(hiddenRowCount(group(), new Set(['/w/api', '/w/web', '']))).toBe(0)
})

// For the stretch 45 to 55, sessions of the second group begin at 20: (45 - 20) / 20 = 1.25 rounds
// down to 1, and (55 - 20) / 20 = 1.75 rounds up to 2. The first group's 10 lie before, and the
// last group's 10 + 20 + 5 = 35 behind. A stretch that starts above the list, at -50, is held to
// place 0.
test('only what lies in the stretch is drawn, and the rest keeps its room', () => {
  const heights = { head: 10, session: 20, gap: 5 }
  const open = new Set(['/w/web', ''])
  // Heads at 0, 10 and 85; the sessions of the second group from 20 to 80.
  const drawn = (top: number, bottom: number) => {
    const { visible, before, after } = visibleGroups(group(), open, heights, { top, bottom })
    return [before, ...visible.map(({ group: { key }, from, to }) => `${key} ${from}-${to}`), after]
  }
  expect(drawn(0, 200)).toEqual([0, '/w/api 0-0', '/w/web 0-3', ' 0-1', 0])
  expect(drawn(45, 55)).toEqual([10, '/w/web 1-2', 35])
  expect(drawn(-50, 5)).toEqual([0, '/w/api 0-0', 110])
})
