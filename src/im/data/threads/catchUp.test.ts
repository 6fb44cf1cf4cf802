import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { readConversations } from '#shared/im/conversations.ts'
import { readMessages } from '#shared/im/messages.ts'
import { CatchUpScheduler } from './CatchUpScheduler.ts'
import { type CatchUpResult, pullSince } from './pullSince.ts'
import { ReconnectCatchUp } from './ReconnectCatchUp.ts'
import { RowHintFetcher } from './RowHintFetcher.ts'
import { TestConversation } from './testConversation.ts'

let clock: ManualClock
// A fresh clock for each test keeps retries still waiting in one from running in the next.
beforeEach(() => {
  clock = new ManualClock()
})

const done = (cursor: number): CatchUpResult => ({ cursor, latest: cursor, complete: true, failed: false })
const failed: CatchUpResult = { cursor: 0, latest: 0, complete: false, failed: true }

/**
 * Eligibility is read from state at each call, so a test can switch it off between a failure and
 * its retry.
 */
function scheduler(run: () => Promise<CatchUpResult | undefined>) {
  const state = { isEligible: true, run: vi.fn(run) }
  const parts = { clock, run: state.run, isEligible: () => state.isEligible }
  return { state, catchUp: new CatchUpScheduler(parts) }
}

// The request for 7 starts a run; 8 and 9 arrive during it and share the second. As that reached
// 9, another request for 9 has nothing to wait for, while 10 needs a third run.
test('whoever asks during a run gets one more, all together', async () => {
  const { state, catchUp } = scheduler(async () => done(9))
  await Promise.all([7, 8, 9].map((seq) => catchUp.request('d:1', seq)))
  expect(state.run).toHaveBeenCalledTimes(2)
  expect(catchUp.request('d:1', 9)).toBeUndefined()
  await catchUp.request('d:1', 10)
  expect(state.run).toHaveBeenCalledTimes(3)
})

test('whoever asks while a run is being given up gets another one', async () => {
  let giveUp = () => {}
  const givenUp = new Promise<undefined>((resolve) => {
    giveUp = () => resolve(undefined)
  })
  // The first run takes the promise that ends in undefined, the second takes done(9). The second
  // request must not end with the run that was given up.
  const results = [givenUp, done(9)]
  const { state, catchUp } = scheduler(async () => results.shift())
  void catchUp.request('d:1')
  const asked = catchUp.request('d:1')
  giveUp()
  await asked
  expect(state.run).toHaveBeenCalledTimes(2)
})

// The waits double: 800, 1600 and 3200 ms. Nothing has run again at 799 ms, one more millisecond
// brings run 2, and after run 4 even a minute brings none. A new request is run 5, and its retry
// comes after 800 ms again, so the count of failures has started anew.
test('a failure is tried again three times, later each time, and then from the start', async () => {
  const { state, catchUp } = scheduler(async () => failed)
  const runs = async (ms: number) => {
    await clock.advance(ms)
    return state.run.mock.calls.length
  }
  await catchUp.request('d:1')
  expect([await runs(799), await runs(1), await runs(1600), await runs(3200), await runs(60_000)]).toEqual([
    1, 2, 3, 4, 4,
  ])
  await catchUp.request('d:1')
  expect(await runs(800)).toBe(6)
})

test('a message that an event told of is asked for until the relay shows it, though not for ever', async () => {
  let end = 9
  const { state, catchUp } = scheduler(async () => done(end))
  const runsAfter = async (ms: number) => {
    // Clearing the count first leaves out the run that the request itself made; only the repeated
    // ones are counted.
    state.run.mockClear()
    await clock.advance(ms)
    return state.run.mock.calls.length
  }
  await catchUp.request('d:1', 10)
  expect(await runsAfter(8000)).toBe(4)
  // Until now each run succeeded but ended at 9, short of the 10 asked for. With the end at 10 a
  // single further run is enough.
  end = 10
  expect(await runsAfter(60_000)).toBe(1)
  // Place 12 never appears, so the repeats stop after six. The request without a place that
  // follows is content with the end at 10 and no longer looks for 12.
  await catchUp.request('d:1', 12)
  expect(await runsAfter(60_000)).toBe(6)
  await catchUp.request('d:1')
  expect(await runsAfter(60_000)).toBe(0)
})

test('nothing is tried again while nobody looks, or after it was given up', async () => {
  const { state, catchUp } = scheduler(async () => failed)
  await catchUp.request('d:1')
  state.isEligible = false
  await clock.advance(10_000)
  expect(state.run).toHaveBeenCalledTimes(1)
  expect(catchUp.request('d:1')).toBeUndefined()
  state.isEligible = true
  await catchUp.request('d:1')
  // The second run has failed too and would be repeated within these ten seconds, but
  // invalidateAll drops that retry.
  catchUp.invalidateAll()
  await clock.advance(10_000)
  expect(state.run).toHaveBeenCalledTimes(2)
})

test('a long way is gone in stretches, however many it takes', async () => {
  const chat = new TestConversation()
  chat.postMany(21_000)
  const seen: number[] = []
  // The cursor outlives the single run, so each one goes on where the last stopped.
  let cursor = 100
  const fetchPage = async (since: number, limit: number) => {
    const { ok } = await chat.ask('GET', `/?since=${since}&limit=${limit}`)
    const messages = readMessages(ok!.messages)
    return { messages, count: messages.length, latest: ok!.latest }
  }
  const { state, catchUp } = scheduler(async () => {
    const apply = ({ rows }: { rows: readonly { seq: number }[] }) => seen.push(...rows.map(({ seq }) => seq))
    const result = await pullSince(cursor, { fetchPage, apply })
    cursor = result.cursor
    return result
  })
  await catchUp.request('g:1')
  await clock.advance(60_000)
  // Each place from 101 to 21000 must come once and in order. A run reads at most 10 pages of 200,
  // which is 2000 messages, so 20,900 take ten full runs and an eleventh for the last 900.
  expect(seen).toEqual(Array.from({ length: 20_900 }, (_, at) => at + 101))
  expect(state.run).toHaveBeenCalledTimes(11)
})

test.each([
  ['no answer', undefined],
  ['nothing new though there is more', { messages: [{ seq: 3 }], count: 1, latest: 9 }],
])('a page with %s is a failure', async (_, page) => {
  // In the second case place 3 lies before the cursor 5 and is filtered out, yet the count of 1
  // says that the page wasn't empty. Taking that for the end would hide what is missing up to 9.
  const fetchPage = async () => page as never
  expect(await pullSince(5, { fetchPage, apply: () => {} })).toMatchObject({ failed: true, cursor: 5 })
})

test('after an outage those that fell behind are caught up three at a time', async () => {
  const rows = readConversations(
    Array.from({ length: 9 }, (_, at) => ({ id: `d:${at}`, kind: 'direct', lastSeq: 10 })),
  )!
  // Chat 0 has nothing on the phone and chat 1 is at the end already, so seven of the nine are
  // pulled. The ?? matters: with || the 0 would become 5.
  const throughOf = (conv: string) => ({ 'd:0': 0, 'd:1': 10 })[conv] ?? 5
  let [running, most] = [0, 0]
  const pull = vi.fn(async (_: string) => {
    most = Math.max(most, ++running)
    await settled()
    running--
  })
  const refreshChats = vi.fn(async () => rows)
  const catchUp = new ReconnectCatchUp({ refreshConvs: refreshChats, localSeq: throughOf, pullConv: pull })
  // Two runs asked for at once make 2 refreshes and 14 pulls, still with no more than three pulls
  // at a time.
  await Promise.all([catchUp.run(), catchUp.run()])
  expect([most, pull.mock.calls.length, refreshChats.mock.calls.length]).toEqual([3, 14, 2])

  const running2 = catchUp.run()
  await settled()
  // Three pulls are under way by now. They count, but none follows them: 14 + 3 = 17.
  catchUp.giveUp()
  await running2
  expect(pull.mock.calls.length).toBe(17)
})

test('in a burst only the first chats are looked into', async () => {
  const fetched: string[] = []
  const hints = new RowHintFetcher(async (conv, seq) => {
    fetched.push(`${conv} ${seq}`)
    await settled()
    return true
  })
  const all = [1, 2, 3, 4].map((chat) => hints.hint(`d:${chat}`, 5))
  // Chat 1 is still being fetched, so 6 and 7 wait, and only the newer is fetched afterwards.
  // Chats 3 and 4 were turned away with false because two were under way; chat 4 gets its turn
  // once there is room.
  for (const seq of [6, 7]) void hints.hint('d:1', seq)
  expect(await Promise.all(all)).toEqual([true, true, false, false])
  await hints.hint('d:4', 5)
  expect(fetched).toEqual(['d:1 5', 'd:2 5', 'd:1 7', 'd:4 5'])
})
