/*
 * Drives HostSessions and SessionActions against a scripted computer with a hand-moved clock. The
 * first tests cover loading: the phone's copy, broken rows, older pages and what causes a reload.
 * The later ones cover changes, where an edit, a deletion or a sign-out meets answers that come
 * late, get lost or are refused. Requests don't start with open alone; a test subscribes through
 * listen, and often holds an answer back to fix the order of events.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { showToast } from '#ui/layers/toast.ts'
import { HistorySearch } from '../search/HistorySearch.ts'
import { row, testCodeHost } from '../testCodeHost.ts'
import { forgetSessionLists, HostSessions } from './HostSessions.ts'
import { SessionActions } from './SessionActions.ts'

vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

// Lists are remembered beyond one HostSessions, as the first test shows, so without this the rows
// of one test would appear in the next.
beforeEach(forgetSessionLists)

/**
 * rowsFrom(200, 3) gives s200, s201 and s202, each handing its number to row as well.
 */
const rowsFrom = (first: number, count: number) =>
  Array.from({ length: count }, (_, at) => row(`s${first + at}`, first + at))

function open(answers: Parameters<typeof testCodeHost>[0], copy?: unknown[]) {
  const computer = testCodeHost(answers, copy)
  const sessions = new HostSessions(computer.host)
  // Undefined means that no rows are known yet, which the tests keep apart from an empty list.
  const shown = () => sessions.snapshot().rows?.map(({ id }) => id)
  return { ...computer, sessions, shown, listen: () => sessions.subscribe(() => {}) }
}

test('what the phone has is there before the computer answers, and at once the next time', async () => {
  // Never answers, so whatever is shown can't have come from the computer.
  const answers = { 'sessions.list': vi.fn(() => new Promise(() => {})) }
  // The copy holds a null, a second "a" and a colleague's session "c"; none of these three may
  // show.
  const first = open(answers, [row('a'), null, row('b', 1), row('a'), row('c', 2, { colleagueId: 'x' })])
  first.listen()
  await settled()
  expect(first.shown()).toEqual(['a', 'b'])
  // "c" is hidden but still reported as known: three entries for two visible rows.
  expect(first.asked[0]?.[1]).toMatchObject({
    limit: 200,
    listSync: { known: [['a'], ['b'], ['c']].map(() => expect.any(Array)) },
  })
  // This second store gets no copy and no listener, so its rows are those the first one left in
  // memory.
  expect(open(answers).shown()).toEqual(['a', 'b'])
})

test('without a copy the computer is asked for all, and one broken row takes nobody along', async () => {
  const { listen, shown, asked, it, clock } = open({ 'sessions.list': () => [row('a'), 7, { title: 'x' }] })
  listen()
  await clock.advance(180)
  // With nothing known there is no listSync in the request. The number 7 and the row without an id
  // are dropped, and the copy is written without them too.
  expect([shown(), asked]).toEqual([['a'], [['sessions.list', { limit: 200 }]]])
  expect(it.copy).toEqual([row('a')])
})

test('a computer that answers nothing useful is said to, unless the phone has a copy', async () => {
  // A reply that isn't in the form of a list counts as a failure, not as an empty list.
  const failing = { 'sessions.list': () => ({ rows: 'none' }) }
  const without = open(failing)
  without.listen()
  await without.clock.advance(180)
  const { rows, error } = without.sessions.snapshot()
  expect([rows, error?.reason]).toEqual([undefined, 'Invalid sessions.list response'])
  const withCopy = open(failing, [row('a')])
  withCopy.listen()
  await settled()
  // With a copy on screen the same failure stays silent.
  expect([withCopy.shown(), withCopy.sessions.snapshot().error]).toEqual([['a'], undefined])
})

test('older pages come to the end, and a reload brings as many again', async () => {
  const all = rowsFrom(0, 500)
  // Answers like the computer: rows older than before, at most limit of them. Without before it
  // starts from the newest.
  const page = ({ limit, before = Number.POSITIVE_INFINITY }: Record<string, unknown>) =>
    all.filter(({ updatedAt }) => updatedAt < Number(before)).slice(0, Number(limit))
  const { sessions, shown, listen, asked, clock } = open({ 'sessions.list': page })
  listen()
  await clock.advance(180)
  await sessions.loadOlder()
  expect([shown()?.length, sessions.snapshot().hasMore]).toEqual([400, true])
  await sessions.reload()
  // Two pages are loaded, so the reload asks for 400 at once; asking for 200 would make the list
  // shrink under the user.
  expect(asked.at(-1)?.[1]).toMatchObject({ limit: 400 })
  await sessions.loadOlder()
  // The call before got the last 100 rows and ended hasMore, so this one sends nothing. That
  // leaves four requests: the first load, one older page, the reload and the last page.
  await sessions.loadOlder()
  expect([shown()?.length, sessions.snapshot().hasMore]).toEqual([500, false])
  expect(asked).toHaveLength(4)
  await sessions.reload()
  expect([shown()?.length, sessions.snapshot().hasMore]).toEqual([500, false])
})

test('older pages come, though a session is changed meanwhile', async () => {
  const all = rowsFrom(0, 300)
  const answers = {
    'sessions.list': vi.fn(({ before }: Record<string, unknown>): unknown =>
      before ? all.slice(200) : all.slice(0, 200),
    ),
  }
  const { sessions, shown, listen, clock } = open(answers)
  listen()
  await clock.advance(180)
  let answer = () => {}
  // Holds back just the next answer, the older page, until answer is called.
  answers['sessions.list'].mockReturnValueOnce(
    new Promise((resolve) => (answer = () => resolve(all.slice(200)))),
  )
  const loading = sessions.loadOlder()
  // The edit changes the rows while the page is on its way. Both must survive: 200 rows and 100
  // older ones, with the new title still on s3.
  await sessions.edit('s3', { title: '月报' }, Promise.resolve())
  answer()
  await loading
  expect([shown()?.length, sessions.snapshot().rows?.[3]?.title]).toEqual([300, '月报'])
})

test('it follows the computer: its coding sessions, and its return', async () => {
  const answers = { 'sessions.list': vi.fn(() => [row('a')]) }
  const { listen, notify, reach, clock } = open(answers)
  const stop = listen()
  await clock.advance(180)
  // Tells whether a cause led to another request within 100 ms.
  const reloads = async (cause: () => void) => {
    const before = answers['sessions.list'].mock.calls.length
    cause()
    await clock.advance(100)
    return answers['sessions.list'].mock.calls.length > before
  }
  // A notice about another world leaves the coding list alone; one that names no world reloads it.
  expect(await reloads(() => notify((it) => it.sessions?.({ world: 'workspace' })))).toBe(false)
  expect(await reloads(() => notify((it) => it.sessions?.({})))).toBe(true)
  // Losing the link asks nothing, only the return does.
  expect(await reloads(() => reach('no link'))).toBe(false)
  expect(await reloads(() => reach('there'))).toBe(true)
  stop()
  // After the last listener has gone, a notice that worked before has no effect.
  expect(await reloads(() => notify((it) => it.sessions?.({})))).toBe(false)
})

test('an answer that comes after the sign-out is nobody’s', async () => {
  let answer = (_: unknown) => {}
  const { listen, it, shown, clock } = open({
    'sessions.list': () => new Promise((resolve) => (answer = resolve)),
  })
  listen()
  await clock.advance(180)
  // The sign-out falls between request and answer. The late rows may neither be shown nor be
  // written to the phone's copy.
  it.isSignedIn = false
  answer([row('a')])
  await settled()
  expect([shown(), it.copy]).toEqual([undefined, undefined])
})

/**
 * The store, the search and the actions share one host, so an action meets the same answers, clock
 * and reach as the list it changes.
 */
function withActions(answers: Parameters<typeof testCodeHost>[0]) {
  const opened = open(answers)
  const history = new HistorySearch(opened.host)
  return { ...opened, actions: new SessionActions(opened.host, opened.sessions, history) }
}

test('a pin shows at once, holds while the list is read anew, and goes when the computer refuses', async () => {
  let settle = { agree: () => {}, refuse: () => {} }
  const list = [row('a'), row('b', 1)]
  const telling = () =>
    new Promise<void>((agree, reject) => {
      // Each call to the computer replaces settle, so it refers to the latest pin request.
      settle = { agree, refuse: () => reject(new Error('busy')) }
    })
  const { sessions, actions, listen, clock } = withActions({
    'sessions.list': () => list,
    'sessions.setPinned': telling,
  })
  listen()
  await clock.advance(180)
  const pinned = () => {
    const { rows, edits } = sessions.snapshot()
    // Edits are kept beside the rows and not in them, so the pinned state is the row with its edit
    // laid over it.
    return { ...rows?.[1], ...edits.get('b') }.pinnedAt !== undefined
  }
  const [, second] = sessions.snapshot().rows!
  const refused = actions.togglePin(second!)
  // The computer's list still has no pin at this point, so only the waiting edit can keep it
  // visible.
  await sessions.reload()
  expect(pinned()).toBe(true)
  settle.refuse()
  await expect(refused).rejects.toThrow('busy')
  // The refusal takes the edit away and the row's own state shows again.
  expect(pinned()).toBe(false)

  const agreed = actions.togglePin(second!)
  settle.agree()
  await agreed
  expect(pinned()).toBe(true)
})

test('of two changes in a row the second one shows, also while only the first one has arrived', async () => {
  const { sessions, listen, clock } = open({ 'sessions.list': () => [row('a')] })
  listen()
  await clock.advance(180)
  let arrive = () => {}
  // The first change is confirmed while the second is still open. Its arrival may clear only its
  // own edit, otherwise the older title would come back for a while.
  const first = sessions.edit('a', { title: '一' }, new Promise<void>((resolve) => (arrive = resolve)))
  const second = sessions.edit('a', { title: '二' }, new Promise(() => {}))
  arrive()
  await first
  expect(sessions.snapshot().edits.get('a')).toEqual({ title: '二' })
  // This promise never settles, so awaiting it would hang the test.
  void second
})

test('what waited for the user in a session goes with it, though the computer notes that late', async () => {
  const item = (id: string, sessionId: string, state: string) => ({ id, sessionId, state, revision: 2 })
  // "own" belongs to the deleted session but is still pending. "other" is interrupted already but
  // belongs to session b, so it must stay.
  let items = [item('own', 'a', 'pending'), item('other', 'b', 'interrupted')]
  const answer = vi.fn(({ id }) => {
    items = items.filter((one) => one.id !== id)
  })
  const { actions, clock, notify } = withActions({
    'sessions.list': () => [],
    'sessions.delete': () => {},
    'attention.list': () => ({ items }),
    'attention.answer': answer,
  })
  await actions.delete(row('a'))
  // The deletion is done, yet nothing is answered while the item is pending; the notice below,
  // with the state now interrupted, sets it off.
  expect(answer).not.toHaveBeenCalled()
  items = items.map((one) => ({ ...one, state: 'interrupted' }))
  notify(({ attention }) => attention?.({}))
  await vi.waitFor(() => expect(answer).toHaveBeenCalledExactlyOnceWith({ id: 'own', revision: 2 }))
  // Leaves time for further answers, to show that the other session's item isn't taken later
  // either.
  await clock.advance(10_000)
  expect(items).toMatchObject([{ id: 'other' }])
})

test('a session leaves the list when the computer has deleted it, whatever becomes of the copies', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const list = [row('a'), row('b', 1)]
  const answers = {
    'sessions.list': () => list,
    'sessions.delete': vi.fn(() => {
      // Removes everything from index 1 on, here just "b", so that later lists agree with the
      // deletion.
      list.splice(1)
    }),
  }
  const { actions, sessions, listen, shown, clock, reach, forgotten, it } = withActions(answers)
  const leave = listen()
  await clock.advance(180)
  // Offline, the deletion fails before any command is sent. As somebody is listening, the reason
  // goes into the snapshot and not into a toast.
  reach('away')
  await expect(actions.delete(row('b'))).rejects.toThrow('该电脑已离线')
  expect([shown(), sessions.snapshot().error]).toEqual([
    ['a', 'b'],
    { task: 'delete', session: 'b', reason: '该电脑已离线' },
  ])
  expect(answers['sessions.delete']).not.toHaveBeenCalled()
  expect(showToast).not.toHaveBeenCalled()

  reach('there')
  await clock.advance(100)
  // The reload on the computer's return doesn't wipe the message of the failed deletion.
  expect(sessions.snapshot().error?.reason).toBe('该电脑已离线')
  await actions.delete(row('b'))
  await settled()
  // One warning is logged, and the session is gone from the list and from the copy all the same.
  expect([shown(), it.copy?.length, forgotten, warn.mock.calls.length]).toEqual([['a'], 1, ['b'], 1])

  // Whoever has left the list hears of it once, by name, but not the next person.
  leave()
  // Nobody listens any more, so this failure becomes a toast that names the session by its title.
  reach('away')
  await expect(actions.delete(row('a'))).rejects.toThrow()
  reach('there')
  answers['sessions.delete'].mockImplementationOnce(() => {
    // The sign-in ends while the command is running. The failure that follows belongs to the
    // former user and may reach neither the snapshot nor a toast, hence only one toast in the end.
    endGeneration()
    throw new Error('已登出')
  })
  await expect(actions.delete(row('a'))).rejects.toThrow()
  expect(sessions.snapshot().error).toBeUndefined()
  expect(vi.mocked(showToast).mock.calls.map(([text]) => text)).toEqual(['Title a: 删除失败:该电脑已离线'])
})

test.each([
  ['has happened', true],
  ['has not', false],
])('a deletion whose answer got lost and that %s is told as it is', async (_, happens) => {
  const list = [row('a'), row('b', 1)]
  const { actions, sessions, listen, shown, clock, forgotten } = withActions({
    'sessions.list': () => [...list],
    'sessions.delete': () => {
      // The computer may have done the work before the answer gets lost; the error is the same in
      // both cases.
      if (happens) list.pop()
      throw new UnconfirmedError('电脑端无响应（可能离线）')
    },
  })
  listen()
  await clock.advance(180)
  const isDone = await actions.delete(row('b')).then(
    () => true,
    () => false,
  )
  // Only the list differs between the two cases, so it must be what decides. If "b" is missing
  // there, the deletion counts as done and its copies are forgotten; if not, the error is passed
  // on.
  expect([isDone, shown(), forgotten, sessions.snapshot().error?.reason]).toEqual(
    happens ? [true, ['a'], ['b'], undefined] : [false, ['a', 'b'], [], '电脑端无响应（可能离线）'],
  )
})

test('an answer from before a deletion doesn’t bring the session back', async () => {
  const list = [row('a'), row('b', 1)]
  const waiting: (() => void)[] = []
  const { actions, listen, shown, sessions, clock } = withActions({
    'sessions.list': () => {
      // Copied when asked, not when answered, so an answer released later still tells the state
      // from before the deletion.
      const told = [...list]
      return new Promise((resolve) => waiting.push(() => resolve(told)))
    },
    'sessions.delete': () => void list.splice(1),
  })
  listen()
  await clock.advance(180)
  waiting.shift()!()
  await settled()
  // Asked before the deletion and released after it: this answer still contains "b".
  void sessions.reload()
  await settled()
  await actions.delete(row('b'))
  waiting.shift()!()
  await settled()
  // One request is still unanswered, so "b" is absent because the old answer was kept from
  // restoring it, not because a fresh list has come.
  expect([shown(), waiting.length]).toEqual([['a'], 1])
})

test('a new title shows only once the computer has it; offline there is a word', async () => {
  const answers = {
    'sessions.list': () => [row('a')],
    'sessions.rename': ({ title }: Record<string, unknown>) => ({ title: `${title}!` }),
  }
  const { actions, sessions, listen, clock, reach } = withActions(answers)
  listen()
  await clock.advance(180)
  reach('away')
  // Being offline rejects with a request to reconnect first.
  await expect(actions.rename('a', 'New', { version: '3.2.0' })).rejects.toThrow('连上后再改名')
  reach('there')
  await actions.rename('a', 'New', { version: '3.2.0' })
  expect(sessions.snapshot().rows?.[0]?.title).toBe('New!')
})
