/*
 * Checks what a snapshot of the group's people says while the relay answers, fails or changes its
 * mind. Most tests put an answer in `relay.told` or a failure in `relay.problem`, then move the
 * clock or call `tell`, and read the snapshot. The last one calls `trayEntries` directly, handing
 * each result to the next call.
 */
import { expect, test } from 'vitest'
import { WorkbenchError } from '../api/workbenchRequest.ts'
import { discussionPresenceOf } from '../results/detail/discussionColleagues.ts'
import { spacesOf } from '../spaces/Spaces.ts'
import { testPeople } from './testPeople.ts'
import { trayEntries } from './trayEntries.ts'

test('a lost connection ends no work; an answer does', async () => {
  const { clock, people, relay, tell } = testPeople({
    workingIds: ['bot:b1', 'ann'],
    summaries: [{ id: 'c1', background: true }],
    runningResults: [
      { colleagueId: 'c1', resultId: 'r1' },
      { colleagueId: 'bot:b1', resultId: 'r1' },
      { colleagueId: 'c1', resultId: 'r1' },
    ],
    queuedResults: [{ resultId: 'wb-1' }, { resultId: 'wb-1' }],
    botActivities: [{ botId: 'b1', colleagueId: 'bot:b1', phase: 'tool' }],
  })
  await clock.advance(0)
  const { focus, members } = people.snapshot()
  expect(members.map(({ id }) => id)).toEqual(['c1', 'b1', 'ann'])
  // c1 counts through its background work and b1 through "bot:b1". ann is told as working as well,
  // but humans are never counted.
  expect([...focus.workingSavers]).toEqual(['agent:c1', 'b1'])
  // c1 was told twice for r1 and is listed once.
  expect([...focus.activeResultMap]).toEqual([['r1', ['c1', 'bot:b1']]])
  // Here repeats do count: two requests wait for the same result.
  expect([...focus.queuedCounts]).toEqual([['wb-1', 2]])
  expect([...focus.botActivities.keys()]).toEqual(['b1', 'bot:b1'])
  // The summary says that there is background work but not what, so c1 stays with an empty list.
  expect([...focus.background]).toEqual([['c1', []]])

  relay.problem = new Error('offline')
  await tell({ people: true })
  expect(people.snapshot()).toMatchObject({ status: 'error' })
  // The very same object, not just an equal one, so nothing that depends on it has to be drawn
  // again.
  expect(people.snapshot().focus).toBe(focus)
  expect(people.snapshot().members).toBe(members)

  relay.problem = undefined
  relay.told = {}
  await tell()
  expect(people.snapshot()).toMatchObject({ status: 'ready' })
  expect(people.snapshot().focus.workingSavers.size).toBe(0)
})

test('whoever is put out of the group sees nobody there any more', async () => {
  const { clock, people, relay, tell } = testPeople({ workingIds: ['c1'] })
  await clock.advance(0)
  // Unlike a lost connection, a 403 is an answer, so members and work are both emptied.
  relay.problem = new WorkbenchError('不在群里', 403)
  await tell({ people: true })
  expect(people.snapshot()).toMatchObject({ members: [], focus: { workingSavers: new Set() } })
})

test('is asked for often while somebody works, and only as long as anybody looks', async () => {
  const { activity, clock, relay, stop, workbench } = testPeople()
  await clock.advance(10_000)
  expect(activity).toHaveBeenCalledTimes(1)
  discussionPresenceOf(workbench).tell({ resultId: 'r1', activeIds: ['c1'], mentionedIds: [] })
  relay.told = { queuedResults: [{ resultId: 'r1' }] }
  await clock.advance(5000)
  // Two more calls within five seconds, where the ten seconds before brought just one.
  expect(activity).toHaveBeenCalledTimes(3)
  // The queued result is still told, so the next call comes after 2.5 seconds as before.
  discussionPresenceOf(workbench).leave('r1')
  await clock.advance(2500)
  expect(activity).toHaveBeenCalledTimes(4)
  stop()
  await clock.advance(10_000)
  expect(activity).toHaveBeenCalledTimes(4)
})

test('another space starts without the work of the one before', async () => {
  const { clock, people, relay, workbench } = testPeople({ workingIds: ['c1'] })
  await clock.advance(0)
  expect(people.snapshot().focus).toMatchObject({ isKnown: true })
  // With the relay offline, nothing about the new space can arrive, so what the snapshot shows
  // can't come from a fresh answer.
  relay.problem = new Error('offline')
  spacesOf(workbench).choose('s1')
  expect(people.snapshot().focus).toMatchObject({ isKnown: false, workingSavers: new Set() })
})

// Without `runningResults` the active ones are used, and only ids that begin with "bot:" are kept,
// so c1 on r1 drops out.
test('an older relay tells the work of bots alone', async () => {
  const { clock, people } = testPeople({
    activeResults: [
      { colleagueId: 'c1', resultId: 'r1' },
      { colleagueId: 'bot:b1', resultId: 'r2' },
    ],
  })
  await clock.advance(0)
  expect([...people.snapshot().focus.activeResultMap]).toEqual([['r2', ['bot:b1']]])
})

test('background work that ends leaves, and stays when it comes back in time', () => {
  const item = (id: string) => ({ id, kind: 'team', label: id, status: 'running' })
  const before = trayEntries([], [item('a'), item('b'), item('a')])
  const states = (entries: typeof before) => entries.map(({ item, leaving }) => [item.id, leaving])
  const after = trayEntries(before, [item('b')])
  expect(states(after)).toEqual([
    ['b', false],
    ['a', true],
    ['a', true],
  ])
  // With nothing changed, the same array comes back.
  expect(trayEntries(after, [item('b')])).toBe(after)
  // Only one "a" returns, so it takes the place of one leaving entry while the other goes on
  // leaving.
  expect(states(trayEntries(after, [item('a'), item('b')]))).toEqual([
    ['a', false],
    ['b', false],
    ['a', true],
  ])
})
