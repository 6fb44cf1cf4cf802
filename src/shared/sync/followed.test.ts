/*
 * Follows what happens between a card that shows a record and the reads that keep it up to date,
 * after a first test of the polling alone. Cards are held, made visible and released, while a
 * manual clock moves time and queued answers stand in for the server. Most expectations count
 * reads, since both a read too many and one too few would be a failure. The snapshots show which
 * answers reach the subscribers and which leave no trace.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '../Listeners.ts'
import { FollowedRecords, type RecordRead } from './FollowedRecords.ts'
import { VisiblePolling } from './VisiblePolling.ts'

test('polling rests while the page is hidden and goes on when it is seen again', async () => {
  const clock = new ManualClock()
  let isHidden = false
  const seen = new Listeners()
  const run = vi.fn(async () => {
    throw new Error('offline')
  })
  const polling = new VisiblePolling(run, 1000, { clock, isHidden: () => isHidden, onSeen: seen.add })
  polling.start()
  // Each run fails at once and the next follows 1000 ms later: at 0, 1000 and 2000, which makes
  // three by 2500.
  await clock.advance(2500)
  expect(run).toHaveBeenCalledTimes(3)
  isHidden = true
  await clock.advance(60_000)
  expect([run.mock.calls.length, clock.pending]).toEqual([3, 0])
  isHidden = false
  seen.tell()
  // The return itself brings the fourth run without waiting, and the pause after it the fifth.
  await clock.advance(1000)
  expect(run).toHaveBeenCalledTimes(5)
  polling.stop()
  await clock.advance(60_000)
  expect(run).toHaveBeenCalledTimes(5)
})

interface Task {
  id: string
  done?: boolean
}

test('a record is read while one of its cards is in sight, until it is final', async () => {
  const clock = new ManualClock()
  // Four reads use up this queue. The third answer bears another id and must not be taken for
  // record "a".
  const answers: RecordRead<Task>[] = [
    { state: 'found', value: { id: 'a' } },
    { state: 'unavailable' },
    { state: 'found', value: { id: 'other' } },
    { state: 'found', value: { id: 'a', done: true } },
  ]
  const read = vi.fn(async () => answers.shift()!)
  const records = new FollowedRecords<Task>({
    read,
    clock,
    idOf: ({ id }) => id,
    isFinal: ({ done }) => done === true,
  })
  const seen: unknown[] = []
  records.subscribe('a', () => seen.push(records.snapshot('a')))
  const [first, second] = [records.hold('a'), records.hold('a')]
  // Holding a record is not enough to have it read; a full minute passes without a call until a
  // card becomes visible.
  await clock.advance(60_000)
  expect(read).not.toHaveBeenCalled()
  const asOf = clock.now()

  first.setVisible(true)
  second.setVisible(true)
  await clock.advance(5000)
  // The second card is still in sight, so reading has to go on after the first one leaves.
  first.release()
  await clock.advance(60_000)
  expect(read).toHaveBeenCalledTimes(4)
  // Four reads lead to three notices, as the answer with the foreign id tells subscribers nothing.
  // An outage keeps the old value with its old `asOf` and adds an issue, which the next good
  // answer clears.
  expect(seen).toEqual([
    { value: { id: 'a' }, asOf, final: false },
    { value: { id: 'a' }, asOf, final: false, issue: 'unavailable' },
    { value: { id: 'a', done: true }, asOf: asOf + 35_000, final: true },
  ])
  expect(clock.pending).toBe(0)
})

test('a record that announces something is read again when it comes into sight or was expired, not otherwise', async () => {
  const clock = new ManualClock()
  const read = vi.fn(
    async (): Promise<RecordRead<Task>> => ({ state: 'found', value: { id: 'a', done: true } }),
  )
  const records = new FollowedRecords<Task>({
    read,
    clock,
    idOf: ({ id }) => id,
    isFinal: ({ done }) => done === true,
    isAnnouncing: () => true,
  })
  const card = records.hold('a')
  // Each round leads to one read. In the first the card comes into sight, in the second it leaves
  // and returns, in the third it stays visible and the record is expired. Repeating
  // `setVisible(true)` alone adds none, nor does the minute that passes, because the record is
  // final.
  for (const look of [() => {}, () => card.setVisible(false), () => records.expire('a')]) {
    card.setVisible(true)
    look()
    card.setVisible(true)
    await clock.advance(60_000)
  }
  expect(read).toHaveBeenCalledTimes(3)
})

test('an answer that a newer look has overtaken is followed by another look at once', async () => {
  const clock = new ManualClock()
  const read = vi.fn(async (): Promise<RecordRead<Task>> => ({ state: 'found', value: { id: 'a' } }))
  const records = new FollowedRecords<Task>({ read, clock, idOf: ({ id }) => id, isFinal: () => false })
  const asOf = clock.now()
  await clock.advance(10)
  records.hold('a').setVisible(true)
  await clock.advance(10)
  // The value is stamped 10 ms before the card came into sight, so it is older than the look made
  // since. The second read is expected without the clock moving on.
  records.put({ id: 'a', done: true }, asOf)
  await clock.advance(0)
  expect(read).toHaveBeenCalledTimes(2)
})

test('after a sign-out and an outage a record is read as soon as there is a chance, but not one that is gone', async () => {
  const clock = new ManualClock()
  const answers: RecordRead<Task>[] = [{ state: 'signedOut' }, { state: 'unavailable' }, { state: 'missing' }]
  const read = vi.fn(async () => answers.shift()!)
  const records = new FollowedRecords<Task>({ read, clock, idOf: ({ id }) => id, isFinal: () => false })
  records.hold('a').setVisible(true)
  // The count is checked before each `retry()`, so the steps from 1 to 2 and 2 to 3 come from the
  // retries after the sign-out and the outage. The last 3 shows that a retry after "missing" reads
  // nothing.
  for (const reads of [1, 2, 3, 3]) {
    await clock.advance(1000)
    expect(read).toHaveBeenCalledTimes(reads)
    records.retry()
  }
  expect(clock.pending).toBe(0)
})

test('a refusal from before the next sign-in is followed by another look at once', async () => {
  const clock = new ManualClock()
  // The promise below puts its resolver here as soon as it is created; the empty function only
  // gives the variable a value until then.
  let refuse = (_: RecordRead<Task>) => {}
  const late = new Promise<RecordRead<Task>>((resolve) => {
    refuse = resolve
  })
  const read = vi.fn(async (): Promise<RecordRead<Task>> => ({ state: 'found', value: { id: 'a' } }))
  read.mockReturnValueOnce(late)
  const records = new FollowedRecords<Task>({ read, clock, idOf: ({ id }) => id, isFinal: () => false })
  records.hold('a').setVisible(true)
  await clock.advance(0)
  // The order matters: the retry comes while the first read is still open, and only then does its
  // refusal arrive. The snapshot must end up with the found value and no issue.
  records.retry()
  refuse({ state: 'signedOut' })
  await clock.advance(0)
  expect(records.snapshot('a')).toEqual({ value: { id: 'a' }, asOf: clock.now(), final: false })
})

test('records that nobody looks at make room', () => {
  const records = new FollowedRecords<Task>({
    read: async () => ({ state: 'missing' }),
    idOf: ({ id }) => id,
    isFinal: () => false,
    maxEntries: 2,
  })
  for (const id of ['held', 'left', 'new']) {
    const card = records.hold(id)
    // With room for two, the third record pushes one out. "held" is the oldest but still has a
    // card, so the released "left" has to go.
    if (id !== 'held') card.release()
    records.put({ id })
  }
  expect(['held', 'left', 'new'].map((id) => records.snapshot(id).value?.id)).toEqual([
    'held',
    undefined,
    'new',
  ])
})
