/*
 * Checks how member records are read and validated, and how `SubAccounts` keeps its list in step
 * with a scripted relay. `begin` joins a test relay, a `ManualClock` and the messages told to the
 * user. Tests replace entries of `replies` to change what the relay answers next, and move time
 * with `clock.advance`. `count` gives the requests to a route since the last count, so the order
 * of these calls matters: `count('')` is there to start afresh.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { isSubAccountName, splitSubAccountName } from './memberNames.ts'
import {
  filterSubAccounts,
  isAtCapacity,
  mergeSubAccountList,
  parseMonthlyCap,
  parseSubAccountCapacity,
  parseSubAccountList,
  subAccountQuotaPercent,
  subAccountQuotaState,
  subAccountTotals,
  validateSubAccountForm,
} from './memberRecords.ts'
import { SubAccounts } from './SubAccounts.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('a member is named after its owner', () => {
  expect(['main:alice', 'alice'].map(isSubAccountName)).toEqual([true, false])
  // Only the first colon divides, so a name may hold another one; without a colon the owner is
  // empty.
  expect(splitSubAccountName('main:a:b')).toEqual({ owner: 'main', name: 'a:b' })
  expect(splitSubAccountName('alice')).toEqual({ owner: '', name: 'alice' })
})

/**
 * A form with nothing wrong in it. The rows below replace one field each, so the answer can only
 * be about that field.
 */
const form = { name: 'alice', password: 'long enough', cap: '', note: '' }

// Spaces around a name and capitals are let through, while 1 and 25 letters are out of range. A
// cap has to be plain digits: '10.000' and '10,000' are refused instead of being read as either
// ten or ten thousand.
test.each([
  [{ name: ' Alice ' }, undefined],
  [{ name: 'a' }, 'name'],
  [{ name: 'a'.repeat(25) }, 'name'],
  [{ name: 'a.b' }, 'name'],
  [{ password: '1234567' }, 'password'],
  [{ cap: '12.6' }, 'quota'],
  [{ cap: '-1' }, 'quota'],
  [{ cap: 'ten' }, 'quota'],
  [{ cap: '10.000' }, 'quota'],
  [{ cap: '10,000' }, 'quota'],
])('of a form with %j this is wrong: %s', (given, wrong) =>
  expect(validateSubAccountForm({ ...form, ...given })).toBe(wrong),
)

// An empty field gives 0, which the next table shows to mean no cap.
test.each([
  ['', 0],
  [' 20 ', 20],
  ['10000', 10_000],
])('the cap "%s" is saved as %d', (text, cap) => expect(parseMonthlyCap(text)).toBe(cap))

// Usage that just reaches the cap is already 'over'. 3 of 9 is 33.3 percent and comes out as 33;
// without a cap the percentage stays 0 whatever was used.
test.each([
  [{ quotaMonthly: 0, monthUsed: 9 }, 'unlimited', 0],
  [{ quotaMonthly: 9, monthUsed: 9 }, 'over', 100],
  [{ quotaMonthly: 9, monthUsed: 3 }, 'ok', 33],
])('%j is %s at %d percent', (quota, state, percent) =>
  expect([subAccountQuotaState(quota), subAccountQuotaPercent(quota)]).toEqual([state, percent]),
)

const rows = (...ids: string[]) => ids.map((id) => ({ id, username: `main:${id}`, note: '', monthUsed: 0.1 }))
const page = (offset: number, ...ids: string[]) =>
  parseSubAccountList({ subs: rows(...ids), total: 3 }, { limit: 50, offset })

test('a page is read row by row, and joined without anybody twice', () => {
  const { subs, total, capacity } = parseSubAccountList(
    { subs: [null, { id: 1 }, { id: 2, username: 'main:b', phoneVerified: 'no' }], capacity: { used: -1 } },
    { limit: 50, offset: 0 },
  )
  // `null` and the row without a username are dropped, and the number 2 becomes the text '2'. As
  // the reply has no total, the one row that was kept is counted. Places with a negative `used`
  // are treated as not told.
  expect([subs, total, capacity]).toMatchObject([[{ id: '2', note: '', disabled: false }], 1, undefined])
  const first = mergeSubAccountList([], page(0, 'a', 'b'))
  // Row b is on both pages, as happens when the list shifts between two requests. It must appear
  // once and keep its place.
  expect(mergeSubAccountList(first, page(2, 'b', 'c')).map(({ id }) => id)).toEqual(['a', 'b', 'c'])
  // Adding 0.1 three times gives 0.30000000000000004 in floating point, so this holds only if the
  // sum is rounded.
  expect(subAccountTotals(mergeSubAccountList(first, page(2, 'c')))).toMatchObject({
    monthUsed: 0.3,
    active: 3,
  })
  expect(filterSubAccounts(first, ' MAIN:B ').map(({ id }) => id)).toEqual(['b'])
})

test('the last place is taken when as many are used as there are', () => {
  expect(isAtCapacity(parseSubAccountCapacity({ used: 3, effectiveLimit: 3 }))).toBe(true)
  expect(isAtCapacity(parseSubAccountCapacity({ used: 3, effectiveLimit: 3.5 }))).toBe(false)
})

const list = 'GET /account/subs'

function begin(replies: Parameters<typeof testRelay>[1]) {
  const { ctl, ...relay } = testRelay('main', replies)
  const clock = new ManualClock()
  const told: string[] = []
  const members = new SubAccounts(ctl, (text) => told.push(text), clock)
  // Undefined until a list has been read, whereas a list that was read and is empty gives [].
  // Tests below rely on the difference.
  const shown = () => members.snapshot().rows?.map(({ id }) => id)
  return { ...relay, clock, members, told, shown }
}

test('of several loads the newest one’s answer is taken', async () => {
  const answers: ((reply: object) => void)[] = []
  // Each request leaves its resolver in `answers`, so the test can answer them in the opposite
  // order.
  const { members, shown } = begin({ [list]: () => new Promise<object>((resolve) => answers.push(resolve)) })
  const [first, second] = [members.load(''), members.load('b')]
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]!({ subs: rows('b') })
  await second
  // The older answer comes last and holds more rows; it must not replace the newer one.
  answers[0]!({ subs: rows('a', 'b') })
  await first
  expect([shown(), members.snapshot().query]).toEqual([['b'], 'b'])
})

test('a search waits until the user has stopped typing', async () => {
  const { members, clock, count } = begin({ [list]: { subs: [] } })
  members.search('a')
  await clock.advance(200)
  members.search('al')
  // 499 ms have passed since the first letter but only 299 since the second, so the wait of 300 ms
  // must have begun anew. The next millisecond sends the request for 'al'.
  await clock.advance(299)
  expect(count(list)).toBe(0)
  await clock.advance(1)
  await vi.waitFor(() => expect(members.snapshot().query).toBe('al'))
})

test('members that couldn’t be read aren’t none, and a search that failed is made again', async () => {
  const { members, replies, shown } = begin({ [list]: 503 })
  await members.look()
  expect(shown()).toBeUndefined()
  replies[list] = { subs: rows('a', 'b') }
  await members.look()
  // The search for 'b' fails here. The following look must ask for it again, although a list from
  // before is at hand.
  replies[list] = 503
  await members.load('b')
  replies[list] = { subs: rows('b') }
  await members.look()
  expect([shown(), members.snapshot().query]).toEqual([['b'], 'b'])
})

test('the list is read again only when the number of members has changed, or another day has begun', async () => {
  const capacity = 'GET /account/subs/capacity'
  const { members, clock, replies, count } = begin({
    [list]: { subs: rows('a'), capacity: { used: 1, effectiveLimit: 5 } },
    [capacity]: { capacity: { used: 1, effectiveLimit: 9 } },
  })
  await members.look()
  count('')
  await members.look()
  // The second look asked only for the places: the limit went from 5 to 9, but `used` is still 1,
  // so the list wasn't needed.
  expect([count(list), members.snapshot().capacity?.effectiveLimit]).toEqual([0, 9])
  replies[capacity] = { capacity: { used: 2, effectiveLimit: 9 } }
  await members.look()
  expect(count(list)).toBe(1)
  // What was spent yesterday isn't today's.
  await clock.advance(86_400_000)
  await members.look()
  expect(count(list)).toBe(1)
})

test('a relay whose list doesn’t tell the places is asked for the list only after a change, too', async () => {
  const capacity = 'GET /account/subs/capacity'
  const { members, replies, count } = begin({
    [list]: { subs: rows('a') },
    [capacity]: { capacity: { used: 1, effectiveLimit: 2 } },
  })
  const listed = async () => {
    await members.look()
    return count(list)
  }
  // The array's awaits run one after another, so these are the first, second and third look. The
  // list names no places, so the number to compare with can only come from the capacity request.
  expect([await listed(), await listed(), await listed()]).toEqual([1, 0, 0])
  replies[capacity] = { capacity: { used: 2, effectiveLimit: 2 } }
  expect([await listed(), isAtCapacity(members.snapshot().capacity)]).toEqual([1, true])
  expect(await listed()).toBe(0)
})

test.each([
  ['whose answer got lost', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['whom the browser has asked for once more', () => 409],
])('one change is made at a time, and a member %s is there all the same', async (_, answer) => {
  const { members, replies, count, shown, told } = begin({ [list]: { subs: rows('a') } })
  // The member is put on the list before the answer fails, as when the relay did its work and only
  // the reply was lost.
  replies['POST /account/subs'] = () => {
    replies[list] = { subs: rows('new', 'a') }
    return answer()
  }
  const body = { name: 'new', password: '12345678', quotaMonthly: 0, note: '' }
  const create = () => members.act({ method: 'POST', body })
  // Both calls start in the same tick. The second finds a change under way and gives undefined
  // without a request, as the single POST counted below confirms.
  expect(await Promise.all([create(), create()])).toEqual([{ ok: {} }, undefined])
  await vi.waitFor(() => expect(shown()).toEqual(['new', 'a']))
  expect([count('POST /account/subs'), told]).toEqual([1, []])

  // A member that the relay no longer knows is as good as deleted, so 404 counts as success.
  replies['DELETE /account/subs/a'] = 404
  expect(await members.act({ method: 'DELETE', id: 'a' })).toEqual({ ok: {} })
})

// `left` is what the list holds after the change, and the last value whether the change counts as
// done. The relay answers 502 each time, so only the list can decide.
test.each([
  [
    'another note',
    { method: 'POST', id: 'a', body: { note: 'till' } },
    rows('a').map((row) => ({ ...row, note: 'till' })),
    true,
  ],
  ['another note that did not arrive', { method: 'POST', id: 'a', body: { note: 'till' } }, rows('a'), false],
  ['a deletion', { method: 'DELETE', id: 'a' }, [], true],
  ['a deletion that did not arrive', { method: 'DELETE', id: 'a' }, rows('a'), false],
] as const)('the list tells of %s whose answer got lost', async (_, change, left, isDone) => {
  const { members, replies } = begin({ [list]: { subs: rows('a') } })
  await members.load()
  replies[`${change.method} /account/subs/a`] = () => {
    replies[list] = { subs: left }
    return 502
  }
  expect((await members.act(change))?.ok !== undefined).toBe(isDone)
})

test('a list that lags shows a new name after some seconds', async () => {
  const { clock, members, replies } = begin({ [list]: { subs: rows('a') }, 'POST /account/subs/a': {} })
  await members.act({ method: 'POST', id: 'a', body: { note: 'till' } })
  // Waits for a read that still has the old note. Only then does the relay's list change, so the
  // new note must come from a later read that the clock sets off.
  await vi.waitFor(() => expect(members.snapshot().rows).toHaveLength(1))
  replies[list] = { subs: rows('a').map((row) => ({ ...row, note: 'till' })) }
  await clock.advance(5000)
  await vi.waitFor(() => expect(members.snapshot().rows).toMatchObject([{ note: 'till' }]))
})

test('whoever comes back to the list meanwhile takes nothing from a change that looks there for its outcome', async () => {
  const capacity = 'GET /account/subs/capacity'
  const { members, replies, count } = begin({
    [list]: { subs: rows('a'), capacity: { used: 1, effectiveLimit: 5 } },
    [capacity]: { capacity: { used: 0, effectiveLimit: 5 } },
    'DELETE /account/subs/a': 502,
  })
  await members.load()
  count('')
  // Holding back the list's answer stops the deletion halfway, while it is finding out what came
  // of the 502.
  const { reply, give } = heldReply<object>()
  replies[list] = () => reply
  const deleting = members.act({ method: 'DELETE', id: 'a' })
  await vi.waitFor(() => expect(count(list)).toBe(1))
  await members.look()
  // The look must not even ask for the places while the change is under way. The list that then
  // arrives without 'a' still settles the deletion as done.
  expect(count(capacity)).toBe(0)
  give({ subs: [] })
  expect(await deleting).toEqual({ ok: {} })
})
