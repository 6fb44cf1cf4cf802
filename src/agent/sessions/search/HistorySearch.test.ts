/*
 * Tests the search through older sessions, from matching on the phone to questions put to a
 * computer. The computer is a stub whose sessions.list is a spy, and its clock is moved by hand,
 * so the tests decide when a delayed question goes out and can count the questions. What a user
 * would see is read from the snapshot as the search's state followed by the ids it found.
 */
import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { readSessionRow } from '../rows/sessionListRow.ts'
import { row, testCodeHost } from '../testCodeHost.ts'
import { HistorySearch } from './HistorySearch.ts'
import { matchingSessions, mergeSearchRows, normalizeSessionQuery } from './matching.ts'

const rowOf = (...args: Parameters<typeof row>) => readSessionRow(row(...args))!

// Each case has one session, so the expected true or false turns into a length of 1 or 0.
test.each([
  ['spaces and capitals don’t count', 'my proj', { cwd: '/Users/ann/My Projects' }, true],
  ['nor does the kind of slash', 'code\\app', {}, true],
  ['the home folder isn’t searched', 'ann', {}, false],
  ['one without a title has its names', 'untitled', { title: ' ' }, true],
  ['its own title counts', 'untitled', {}, false],
  ['nothing finds all', ' ', {}, true],
])('%s', (_, query, more, isFound) =>
  expect(matchingSessions([rowOf('a', 0, more)], query)).toHaveLength(Number(isFound)),
)

// A lower number makes a newer row. The phone's "a" at 5 comes after "b" at 1; had the other copy
// at 0 counted, "a" would stand before it.
test('the phone’s copy of a row counts, pinned ones stand first, then the newest', () => {
  const local = [rowOf('a', 5, { title: 'mine' }), rowOf('p', 9, { pinnedAt: 1 })]
  const merged = mergeSearchRows(local, [rowOf('b', 1), rowOf('a', 0, { title: 'theirs' })])
  expect(merged.map(({ id, title }) => `${id} ${title}`)).toEqual(['p Title p', 'b Title b', 'a mine'])
  // The space goes before the cut to 200; the other way round 199 letters would be left.
  expect(normalizeSessionQuery(` ${'x'.repeat(250)}`)).toBe('x'.repeat(200))
})

function open(answer: (params: Record<string, unknown>) => unknown) {
  const ask = vi.fn(answer)
  const computer = testCodeHost({ 'sessions.list': ask })
  const history = new HistorySearch(computer.host)
  // Somebody has to be looking: a later test ends this subscription and begins another to start a
  // failed search anew.
  const turnAway = history.subscribe(() => {})
  const state = () => {
    const { search } = history.snapshot()
    return search && [search.state, ...search.rows.map(({ id }) => id)]
  }
  // 300 ms is enough for the wait after typing to pass and the question to go out.
  const type = async (query: string) => {
    history.begin(query)
    await computer.clock.advance(300)
  }
  return { ...computer, ask, history, state, turnAway, type }
}

// The 7 is no session and is dropped from the rows. A bare array marks a computer that ignores the
// query, so its row isn't shown as a find; an object without queryApplied counts as no answer.
test.each([
  ['a computer that searches', { queryApplied: true, sessions: [row('a'), 7] }, ['done', 'a']],
  ['one that is too old', [row('a')], ['legacy']],
  ['one that talks nonsense', { sessions: [] }, ['offline']],
  ['one that isn’t there', new Error('该电脑已离线'), ['offline']],
])('%s', async (_, reply, found) => {
  const { state, type } = open(() => {
    if (reply instanceof Error) throw reply
    return reply
  })
  await type('x')
  expect(state()).toEqual(found)
})

test('only what is still wanted is asked for, and a complete answer outlives a failure', async () => {
  const { ask, history, state, type, reach, clock } = open(({ query }) => ({
    queryApplied: true,
    sessions: [row(`${query}`)],
  }))
  // "a" is replaced after 100 ms, before its question has gone out, so the one call is for "ab".
  history.begin('a')
  await clock.advance(100)
  expect(state()).toEqual(['pending'])
  await type('ab')
  expect([ask.mock.calls, state()]).toEqual([[[{ limit: 200, query: 'ab' }]], ['done', 'ab']])

  // Losing and regaining the link asks a second time. That question fails, yet the rows of the
  // first answer stay.
  ask.mockRejectedValue(new Error('offline'))
  reach('no link')
  reach('there')
  await clock.advance(300)
  expect([ask.mock.calls.length, state()]).toEqual([2, ['done', 'ab']])
  // An empty query ends the search without a question, so the count stays at 2.
  await type('')
  expect([ask.mock.calls.length, state()]).toEqual([2, undefined])
})

test('a search that has failed begins anew when somebody looks again', async () => {
  const { ask, clock, history, state, turnAway, type } = open(() => ({
    queryApplied: true,
    sessions: [row('a')],
  }))
  // Just the first question fails; the next one gets the usual answer.
  ask.mockRejectedValueOnce(new Error('offline'))
  await type('x')
  expect(state()).toEqual(['offline'])
  turnAway()
  history.subscribe(() => {})
  await clock.advance(300)
  expect(state()).toEqual(['done', 'a'])
})

test('what is deleted during a search doesn’t come back with its answer', async () => {
  const { ask, history, state, type } = open(() => ({ queryApplied: true, sessions: [row('b')] }))
  let answer = (_: unknown) => {}
  // The promise hands its resolve function out at once, so the test can hold the answer back until
  // the deletion has happened.
  ask.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await type('title')
  // The question is already on its way here, and its answer still contains "a". The deletion has
  // to be remembered until then and applied to it.
  history.patch('a', 'deleted')
  answer({ queryApplied: true, sessions: [row('a'), row('b')] })
  await settled()
  expect(state()).toEqual(['done', 'b'])
})

test('older ones are added until there are none', async () => {
  const page = (first: number, count: number) =>
    Array.from({ length: count }, (_, at) => row(`x${first + at}`, first + at))
  // The second page repeats x199 and adds 30 more. 200 + 30 = 230 rows, and the state in front
  // makes 231, so the repeated one counts once.
  const { ask, history, state, type } = open(({ before }) => ({
    queryApplied: true,
    sessions: before ? [...page(199, 1), ...page(200, 30)] : page(0, 200),
  }))
  await type('title x')
  // The time of the last row on the first page, from which the older ones go on.
  const before = row('', 199).updatedAt
  await history.loadMore(before)
  expect(ask.mock.lastCall).toEqual([{ limit: 200, before, query: 'title x' }])
  expect([state()?.length, history.snapshot().search?.hasMore]).toEqual([231, false])
  // With hasMore false this must not ask again, so the spy stays at two calls.
  await history.loadMore(before)
  expect(ask).toHaveBeenCalledTimes(2)
})
