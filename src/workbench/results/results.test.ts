/*
 * Puts `Results` to the test against a relay in memory that pages, searches and digests its rows.
 * `start` builds both sides, `showing` first loads rows and then forgets the requests this took,
 * and the tests compare `relay.asked` with the snapshot. Through `held`, `refusals` and `answered`
 * a test can delay an answer, fail it or change the list between two of them. Time passes only
 * through the manual clock where `Results` uses it.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import { RequestKeys } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import type { ListQuestion } from '../api/resultsApi.ts'
import type { WorkbenchChange } from '../api/WorkbenchNews.ts'
import { WorkbenchError } from '../api/workbenchRequest.ts'
import type { ResultListPage, WorkbenchResult, WorkbenchResultOp } from '../records/result.ts'
import type { SpacesView } from '../spaces/Spaces.ts'
import type { Workbench } from '../Workbench.ts'
import { Results } from './Results.ts'
import { tagsDigest } from './revalidateResults.ts'

/**
 * The number of rows that one digest covers. The cursors and limits expected below follow from it.
 */
const blockLength = 10
const pageLength = 20

/**
 * Title and text equal the id, so a search for `r1` also finds `r10` and `r11`. `createdAt` is 1
 * throughout, which the tests of lost answers rely on to tell new from old.
 */
const result = (id: string, revision = 1): WorkbenchResult => ({
  id,
  revision,
  conv: 'g:1',
  kind: 'text',
  title: id,
  text: id,
  createdBy: 'lin',
  createdName: '',
  createdAt: 1,
  updatedAt: revision,
  workbenchId: '',
})

/**
 * An edit raises the revision and so changes the tag, and with it the digest of the block that the
 * row is in.
 */
const tagOf = ({ id, revision }: WorkbenchResult) => `${id}:${revision}`
const idsOf = (rows: readonly WorkbenchResult[]) => rows.map(({ id }) => id)

/**
 * Starts out unusable, and requests then name no space. `show` lets a test change that.
 */
class OpenSpace extends Store<SpacesView> {
  constructor() {
    super({ isUsable: false, spaces: [], activeId: '' })
  }

  show = (changes: Partial<SpacesView>) => this.change(changes)
}

/** A relay with a list of results, and a phone that reads it. */
function start(count: number) {
  const relay = {
    rows: Array.from({ length: count }, (_, at) => result(`r${at}`)),
    asked: [] as ListQuestion[],
    /** What becomes of the next requests. */
    refusals: [] as (Error | undefined)[],
    held: undefined as Promise<void> | undefined,
    // Called when an answer is settled but not yet delivered, so a test can change the rows
    // between this request and the next.
    answered() {},
  }
  const list = async (question: ListQuestion): Promise<ResultListPage> => {
    // Noted before anything can hold or refuse the request, so failed and waiting ones count too.
    relay.asked.push(question)
    const { cursor = '0', limit = pageLength, q = '', verifyCount = 0 } = question
    // Each request takes one entry as it arrives, though it fails only after `held`. An empty
    // queue or an undefined entry lets it through.
    const refusal = relay.refusals.shift()
    const all = relay.rows.filter(({ title }) => title.includes(q))
    // A cursor is simply an offset: `20` with a limit of 20 gives rows 20 to 39.
    const from = Number(cursor)
    const rows = all.slice(from, from + limit)
    // For 39 rows and a `verifyCount` of 40 there are three blocks of 10 and one of 9, which ends
    // at `39`.
    const first = all.slice(0, verifyCount)
    const blocks = await Promise.all(
      Array.from({ length: Math.ceil(first.length / blockLength) }, async (_, at) => {
        const block = first.slice(at * blockLength, (at + 1) * blockLength)
        const digest = await tagsDigest(block.map(tagOf))
        return { length: block.length, digest, end: String(at * blockLength + block.length) }
      }),
    )
    const digest = await tagsDigest(first.map(tagOf))
    // The rows were picked above, so an answer that is held tells what the list was when it was
    // asked for, not when it arrives.
    await relay.held
    if (refusal) throw refusal
    relay.answered()
    // Rows go out as copies. A row that is the same object after a load must therefore be one that
    // `Results` kept itself.
    return {
      results: rows.map((row) => ({ ...row })),
      tags: rows.map(tagOf),
      ...(from + limit < all.length && { nextCursor: String(from + limit) }),
      ...(verifyCount > 0 && { prefix: { digest, blocks, hasMore: all.length > verifyCount } }),
    }
  }
  // By default a write succeeds without bringing a result back; tests queue other answers for
  // single calls.
  const write = vi.fn(async (_: WorkbenchResultOp): Promise<WorkbenchResult | undefined> => undefined)
  const versions = vi.fn(async (): Promise<{ versions: WorkbenchResult[] }> => ({ versions: [] }))
  const clock = new ManualClock()
  const heard = new Listeners<[WorkbenchChange]>()
  const news = { on: heard.add, tell: vi.fn() }
  const workbench = { api: { results: { list, versions, write } }, conv: 'g:1', news, signIn: { me: 'demo' } }
  const spaces = new OpenSpace()
  // The cast hides that this is only a part of a workbench. If `Results` comes to use another
  // field, it has to be added here, as the compiler won't ask for it.
  const results = new Results(
    { ...workbench, surroundings: { clock } } as unknown as Workbench,
    spaces,
    new RequestKeys({ store: memoryKeyValue() }),
  )
  return { relay, results, clock, heard, spaces, versions, write }
}

/** With so many rows on screen. */
async function showing(count: number, all = count) {
  const phone = start(all)
  await phone.results.loadResultList()
  // `count` must not exceed `all`, or this loop never ends. For 40 rows it runs once, after the
  // first 20.
  while (phone.results.snapshot().results.length < count) await phone.results.loadMoreResults()
  // The log is emptied so that the tests count only their own requests.
  phone.relay.asked.length = 0
  return phone
}

test('a list that is the same costs one request and is drawn once', async () => {
  const { relay, results } = await showing(60)
  const before = results.snapshot()
  await results.loadResultList()
  expect(relay.asked).toEqual([{ q: '', withTags: true, verifyCount: 60 }])
  // The very same snapshot object, not just an equal one, which is how subscribers see that there
  // is nothing to draw.
  expect(results.snapshot()).toBe(before)
})

// The last column lists what is asked after the comparison. `r15` lies in the block from 10 to 19,
// so that block is read. A row added at position 40 is outside the 40 compared and costs nothing
// more. Without `r35` the fourth block has only 9 rows, hence the limit of 9.
test.each<[string, (rows: WorkbenchResult[]) => WorkbenchResult[], object[]]>([
  [
    'a changed row',
    (rows) => rows.map((row) => (row.id === 'r15' ? result('r15', 2) : row)),
    [{ cursor: '10', limit: 10 }],
  ],
  ['a further row at its end', (rows) => [...rows, result('new')], []],
  ['a row that is gone', (rows) => rows.filter(({ id }) => id !== 'r35'), [{ cursor: '30', limit: 9 }]],
])('of a long list with %s only what has changed is read', async (_, change, asked) => {
  const { relay, results } = await showing(40)
  const [kept] = results.snapshot().results
  relay.rows = change(relay.rows)
  await results.loadResultList()
  expect(relay.asked.slice(1)).toMatchObject(asked)
  expect(relay.asked).toHaveLength(1 + asked.length)
  const { hasMore, results: rows, status } = results.snapshot()
  expect(rows.map(tagOf)).toEqual(relay.rows.slice(0, 40).map(tagOf))
  // An untouched row keeps its identity even though others were replaced.
  expect(rows[0]).toBe(kept)
  expect([hasMore, status]).toEqual([relay.rows.length > 40, 'ready'])
})

test('a list that changes again while it is compared is read page by page', async () => {
  const { relay, results } = await showing(40)
  relay.rows = [result('new'), ...relay.rows]
  // Takes itself away first, so the list changes once and not with each further answer.
  relay.answered = () => {
    relay.answered = () => {}
    relay.rows = [result('newer'), ...relay.rows]
  }
  await results.loadResultList()
  // The block that is read no longer fits its digest, so reading goes on from the 20 rows of the
  // first answer, `new` to `r18`. Offset 20 now starts with `r18` again, which leaves 39 different
  // rows, and a last request for one row brings `r38`.
  expect(relay.asked.slice(1)).toMatchObject([
    { limit: 10 },
    { cursor: '20', limit: 20 },
    { cursor: '40', limit: 1 },
  ])
  expect(new Set(idsOf(results.snapshot().results)).size).toBe(40)
  // The list put together that way lacks `newer`, which came in meanwhile; the next load sets it
  // right.
  await results.loadResultList()
  expect(idsOf(results.snapshot().results)).toEqual(idsOf(relay.rows.slice(0, 40)))
})

test('a row that moves between two pages stands there once, as it is now', async () => {
  const { relay, results } = await showing(20, 40)
  // The new row pushes `r19` from position 19 to 20, so the second page starts with a row that the
  // first already has, in a later revision.
  relay.rows = [result('new'), ...relay.rows.map((row) => (row.id === 'r19' ? result('r19', 2) : row))]
  await results.loadMoreResults()
  const { results: rows } = results.snapshot()
  expect(idsOf(rows).filter((id) => id === 'r19')).toEqual(['r19'])
  // The newer revision takes the place where the row already stood.
  expect(rows[19]).toMatchObject({ id: 'r19', revision: 2 })
})

test('a busy group doesn’t keep the list away', async () => {
  const { relay, results } = start(5)
  let answer = () => {}
  relay.held = new Promise((resolve) => {
    answer = resolve
  })
  const loads = [1, 2, 3, 4].map(() => results.loadResultList())
  // The first request has to be on its way and held before it is answered, so that the other loads
  // fall within it.
  await vi.waitFor(() => expect(relay.asked).toHaveLength(1))
  answer()
  await Promise.all(loads)
  expect(results.snapshot()).toMatchObject({ status: 'ready', results: relay.rows })
  // The three loads that came during the first request share a single one after it.
  expect(relay.asked).toHaveLength(2)
})

// The number is how many of the 25 rows remain. A 401 keeps them because the session may come
// back, while a 403 means that the user may no longer see them.
test.each([
  ['a time-out', new WorkbenchError('超时'), 25],
  ['word of some trouble', new WorkbenchError('坏了', 502), 25],
  ['a session that is being renewed', new WorkbenchError('登录已过期', 401), 25],
  ['a refusal', new WorkbenchError('没有权限', 403), 0],
])('%s takes away only what isn’t the user’s any more', async (_, refusal, left) => {
  const { relay, results } = await showing(25)
  relay.refusals = [refusal]
  await results.loadResultList()
  expect(results.snapshot()).toMatchObject({ status: 'error', results: { length: left } })
  await results.retry()
  expect(results.snapshot()).toMatchObject({ status: 'ready' })
})

test('a list that couldn’t be read is tried again with the next news', async () => {
  const { heard, relay, results } = start(5)
  relay.refusals = [new WorkbenchError('坏了', 502)]
  // Subscribing is enough to start the first load; the test never asks for one itself.
  const stop = results.subscribe(() => {})
  await vi.waitFor(() => expect(results.snapshot().status).toBe('error'))
  // Both flags are false, so it is the earlier failure and not a reported change that makes the
  // list load again.
  heard.tell({ records: false, people: false })
  await vi.waitFor(() =>
    expect(results.snapshot()).toMatchObject({ status: 'ready', results: { length: 5 } }),
  )
  stop()
})

test('a page that doesn’t come can be asked for again', async () => {
  const { relay, results } = await showing(20, 30)
  relay.refusals = [new WorkbenchError('超时')]
  await results.loadMoreResults()
  // Unlike `error`, this status concerns the next page only, and `retry` then asks for that page:
  // 20 rows and the remaining 10 make 30.
  expect(results.snapshot()).toMatchObject({ status: 'moreError', results: { length: 20 } })
  await results.retry()
  expect(results.snapshot()).toMatchObject({ status: 'ready', results: { length: 30 }, hasMore: false })
})

test('a search shows nothing of what was there before, and an old answer comes too late', async () => {
  const { clock, relay, results } = await showing(12)
  let answer = () => {}
  relay.held = new Promise((resolve) => {
    answer = resolve
  })
  const old = results.loadResultList()
  results.search(' r1 ')
  // A search begins only after a pause in typing, which the clock has to get past. The query is
  // trimmed by then.
  await clock.advance(200)
  expect(results.snapshot()).toMatchObject({ query: 'r1', status: 'initial', results: [] })
  answer()
  await old
  // The answer without a query was released first, yet its twelve rows must not end up under the
  // search.
  await vi.waitFor(() => expect(idsOf(results.snapshot().results)).toEqual(['r1', 'r10', 'r11']))
  // The count is that of the whole list and not of the three matches.
  expect(results.snapshot().count).toBe(12)
  results.clearSearch()
  await vi.waitFor(() => expect(results.snapshot().results).toHaveLength(12))
  // Longer input is cut to 512 characters rather than refused.
  results.search('r'.repeat(600))
  expect(results.snapshot().search).toHaveLength(512)
})

test('a group without results has an empty list', async () => {
  const { results } = start(0)
  await results.loadResultList()
  expect(results.snapshot()).toMatchObject({ status: 'ready', results: [] })
})

test('another space has a list of its own', async () => {
  const { relay, results, spaces } = await showing(5)
  results.subscribe(() => {})
  spaces.show({ isUsable: true })
  // Spaces becoming usable doesn't empty the list; it is only asked for again, now with a
  // `workbenchId`.
  expect(results.snapshot().results).toHaveLength(5)
  await vi.waitFor(() => expect(relay.asked.at(-1)).toMatchObject({ workbenchId: '' }))
  results.search('周报')
  spaces.show({ activeId: 's1' })
  // Checked without waiting: rows and search of the former space must be gone before the new one
  // has answered.
  expect(results.snapshot()).toMatchObject({ status: 'initial', results: [], search: '' })
  await vi.waitFor(() => expect(relay.asked.at(-1)).toMatchObject({ q: '', workbenchId: 's1' }))
})

test('what the user has changed shows at once, whatever was on its way', async () => {
  const { relay, results, write } = await showing(3)
  let answer = () => {}
  relay.held = new Promise((resolve) => {
    answer = resolve
  })
  // This answer was settled before the two writes, so it still has the old `r1` and the deleted
  // `r2`.
  const old = results.loadResultList()
  await vi.waitFor(() => expect(relay.asked).toHaveLength(1))
  write.mockResolvedValueOnce(result('r1', 2))
  await results.write({ op: 'edit', id: 'r1', revision: 1, title: 'r1', text: 'r1' })
  const deleted = vi.fn()
  results.onDeleted.add(deleted)
  await results.write({ op: 'delete', id: 'r2', revision: 1 })
  relay.rows = [result('r0'), result('r1', 2)]
  const seen: string[][] = []
  results.subscribe(() => seen.push(results.snapshot().results.map(tagOf)))
  answer()
  await old
  await vi.waitFor(() => expect(results.snapshot().results).toEqual(relay.rows))
  // Joined to strings, the lists seen by the subscriber may take one form at most. A second would
  // mean that the outdated answer was shown for a moment.
  expect(new Set(seen.map(String)).size).toBeLessThanOrEqual(1)
  expect(deleted).toHaveBeenCalledWith('r2')
})

// `relay.rows` is left alone here, so the relay goes on listing the state from before the writes.
test('what the user has changed stays so while the relay’s list lags', async () => {
  const { clock, relay, results, write } = await showing(3)
  write.mockResolvedValueOnce(result('r1', 2))
  await results.write({ op: 'edit', id: 'r1', revision: 1, title: 'r1', text: 'r1' })
  await results.write({ op: 'delete', id: 'r2', revision: 1 })
  write.mockResolvedValueOnce(result('r9'))
  await results.write({ op: 'create', text: 'r9' })
  await results.loadResultList()
  // The user's own changes are laid over the relay's answer: the new result in front, the edited
  // one in its place, the deleted one left out.
  expect(results.snapshot().results).toEqual([result('r9'), result('r0'), result('r1', 2)])
  // They hold for a limited time. After ten seconds the relay's list counts again, even where it
  // disagrees.
  await clock.advance(10_000)
  expect(results.snapshot().results).toEqual(relay.rows)
})

// A time-out leaves open whether the write arrived, so the repetition carries the same
// `requestId`. Once that is answered, an equal order is a new one and gets another.
test('a write is the same one until the relay has answered for certain', async () => {
  const { results, write } = start(0)
  const order = { op: 'create', text: '周报' } as const
  write.mockRejectedValueOnce(new WorkbenchError('超时'))
  await expect(results.write(order)).rejects.toThrow('超时')
  await results.write(order)
  await results.write(order)
  const [first, second, third] = write.mock.calls.map(([op]) => op.requestId)
  expect(second).toBe(first)
  expect(third).not.toBe(first)
  // A deletion that finds nothing has reached its aim, so the 404 doesn't reject.
  write.mockRejectedValueOnce(new WorkbenchError('没有了', 404))
  await results.write({ op: 'delete', id: 'r1', revision: 1 })
})

// The third column is what the relay has now, with undefined for gone. An edit of revision 1
// counts as done if revision 2 has the very words that were sent; other words there are somebody
// else's edit.
test.each([
  ['a correction', 'edit', result('r1', 2), true],
  ['a correction in whose place came another', 'edit', { ...result('r1', 2), text: '周报' }, false],
  ['a deletion', 'delete', undefined, true],
  ['a deletion of what is there', 'delete', result('r1'), false],
] as const)('%s whose answer got lost is told by the result', async (_, op, now, isDone) => {
  const { results, versions, write } = start(0)
  write.mockRejectedValueOnce(new WorkbenchError('超时'))
  if (now) versions.mockResolvedValueOnce({ versions: [now] })
  else versions.mockRejectedValueOnce(new WorkbenchError('没有了', 404))
  const order = { id: 'r1', revision: 1 }
  const written = results.write(op === 'edit' ? { ...order, op, title: 'r1', text: 'r1' } : { ...order, op })
  if (isDone) expect(await written).toEqual(now)
  else await expect(written).rejects.toThrow('超时')
})

// The known rows have `createdAt` 1. A row with the same text is taken for the lost one only if it
// is newer, as with 2.
test.each([
  ['is there', '周报', 2, true],
  ['isn’t there', '月报', 2, false],
  ['isn’t there, only an older one like it', '周报', 1, false],
])('a new result whose answer got lost %s', async (_, text, createdAt, isMade) => {
  const { relay, results, write } = await showing(3)
  const made = { ...result('new'), createdAt, text }
  // The row is added before the time-out is thrown, as when the relay did its work and only the
  // answer got lost.
  write.mockImplementationOnce(async () => {
    relay.rows.unshift(made)
    throw new WorkbenchError('超时')
  })
  const written = results.write({ op: 'create', text: '周报' })
  if (isMade) expect(await written).toEqual(made)
  else await expect(written).rejects.toThrow('超时')
})

test('a new result that failed during a search isn’t taken for an older one like it', async () => {
  const { clock, relay, results, write } = await showing(3)
  // Added after the phone had loaded its list, so `r3` is unknown to it although it is as old as
  // the others.
  relay.rows.push({ ...result('r3'), text: '周报' })
  results.search('别的')
  await clock.advance(200)
  // The search leaves no rows on screen to compare ages with, and still `r3` must not pass for the
  // result just written.
  await vi.waitFor(() => expect(results.snapshot()).toMatchObject({ results: [], status: 'ready' }))
  write.mockRejectedValueOnce(new WorkbenchError('超时'))
  await expect(results.write({ op: 'create', text: '周报' })).rejects.toThrow('超时')
})
