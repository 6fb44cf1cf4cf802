/*
 * Covers delegations below the user interface: reading rows, sorting them, wording their state,
 * remembering what was seen, and the store's polling and tracking. Store tests share one pattern:
 * set replies by path, subscribe so that polling starts, move the clock, then look at the snapshot
 * or the requests. Calling asked hands over the requests since its last call and empties the log.
 * The list goes by the empty path, a single delegation by its id, and a POST carries its method in
 * front.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { delegationStoreFor, mergeDelegationLookup } from './DelegationStore.ts'
import { normalizeDelegation, splitDelegations } from './delegation.ts'
import { delegationStateText, delegationView, elapsedText } from './delegationStatus.ts'
import { justFinished, notCleared, SeenDelegations } from './SeenDelegations.ts'
import { row, testStore } from './testDelegations.ts'

/**
 * Leaves texts untranslated, so labels can be compared as the status tables hold them.
 */
const tr = (text: string) => text
/**
 * Goes through the same normalizing as a reply from the relay. Unless fields say otherwise the
 * delegation is running.
 */
const read = (id: string, fields?: object) => normalizeDelegation(row(id, fields))
const hour = 3_600_000

// Values of the wrong kind fall back instead of throwing: the number 7 becomes "7", the unknown
// status becomes queued, the unknown outcome and the empty note are left out, and receipts of "x"
// count as 0.
test('a row of the relay is read with care', () => {
  expect(normalizeDelegation({ id: 7, status: 'lost', outcome: 'late', note: '', receipts: 'x' })).toEqual({
    id: '7',
    from: { hostId: '', sessionId: '', world: 'workspace' },
    fromLabel: '',
    colleagueId: '',
    colleagueName: '',
    colleagueTitle: '',
    toHostId: '',
    toSessionId: '',
    task: '',
    status: 'queued',
    receipts: 0,
    createdAt: 0,
    updatedAt: 0,
  })
  // An empty id is how the store recognises rows to drop.
  expect(normalizeDelegation(null).id).toBe('')
})

test('those at work come first, then the newest', () => {
  const rows = [
    read('old', { createdAt: 1 }),
    read('waits', { status: 'queued', createdAt: 9 }),
    read('new', { createdAt: 5 }),
    read('done', { status: 'done', updatedAt: 5 }),
    read('failed', { status: 'failed', updatedAt: 0, createdAt: 7 }),
  ]
  // The queued one comes last although it is the newest at 9. The failed one has no updatedAt, so
  // its createdAt of 7 stands in and puts it before the one done at 5.
  const { active, finished } = splitDelegations(rows)
  expect([active, finished].map((part) => part.map(({ id }) => id))).toEqual([
    ['new', 'old', 'waits'],
    ['failed', 'done'],
  ])
})

const found = (fields: object, stale = false) => ({
  state: 'found' as const,
  record: read('a', fields),
  stale,
})
const loading = { state: 'loading' } as const

// Columns are the card's delivery, what the store knows, then label, wire and reason. A known
// state beats the delivery unless it is queued, where the delivery still explains the wait.
// "constructor" must not reach an inherited property, and a stale running record loses its moving
// wire.
test.each([
  ['handed over just now', 'started', loading, '已派出', 'flying', /^$/],
  ['without an answer', 'unconfirmed', loading, '不确定送到没有', 'idle', /^命令发过去/],
  ['never sent', 'failed', loading, '失败', 'broken', /^这台电脑没能/],
  ['by an older computer', '', loading, '排队中', 'idle', /^$/],
  ['by a strange one', 'constructor', loading, '排队中', 'idle', /^$/],
  ['waiting', 'queued-busy', found({ status: 'queued' }), '排队中', 'idle', /^派发时对方正忙/],
  ['at work', 'queued-busy', found({}), '进行中', 'flying', /^$/],
  ['at work when last heard of', '', found({}, true), '进行中 · 状态暂时读不到', 'idle', /^$/],
  ['done', '', found({ status: 'done' }), '已完成', 'settled', /^$/],
  ['stopped', '', found({ status: 'failed', outcome: 'interrupted' }), '被中断', 'broken', /^$/],
  ['tidied away', '', { state: 'missing' }, '已归档', 'idle', /^记录已经清理掉了/],
  ['out of reach', '', { state: 'error' }, '暂时读不到状态', 'idle', /^连不上账号服务/],
] as const)('a delegation %s', (_, delivery, lookup, label, wire, reason) => {
  const view = delegationView(delivery, lookup, 5000)
  expect([delegationStateText(view, tr), view.wire]).toEqual([label, wire])
  expect(view.reason).toMatch(reason)
})

test('time goes on until the end, and stands still after it', () => {
  const elapsed = (fields: object, now: number) => elapsedText(delegationView('', found(fields), now))
  // The figures fit a start at 1000: 43000 gives 42 s, 1500 is under a second and says nothing,
  // and a clock before the start is held at zero.
  expect([elapsed({}, 43_000), elapsed({}, 1500), elapsed({}, 0)]).toEqual(['42s', undefined, undefined])
  // Ended at 186000, so 185 seconds remain however late it is asked.
  expect(elapsed({ status: 'done', updatedAt: 186_000 }, 9 * hour)).toBe('3m 5s')
})

test('what has ended is told until it is seen, and stays away once cleared', () => {
  const storage = memoryKeyValue({ 'tovra.ws.delegations.clearedIds': '["x", 3, ""]' })
  const seen = new SeenDelegations(storage)
  const rows = [read('a', { status: 'done' }), read('b', { status: 'failed', updatedAt: 3000 }), read('c')]
  const told = (now = 4000) => justFinished(rows, seen.snapshot(), now).map(({ id }) => id)
  expect(told()).toEqual(['a', 'b'])
  // For b, 7202500 less 3000 is 7199500, just inside the two hours of 7200000; a changed earlier
  // and has dropped out. The running c isn't told at all.
  expect(told(2 * hour + 2500)).toEqual(['b'])
  seen.see([rows[0]!])
  expect(told()).toEqual(['b'])
  seen.clear([rows[1]!])
  expect(told()).toEqual([])
  // A second instance on the same storage shows what was really written: the number and the empty
  // string are gone, and the newly cleared id stands first.
  const restarted = new SeenDelegations(storage).snapshot()
  expect(restarted).toEqual({ seenAt: 3000, clearedIds: ['b', 'x'] })
  expect(notCleared(rows, restarted).map(({ id }) => id)).toEqual(['a', 'c'])
})

const idsIn = ({ store }: ReturnType<typeof testStore>) => store.snapshot().rows.map(({ id }) => id)

test('the list is read while somebody looks, and again soon after a run', async () => {
  const test = testStore()
  const { asked, clock, replies, store, tellRun } = test
  replies[''] = { delegations: [row('a'), null, { task: 'nobody' }] }
  const stop = store.subscribe(() => {})
  // Polling starts in a timer of zero length, so nothing is read through it until the clock is
  // moved.
  await clock.advance(0)
  expect([asked(), idsIn(test)]).toEqual([[''], ['a']])
  // Two notices lead to one read, and that one waits until 3000 ms have passed since the last.
  tellRun()
  tellRun()
  await clock.advance(2999)
  expect(asked()).toEqual([])
  await clock.advance(1)
  expect(asked()).toEqual([''])
  const calmDown = store.hurry()
  await clock.advance(10_000)
  // One read at once, then one after 5 and one after 10 seconds.
  expect(asked()).toHaveLength(3)
  calmDown()
  await clock.advance(29_000)
  expect(asked()).toHaveLength(0)
  stop()
  tellRun()
  // With the last listener gone, neither notices nor the timer may cause a read.
  await clock.advance(hour)
  expect(asked()).toEqual([])
})

test('a failed read keeps what is known and says so until the next one', async () => {
  const { clock, replies, restoreLink, store } = testStore()
  replies[''] = { delegations: [row('a')] }
  store.subscribe(() => {})
  await clock.advance(0)
  replies[''] = { status: 502, error: 'down' }
  await clock.advance(30_000)
  // A row known before is still found, marked stale, while an id never heard of becomes an error
  // instead of loading for ever.
  expect(mergeDelegationLookup(store.snapshot(), 'a')).toMatchObject({ state: 'found', stale: true })
  expect(mergeDelegationLookup(store.snapshot(), 'b')).toEqual({ state: 'error' })
  replies[''] = { delegations: [row('a')] }
  restoreLink()
  // The restored link doesn't read at once: the failed read counts too, so the gap of 3000 ms runs
  // from its end.
  await clock.advance(3000)
  expect(store.snapshot().isStale).toBe(false)
})

test('what the list lacks is asked for by itself, until its end is known', async () => {
  const { asked, clock, replies, store } = testStore()
  const stateOf = (id: string) => mergeDelegationLookup(store.snapshot(), id).state
  Object.assign(replies, {
    done: { delegation: row('done', { status: 'done' }) },
    busy: { delegation: row('busy') },
    gone: { status: 404, error: 'delegation not found' },
    old: { status: 404, error: 'Not Found' },
    other: { delegation: row('another') },
  })
  const ids = ['done', 'busy', 'gone', 'old', 'other']
  store.subscribe(() => {})
  const releases = ids.map((id) => store.want(id))
  await clock.advance(0)
  // Five ids fit into one round of six, asked after the list and in the order they were wanted.
  expect(asked()).toEqual(['', ...ids])
  expect(ids.map(stateOf)).toEqual(['found', 'found', 'missing', 'error', 'error'])
  await clock.advance(30_000)
  // Those done or gone are settled and left alone; the running one and both errors are tried
  // again.
  expect(asked()).toEqual(['', 'busy', 'old', 'other'])
  for (const release of releases) release()
  // Its end is already known, so wanting it anew costs no request of its own.
  store.want('done')
  await clock.advance(30_000)
  expect(asked()).toEqual([''])
})

test('one that newer ones push off the list stays known', async () => {
  const { clock, replies, store } = testStore()
  replies[''] = { delegations: [row('a')] }
  store.subscribe(() => {})
  store.want('a')
  await clock.advance(0)
  const states: string[] = []
  store.subscribe(() => states.push(mergeDelegationLookup(store.snapshot(), 'a').state))
  Object.assign(replies, { '': { delegations: [row('b')] }, a: { delegation: row('a', { note: '快了' }) } })
  await clock.advance(30_000)
  // Two changes, the new list and then the single answer. The row moves to the singles in the same
  // change that takes it off the list, so a card doesn't flicker back to loading.
  expect(states).toEqual(['found', 'found'])
})

test('another relay has delegations of its own; a new token changes nothing', async () => {
  const test = testStore()
  const { changeRegion, clock, ctl, replies, store } = test
  replies[''] = { delegations: [row('a')] }
  store.subscribe(() => {})
  await clock.advance(0)

  let give = (_: object) => {}
  const late = new Promise<object>((resolve) => {
    give = resolve
  })
  replies[''] = late
  await clock.advance(30_000)
  // A fresh token for the same account and relay keeps the rows; the new region below empties them
  // at once.
  ctl.auth = { base: 'https://relay.example.org', token: 'second' }
  expect(idsIn(test)).toEqual(['a'])
  changeRegion('https://other.example.org')
  expect(idsIn(test)).toEqual([])
  replies[''] = { delegations: [row('theirs')] }
  // Answers the read begun for the former relay, whose rows must be discarded.
  give({ delegations: [row('late')] })
  await clock.advance(0)
  expect(idsIn(test)).toEqual(['theirs'])
})

test('whoever signs in next starts with none, and hears nothing of the last ones', async () => {
  const { ctl, replies } = testStore()
  const before = delegationStoreFor(ctl as never)
  let give = (_: object) => {}
  replies[''] = new Promise<object>((resolve) => {
    give = resolve
  })
  before.want('a')
  // Within one sign-in the same store is handed out again.
  expect(delegationStoreFor(ctl as never)).toBe(before)
  endGeneration()
  ctl.username = 'bert'
  const after = delegationStoreFor(ctl as never)
  give({ delegations: [row('a')] })
  // Lets the late answer run through its promises before looking.
  await new Promise((resolve) => setTimeout(resolve))
  expect([before, after].map((store) => store.snapshot().rows)).toEqual([[], []])
})

// A reply for another id counts as a refusal, just like the 409: the row stays running and the
// failure is marked.
test.each([
  ['ended', { delegation: row('a', { status: 'failed', outcome: 'interrupted' }) }, 'failed', false],
  ['refused', { status: 409, error: 'no' }, 'running', true],
  ['answered for another one', { delegation: row('b', { status: 'done' }) }, 'running', true],
])('tracking is %s', async (_, reply, status, hasFailed) => {
  const { asked, clock, ctl, replies, store } = testStore()
  Object.assign(replies, { '': { delegations: [row('a')] }, 'a/close-tracking': reply })
  store.subscribe(() => {})
  await clock.advance(0)
  asked()
  await store.closeTracking('a', async () => false)
  expect(asked()).toEqual([])
  const closing = store.closeTracking('a', async () => true)
  // The first call has set its closing mark before it waits, so this second one returns without
  // asking or posting.
  await store.closeTracking('a', async () => true)
  expect(store.snapshot().closing.has('a')).toBe(true)
  // A token renewed along the way is still the same sign-in, so the answer is taken.
  ctl.auth!.token = 'second'
  await closing
  expect(asked()).toEqual(['POST a/close-tracking'])
  const { rows, closing: left, notClosed } = store.snapshot()
  expect([rows[0]!.status, notClosed.has('a'), left.size]).toEqual([status, hasFailed, 0])
})

test.each([
  [
    'somebody else has signed in',
    ({ ctl }: ReturnType<typeof testStore>) => {
      ctl.username = 'bert'
    },
  ],
  [
    'it has ended by itself',
    async ({ clock, replies }: ReturnType<typeof testStore>) => {
      replies[''] = { delegations: [row('a', { status: 'done' })] }
      await clock.advance(30_000)
    },
  ],
])('tracking isn’t ended when %s before the user agrees', async (_, happen) => {
  const test = testStore()
  const { asked, clock, replies, store } = test
  replies[''] = { delegations: [row('a')] }
  store.subscribe(() => {})
  await clock.advance(0)
  // The change happens while the question is open, so the store has to check sign-in and status
  // again after the answer, not just before.
  await store.closeTracking('a', async () => {
    await happen(test)
    return true
  })
  expect(asked()).not.toContain('POST a/close-tracking')
})

test('a list that was read before tracking ended brings nothing back', async () => {
  const { clock, replies, store } = testStore()
  Object.assign(replies, {
    '': { delegations: [row('a')] },
    'a/close-tracking': { delegation: row('a', { status: 'done' }) },
  })
  store.subscribe(() => {})
  await clock.advance(0)
  let give = (_: object) => {}
  replies[''] = new Promise<object>((resolve) => {
    give = resolve
  })
  // Starts a poll that hangs, so its list dates from before the end of tracking.
  await clock.advance(30_000)
  await store.closeTracking('a', async () => true)
  // The late list still has a as running. Ending it has raised the store's count, so the whole
  // reply is dropped and the row stays done.
  give({ delegations: [row('a')] })
  await clock.advance(0)
  expect(store.snapshot().rows[0]!.status).toBe('done')
})
