/*
 * Checks the filtering and counting of hub groups on two fixed groups, then the hub itself against
 * a faked sign-in whose answers the test chooses. The hub tests use a manual clock and a key-value
 * store in memory, so nothing carries over between them.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { RelayStatus } from '#relay/socket/RelayConnection.ts'
import { Listeners } from '#shared/Listeners.ts'
import { readHubGroup } from '../records/space.ts'
import { countSpaces, filterHubGroups, type HubFilter, summarizeWorkbenchGroups } from './hubGroups.ts'
import { WorkbenchHub, workbenchSummaryCache } from './WorkbenchHub.ts'

/**
 * The first group lists no workbenches and so gets a default space with the group's own figures.
 * The second has its tasks in one space and its running work in the other, which lets the filters
 * tell them apart.
 */
const groups = [
  readHubGroup({ conv: 'g:1', title: '徒步 Club', runningCount: 1, openTaskCount: 0, resultCount: 4 })!,
  readHubGroup({
    conv: 'g:2',
    title: '门店',
    runningCount: 2,
    openTaskCount: 3,
    workbenches: [
      { id: '', name: '默认工作台', openTaskCount: 3 },
      { id: 's', name: '周年庆', runningCount: 2 },
    ],
  })!,
]
const tr = (text: string) => text

test.each<[string, HubFilter, string[]]>([
  ['', 'all', ['g:1 ', 'g:2 ', 'g:2 s']],
  ['', 'running', ['g:1 ', 'g:2 s']],
  ['', 'tasks', ['g:2 ']],
  [' club', 'all', ['g:1 ']],
  ['默认', 'all', ['g:1 ', 'g:2 ']],
  ['门店', 'running', ['g:2 s']],
  ['周年', 'tasks', []],
])('searched for "%s", filtered by %s', (text, filter, found) => {
  const listed = filterHubGroups(groups, { text, filter }, tr)
  // The spaces read for the second group carry no conv here, hence the fallback; the default space
  // made for the first takes its conv from the group.
  expect(listed.flatMap(({ spaces }) => spaces.map(({ conv, id }) => `${conv || 'g:2'} ${id}`))).toEqual(
    found,
  )
})

test('a group without spaces counts as one', () => {
  // Spaces are 1 + 2, running work 1 + 2 and open tasks 0 + 3.
  const summary = { groupCount: 2, spaceCount: 3, runningCount: 3, openTaskCount: 3 }
  expect(summarizeWorkbenchGroups(groups)).toEqual(summary)
  // These count spaces, not work: two spaces have something running although three things run, and
  // one space holds all three tasks.
  expect([countSpaces(groups, 'running'), countSpaces(groups, 'tasks')]).toEqual([2, 1])
  expect(workbenchSummaryCache(JSON.stringify({ groupCount: 2, spaceCount: 3 }))).toMatchObject({
    runningCount: 0,
  })
  expect(['', '{', '{"groupCount":"2","spaceCount":3}'].map(workbenchSummaryCache)).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

test('groups that can’t be read aren’t taken for none', async () => {
  const signIn = { me: 'ann', isCurrent: () => true, ask: async () => ({ error: '不行', status: 500 }) }
  const hub = new WorkbenchHub(signIn as never, { clock: new ManualClock(), keyValue: memoryKeyValue() })
  await hub.refresh()
  expect(hub.snapshot()).toMatchObject({ isLoaded: false, error: '不行' })
})

test.each(['online', 'pending'] as const)(
  'groups that couldn’t be read are read once the relay is back (%s)',
  async (back) => {
    const status = new Listeners<[RelayStatus]>()
    const ctl = { onIm: () => () => {}, onImStatus: status.add }
    // Read anew at each ask, so changing it later decides what the second load gets.
    let answer: object = { error: '不行' }
    const signIn = { me: 'ann', isCurrent: () => true, ask: async () => answer, ctl }
    const hub = new WorkbenchHub(signIn as never, { clock: new ManualClock(), keyValue: memoryKeyValue() })
    // Subscribing is what starts the first load; the test never calls refresh itself.
    const stop = hub.subscribe(() => {})
    await settled()
    expect(hub.snapshot().error).toBe('不行')
    answer = { ok: { groups: [{ conv: 'g:1' }] } }
    status.tell(back)
    await settled()
    expect(hub.snapshot()).toMatchObject({ error: '', groups: [{ conv: 'g:1' }] })
    stop()
  },
)
