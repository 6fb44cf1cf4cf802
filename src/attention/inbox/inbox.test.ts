/*
 * Tests the inbox from the copies it holds up to the announcements it makes, mostly through a real
 * `AttentionInboxStore` on top of a mocked adapter. `open` builds that pair, and a test then
 * changes the held items or the rows and makes the store notice through `hear` or `told`. Some
 * answers are held back or made to fail on purpose, to fix the order in which lists, records and
 * replies arrive. Stores and rooms that are left running are stopped after each test through
 * `stops`.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { AttentionItem } from '#shared/hosts/attentionItems.ts'
import { Listeners } from '#shared/Listeners.ts'
import { openRooms } from '#ui/rooms.ts'
import { AppAttentionAdapter } from './AppAttentionAdapter.ts'
import type { AttentionAdapter, AttentionRecord } from './AttentionAdapter.ts'
import { AttentionInboxStore } from './AttentionInboxStore.ts'
import { HeldItems } from './HeldItems.ts'
import { tellRequests, toldRequests } from './tellRequests.ts'

/**
 * A pending question at revision 1; tests name only what differs, so anything with a higher
 * revision is newer than this.
 */
const item = (changes: Partial<AttentionItem> = {}): AttentionItem => ({
  id: 'q',
  v: 1,
  revision: 1,
  kind: 'question',
  state: 'pending',
  at: 1,
  world: 'workspace',
  sessionId: 'workspace-main',
  runId: 'r',
  ...changes,
})

const stops: (() => void)[] = []
// `splice(0)` empties the list while handing it over, so no stop runs again after a later test.
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
})

/** Computers that hold requests and answer at once, unless a test has them do otherwise. */
function open(held: Record<string, AttentionItem[]>) {
  const records = new Listeners<[records: readonly AttentionRecord[]]>()
  const listeners = new Listeners()
  // The adapter returns this very array. A test therefore changes `online` or the length in place
  // and calls `told`, and the store finds the new state when it looks.
  const rows = Object.keys(held).map((id) => ({ id, name: id, online: true }))
  const hosts = {
    hosts: () => rows,
    onHosts: listeners.add,
    areAwaited: vi.fn(() => false),
    isGone: vi.fn((_: string) => false),
    list: vi.fn(async (host: string): Promise<unknown> => ({ items: held[host] })),
    get: vi.fn(async (host: string, id: string): Promise<unknown> => {
      // Looked up anew at each call, so replacing `held.mac` in the middle of a test changes the
      // next reply.
      const found = held[host]?.find((item) => item.id === id)
      // The question comes along even with an item that has ended, so a test expecting `question:
      // undefined` shows that the store leaves it out.
      return { item: found, request: { question: '哪个？', options: [{ value: 'a' }] } }
    }),
    answer: vi.fn(async (): Promise<unknown> => ({ accepted: true })),
    takeover: async () => ({}),
    watch: () => () => {},
    onMetadata: records.add,
    onResume: () => () => {},
    claimHost: () => false,
    onOpenRequest: vi.fn<AttentionAdapter['onOpenRequest']>(async () => true),
  } satisfies AttentionAdapter
  const store = new AttentionInboxStore(hosts)
  stops.push(store.start())
  const states = () => store.snapshot().entries.map(({ item }) => `${item.id} ${item.state}`)
  const hear = (host: string, item: AttentionItem) => records.tell([{ host, item }])
  // Waits until the first list of each computer has been read, so that a mock set afterwards meets
  // a later call.
  const settled = () =>
    vi.waitFor(() => expect(store.snapshot().hosts.every(({ isRead }) => isRead)).toBe(true))
  const now = () => store.snapshot().opened
  return { store, hosts, rows, held, hear, states, settled, now, told: () => listeners.tell() }
}

describe('the newest copy of a request', () => {
  // Each case begins with revision 2, resolved, and lets one thing happen. A pending revision 9
  // changes nothing, nor does the older revision 1, while the cancelled revision 3 replaces it.
  test.each<[string, (items: HeldItems) => void, string | undefined]>([
    ['a settled one never waits again', (items) => items.hear('h', item({ revision: 9 })), 'resolved'],
    ['an older one that was asked for is no news', (items) => items.take('h', item()), 'resolved'],
    ['a newer one is', (items) => items.hear('h', item({ revision: 3, state: 'cancelled' })), 'cancelled'],
    [
      'one that its host no longer lists stays when it is settled',
      (items) => items.takeList('h', items.beginList('h'), []),
      'resolved',
    ],
  ])('%s', (_, happen, state) => {
    const items = new HeldItems()
    items.hear('h', item({ revision: 2, state: 'resolved', label: '周报' }))
    happen(items)
    // The later copies have no label, so finding it here also shows that a newer copy keeps the
    // label known before.
    expect(items.get('h', 'q')).toMatchObject({ state, label: '周报' })
  })

  test('a pending one goes with the list, an interrupted one comes back only with news', () => {
    const items = new HeldItems()
    const interrupted = item({ id: 'i', state: 'interrupted', revision: 2 })
    // `beginList` and `takeList` run in one go, so nothing can be heard between asking and
    // answering.
    const list = (...listed: AttentionItem[]) => items.takeList('h', items.beginList('h'), listed)
    list(item(), interrupted)
    list()
    expect(items.all()).toEqual([])
    // The same revision 2 that went with the empty list is refused, whether listed or heard; only
    // revision 3 below brings it back.
    list(interrupted)
    items.hear('h', interrupted)
    expect(items.all()).toEqual([])
    items.hear('h', { ...interrupted, revision: 3 })
    expect(items.all()).toHaveLength(1)
  })
})

test('a list that was asked for before a record came is read again', async () => {
  const { hosts, held, hear, states, settled } = open({ mac: [item()] })
  await settled()
  let answer = (_: unknown) => {}
  // Holds the next list open until the test calls `answer`, so that both records arrive while it
  // is under way.
  hosts.list.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  const news = ['new', 'late'].map((id) => item({ id, revision: 1 }))
  for (const record of news) hear('mac', record)
  held.mac!.push(...news)
  // This reply is from before the news and names neither new item. Taken as the last word, it
  // would remove both.
  answer({ items: [item()] })
  // One call at the start, the one held open, and one more because its answer was outdated.
  await vi.waitFor(() => expect(hosts.list).toHaveBeenCalledTimes(3))
  expect(states()).toEqual(['q pending', 'new pending', 'late pending'])
})

test('a computer that fails or knows no inbox takes nothing from the others', async () => {
  const { store, hosts, held } = open({ mac: [item()], old: [], broken: [] })
  // Three kinds of reply: an unknown method removes the computer's row, another error stays on its
  // row, and the `null` in a good list is skipped without losing the item beside it.
  hosts.list.mockImplementation(async (host) => {
    if (host === 'old') throw new Error('Unknown method: attention.list')
    if (host === 'broken') throw new Error('磁盘满了')
    return { items: [null, ...held.mac!] }
  })
  await store.refresh()
  const { hosts: rows, entries } = store.snapshot()
  expect(rows.map(({ id, error }) => [id, error])).toEqual([
    ['mac', undefined],
    ['broken', '磁盘满了'],
  ])
  expect(entries).toHaveLength(1)
})

describe('an open request', () => {
  // Returns only when the question has been read, so a `Once` mock for `get` set by a test applies
  // to the read after the answer, not to the first one.
  const opened = async () => {
    const shown = open({ mac: [item()] })
    await shown.settled()
    shown.store.openRequest('mac', 'q')
    await vi.waitFor(() => expect(shown.store.snapshot().opened?.question).toBeDefined())
    return shown
  }

  test('is answered with the revision that was drawn, once', async () => {
    const { store, hosts, now } = await opened()
    const drawn = now()!.item!
    // Both calls start before either has been answered, as with a double tap. The second resolves
    // to false and never reaches the computer.
    const answers = [1, 2].map(() => store.answer(drawn, { answer: { selected: ['a'] } }))
    expect(await Promise.all(answers)).toEqual([true, false])
    expect(hosts.answer.mock.calls).toEqual([['mac', { id: 'q', revision: 1, answer: { selected: ['a'] } }]])
  })

  test('tells that another device was faster, and then that it has ended', async () => {
    const { store, hosts, held, now } = await opened()
    hosts.answer.mockResolvedValueOnce({ accepted: false })
    // The computer already holds revision 2 when it turns the answer down, so the read that
    // follows finds the request resolved.
    held.mac = [item({ revision: 2, state: 'resolved' })]
    expect(await store.answer(now()!.item!, { answer: { selected: ['a'] } })).toBe(false)
    expect(now()?.answerError).toContain('已由另一端处理')
    await vi.waitFor(() => expect(now()).toMatchObject({ item: { state: 'resolved' }, question: undefined }))
  })

  test('tells of no trouble once an answer that got lost turns out to have arrived', async () => {
    const { store, hosts, held, now } = await opened()
    // The answer fails on the way back although the request is resolved at its computer. Reading
    // it again settles that, and the error must go.
    hosts.answer.mockRejectedValueOnce(new Error('电脑端无响应（可能离线）'))
    held.mac = [item({ revision: 2, state: 'resolved' })]
    await store.answer(now()!.item!, { answer: { selected: ['a'] } })
    await vi.waitFor(() => expect(now()).toMatchObject({ item: { state: 'resolved' }, isRead: true }))
    expect(now()?.answerError).toBeUndefined()
  })

  test('stays as it is while the computer is out of reach', async () => {
    const { store, hosts, now } = await opened()
    // Every further read fails, yet what was drawn stays: losing the connection must not replace a
    // readable question with an error.
    hosts.get.mockRejectedValue(new Error('连接已断开'))
    await store.refresh()
    expect(now()).toMatchObject({ isRead: true, question: { question: '哪个？' } })
    expect(now()?.readError).toBeUndefined()
  })

  test('says no longer that its computer is away once that is back', async () => {
    const { store, hosts, rows, told, now } = await opened()
    // The order matters: the computer goes offline, the answer fails for that reason, and the
    // error disappears with the news that the computer is back, without another answer.
    rows[0]!.online = false
    told()
    hosts.answer.mockRejectedValueOnce(new Error('该电脑已离线'))
    await store.answer(now()!.item!, { answer: { selected: ['a'] } })
    expect(now()?.answerError).toBe('该电脑已离线')
    rows[0]!.online = true
    told()
    expect(now()?.answerError).toBeUndefined()
  })

  test('has its conversation behind it, unless something that is under way would have to end for that', async () => {
    const { store, hosts } = await opened()
    expect(hosts.onOpenRequest).toHaveBeenCalledOnce()
    store.sheet.clear()
    const office = { room: 'office' } as const
    openRooms.open(office)
    // This room refuses to be left, like one with work under way. Opening the request again must
    // then still read it but leave the conversation alone, so the count stays at one.
    openRooms.visitOf(office).ask(() => false)
    // The rooms are shared by the whole module, so they are closed afterwards to keep the refusal
    // out of later tests.
    stops.push(openRooms.closeAll)
    store.openRequest('mac', 'q')
    await vi.waitFor(() => expect(store.snapshot().opened?.isRead).toBe(true))
    expect(hosts.onOpenRequest).toHaveBeenCalledOnce()
  })

  test('is left with the inbox, whose conversation opens no more then', async () => {
    const { store, hosts, now } = await opened()
    // The promise never settles, so the conversation is still being opened when the inbox closes.
    hosts.onOpenRequest.mockReturnValueOnce(new Promise(() => {}))
    void store.showConversation()
    // The third argument is a function that the adapter can ask later. It has to turn false on
    // closing, or a slow conversation would still open after the user has left.
    const [, , isWanted] = hosts.onOpenRequest.mock.lastCall!
    expect(isWanted()).toBe(true)
    store.sheet.snapshot().now?.close()
    expect([now(), isWanted()]).toEqual([undefined, false])
  })

  test('ends at once when a record says so', async () => {
    const { hear, now } = await opened()
    hear('mac', item({ revision: 2, state: 'cancelled' }))
    // Checked without waiting: the record has to take effect within the call that tells it.
    expect(now()).toMatchObject({ item: { state: 'cancelled' }, question: undefined })
  })

  test('takes no second answer until its end is known, even over a line that was cut', async () => {
    const { store, hosts, now } = await opened()
    let fail = () => {}
    // Keeps the read after the accepted answer open, so the request's end isn't known yet when the
    // second answer comes.
    hosts.get.mockImplementationOnce(
      () => new Promise((_, reject) => (fail = () => reject(new Error('连接已断开')))),
    )
    const drawn = now()!.item!
    // The first answer is accepted; the second is refused here, while the end is unknown. Even
    // when the read then fails, the question doesn't return, and the computer has been asked only
    // once.
    expect(await store.answer(drawn, { answer: { selected: ['a'] } })).toBe(true)
    expect(await store.answer(drawn, { answer: { selected: ['a'] } })).toBe(false)
    fail()
    await vi.waitFor(() => expect(now()).toMatchObject({ isSending: false, question: undefined }))
    expect(hosts.answer).toHaveBeenCalledOnce()
  })

  test('may belong to a computer that turns up later, or never', async () => {
    const { store, hosts, rows, told, now } = open({ mac: [item()] })
    // Takes the row out of the shared array, so the computer is unknown but still awaited.
    const [mac] = rows.splice(0)
    hosts.areAwaited.mockReturnValue(true)
    store.openRequest('mac', 'q')
    store.openRequest('mac', 'q')
    // Opened twice and still not read: asking a computer that hasn't turned up would only give an
    // error.
    expect([now(), hosts.get.mock.calls]).toEqual([
      { host: 'mac', id: 'q', isRead: false, isAwaited: true },
      [],
    ])
    rows.push(mac!)
    told()
    await vi.waitFor(() => expect(now()?.question).toBeDefined())
    store.openRequest('gone', 'q')
    // Nobody waits for computers any longer and this one has no row, so the request closes and
    // leaves a failed outcome.
    hosts.areAwaited.mockReturnValue(false)
    told()
    expect([now(), store.snapshot().outcome?.hasFailed]).toEqual([undefined, true])
  })

  test('is read once it is known whether its computer is on: until then that isn’t said to be off', async () => {
    const { store, hosts, rows, settled, told, now } = open({ mac: [item()] })
    await settled()
    rows[0]!.online = false
    hosts.areAwaited.mockReturnValue(true)
    hosts.get.mockRejectedValueOnce(new Error('该电脑已离线'))
    store.openRequest('mac', 'q')
    // Offline isn't final while computers are awaited, so nothing is asked yet. Once the waiting
    // ends, the read is made and its error may be shown.
    expect(hosts.get).not.toHaveBeenCalled()
    hosts.areAwaited.mockReturnValue(false)
    told()
    await vi.waitFor(() => expect(now()?.readError).toBe('该电脑已离线'))
  })

  test('goes with its computer', async () => {
    const { store, rows, told, now } = await opened()
    // Emptied in place, since the adapter keeps returning this same array.
    rows.length = 0
    told()
    expect([now(), store.snapshot().outcome?.hasFailed]).toEqual([undefined, true])
  })
})

test('what a removed computer waited for is forgotten', async () => {
  const { hosts, states, settled, told } = open({ mac: [item()], removed: [item({ id: 'old' })] })
  await settled()
  // The row itself remains, so it is `isGone` alone that has the entries forgotten.
  hosts.isGone.mockImplementation((host) => host === 'removed')
  told()
  expect(states()).toEqual(['q pending'])
})

test('notices are cleared as far as their computers can be reached', async () => {
  const interrupted = ['a', 'b', 'c'].map((id) => item({ id, state: 'interrupted' }))
  const away = item({ id: 'away', state: 'interrupted' })
  const waits = item({ id: 'waits' })
  const { store, hear, hosts, held, rows, settled } = open({ mac: [...interrupted, waits], away: [away] })
  await settled()
  rows[1]!.online = false
  // Lists no longer answer, so what is left in the entries comes from clearing and not from a
  // fresh list.
  hosts.list.mockImplementation(() => new Promise(() => {}))
  hosts.answer.mockImplementationOnce(async () => {
    // The computer cancels 'a' before its reply is lost. The copy read afterwards shows that, so
    // 'a' still counts as cleared.
    held.mac![0] = { ...interrupted[0]!, state: 'cancelled', revision: 2 }
    throw new Error('连接已断开')
  })
  await store.clear(store.snapshot().entries)
  // One call each for a, b and c. The pending item is no notice to clear, and the offline computer
  // isn't asked at all.
  expect(hosts.answer).toHaveBeenCalledTimes(3)
  expect(store.snapshot()).toMatchObject({
    isClearing: false,
    entries: [{ item: waits }, { host: 'away' }],
    outcome: {
      text: '已清除 3 条通知。1 条未清除（1 条电脑离线或不可用），已保留，可稍后重试。',
      hasFailed: true,
    },
  })
  // Another device has cleared it since: nothing is left to be tried again.
  hear('away', { ...away, state: 'cancelled', revision: 2 })
  // With the last uncleared notice gone, the offer to try again has lost its point, so the outcome
  // goes too.
  expect(store.snapshot()).toMatchObject({ entries: [{ item: waits }], outcome: undefined })
})

test('a request that comes up is told to those who see neither it nor its number, unless its conversation has', async () => {
  const { store, held, hear, settled } = open({ mac: [item({ id: 'old' })] })
  const clock = new ManualClock()
  const announce = vi.fn()
  stops.push(tellRequests(store, clock, announce))
  await settled()
  const ask = { at: clock.now(), kind: 'permission', label: '报销' }
  held.mac!.push(item({ ...ask, id: 'here' }), item({ ...ask, id: 'elsewhere' }))
  for (const asked of held.mac!) hear('mac', asked)
  // Marked after the records were heard but before the clock moves: the check has to happen at the
  // end of the wait, not on arrival. Only 'elsewhere' is announced, and 'old', there from the
  // start, isn't.
  toldRequests.add('here')
  await clock.advance(2000)
  expect(announce.mock.calls).toEqual([['需要操作确认 · 报销']])
})

// After 5,000 ms away the answer is sent once; after 10,800,000 ms, three hours, it isn't sent at
// all.
test.each([
  ['a moment', 5000, 1],
  ['hours of sleep', 3 * 3_600_000, 0],
])(
  'an assistant in the cloud that is back after %s gets the answer only if it is still fresh',
  async (_, awayMs, times) => {
    const clock = new ManualClock()
    const device = `cloud-${'0'.repeat(32)}`
    const found = new Listeners()
    const row = { device, online: false }
    const ctl = { hosts: [], status: 'online', answerAttentionOn: vi.fn(async () => ({ accepted: true })) }
    const clouds = { snapshot: () => ({ hosts: [row], listed: [device] }), subscribe: found.add }
    const hosts = new AppAttentionAdapter(ctl as never, clouds as never, async () => true, clock)
    // Started while the row is offline, so it has to wait for the subscription. The catch swallows
    // a rejection, leaving the number of calls to decide.
    const answered = hosts
      .answer(device, { id: 'q', revision: 1, decision: { behavior: 'allow', scope: 'once' } })
      .catch(() => {})
    // Only the time that `now` tells jumps ahead; no timers run, as on a device that slept.
    // Freshness must therefore be judged by the clock when the computer is back, not by a timer
    // alone.
    const slept = vi.spyOn(clock, 'now').mockReturnValue(clock.now() + awayMs)
    row.online = true
    found.tell()
    await answered
    expect(ctl.answerAttentionOn).toHaveBeenCalledTimes(times)
    slept.mockRestore()
  },
)
