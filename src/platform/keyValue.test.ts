/*
 * Plays phones whose browser is killed before its store reaches the disk, and checks what the
 * journal brings back at the next start. `SmallStore` stands in for local storage and its `onDisk`
 * copy for what survived, while the journal's database lives on in an in-memory IndexedDB. A start
 * is a new `keyValueOver` whose `putBack` has run; several starts over one store are windows side
 * by side. Journal writes aren't awaited by the store, so tests call `settled` before they rely on
 * them.
 */
import 'fake-indexeddb/auto'
import { openDB } from 'idb'
import { afterEach, expect, test, vi } from 'vitest'
import { type Change, ChangeJournal } from './changeJournal.ts'
import { chatListPrefix, copyPrefix, type KeyValueStore, keyValueOver } from './keyValue.ts'
import { ManualClock, settled } from './manualClock.ts'

/** The browser's store, whose disk keeps what was there when it was last written. */
class SmallStore {
  /**
   * The map is used as given, not copied, so only `onDisk` cuts the tie to later changes.
   */
  constructor(readonly rows: Map<string, string> = new Map()) {}
  /** What a start finds after the browser was killed. */
  onDisk = () => new SmallStore(new Map(this.rows))
  get length() {
    return this.rows.size
  }
  key = (at: number) => [...this.rows.keys()][at] ?? null
  getItem = (key: string) => this.rows.get(key) ?? null
  setItem = (key: string, value: string) => void this.rows.set(key, value)
  removeItem = (key: string) => void this.rows.delete(key)
  clear = () => this.rows.clear()
}

let phones = 0
/**
 * A journal of its own for each test keeps one test's changes from being put back in another.
 */
const newPhone = () => `changes of phone ${++phones}`

async function start(store: SmallStore, journal: Pick<ChangeJournal, 'add' | 'since'>) {
  const { keyValue, putBack } = keyValueOver(() => store, journal)
  const hasLost = await putBack()
  return { ...keyValue, hasLost }
}

/** What a store holds for its readers. */
const contents = ({ keys, get }: KeyValueStore) => Object.fromEntries(keys().map((key) => [key, get(key)]))

/**
 * The rows in the order of their stamps: a change that set something gives its key and value, a
 * removal gives undefined.
 */
const journaled = async (phone: string) => {
  await settled()
  const database = await openDB(phone)
  const rows = (await database.getAll('changes')) as Change[]
  database.close()
  return rows.toSorted((a, b) => a.at - b.at).map(({ entry }) => entry && Object.values(entry))
}

afterEach(() => void vi.useRealTimers())

test('what the browser had not written when it was killed is there again, and what was removed stays away', async () => {
  const phone = newPhone()
  const store = new SmallStore()
  const first = await start(store, new ChangeJournal(phone))
  first.set('user', 'ann')
  first.set('remember', '1')
  first.set('draft', 'hel')
  const disk = store.onDisk()
  first.set('draft', 'hello')
  first.remove('remember')
  first.set('passing', 'secret')
  first.remove('passing')
  // Seven changes to four keys leave four rows, the last for each key; `passing` is known only as
  // removed, without its secret.
  expect(await journaled(phone)).toEqual([['user', 'ann'], ['draft', 'hello'], undefined, undefined])

  const expected = { user: 'ann', draft: 'hello' }
  // A further copy, so that what this start repairs doesn't reach `disk`, which the next kill
  // needs as it was.
  const next = disk.onDisk()
  const second = await start(next, new ChangeJournal(phone))
  expect([second.hasLost, contents(second)]).toEqual([true, expected])
  await settled()
  // Killed once more, before anything was written.
  expect(contents(await start(disk, new ChangeJournal(phone)))).toEqual(expected)
  // A window that opens beside it finds nothing to do.
  const since: ChangeJournal['since'] = (at) => new ChangeJournal(phone).since(at)
  const beside = await start(next, { add: () => expect.unreachable(), since })
  expect(beside.hasLost).toBe(false)
})

test('a journal that lags behind undoes nothing that another window has changed since', async () => {
  const phone = newPhone()
  const store = new SmallStore()
  const late: Change[] = []
  const slow = new ChangeJournal(phone)
  const one = await start(store, { add: (change) => void late.push(change), since: slow.since })
  const other = await start(store, new ChangeJournal(phone))
  const disk = store.onDisk()
  // Each stamp is at least one above the last in the shared store, whichever window wrote it. Four
  // changes within millisecond 100 get 100, 101, 102 and 103.
  one.set('a', 'old')
  other.set('a', 'new')
  one.set('b', 'old')
  other.remove('b')
  await settled()
  // The older changes to `a` and `b` arrive after the newer ones, so the stamp has to decide and
  // not the order of arrival.
  for (const change of late) slow.add(change)
  await settled()
  const killed = contents(await start(disk, new ChangeJournal(phone)))
  const lived = contents(await start(store, new ChangeJournal(phone)))
  expect([killed, lived]).toEqual([{ a: 'new' }, { a: 'new' }])
})

test('a clock that was set back brings nothing back again and again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const phone = newPhone()
  const killed = new SmallStore()
  const first = await start(new SmallStore(), new ChangeJournal(phone))
  first.set('draft', 'old')
  await settled()
  // If the old draft was stamped 100,000, the clock now reads 40,000. Putting it back raises the
  // stamp to 100,001 and the new draft gets 100,002; by the clock alone the old one would look
  // newer at every start.
  vi.setSystemTime(Date.now() - 60_000)
  const second = await start(killed, new ChangeJournal(phone))
  second.set('draft', 'new')
  await settled()
  const third = await start(killed, new ChangeJournal(phone))
  expect([second.hasLost, third.hasLost, contents(third)]).toEqual([true, false, { draft: 'new' }])
})

test('what could not be kept at once is kept with the next change', async () => {
  const phone = newPhone()
  // This start also gets the journal's database made, which `journaled` reads while the other
  // journal still fails.
  const store = await start(new SmallStore(), new ChangeJournal(phone))
  const broken = new ChangeJournal(phone)
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new Error('not now')
  })
  // `since` answers by itself here, so that the one failing `open` is left for the first `add`.
  const other = await start(new SmallStore(), { add: broken.add.bind(broken), since: async () => [] })
  other.set('a', '1')
  await settled()
  expect(await journaled(phone)).toEqual([])
  other.set('b', '2')
  expect(await journaled(phone)).toEqual([
    ['a', '1'],
    ['b', '2'],
  ])
  expect(contents(store)).toEqual({})
})

test('what the relay tells again isn’t written twice, but stays away once it was removed', async () => {
  const phone = newPhone()
  const store = new SmallStore()
  const first = await start(store, new ChangeJournal(phone))
  for (const key of [`${copyPrefix}ann:profile`, `${chatListPrefix}ann`]) first.set(key, '[]')
  expect(await journaled(phone)).toEqual([])
  const disk = store.onDisk()
  // Setting such keys skips the journal, but removing them doesn't: the copy on disk still has the
  // list and would otherwise show it again.
  first.remove(`${chatListPrefix}ann`)
  await settled()
  expect(contents(await start(disk, new ChangeJournal(phone)))).toEqual({
    [`${copyPrefix}ann:profile`]: '[]',
  })
})

test('only the last half hour is kept', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const phone = newPhone()
  const store = await start(new SmallStore(), new ChangeJournal(phone))
  store.set('a', '1')
  await settled()
  vi.advanceTimersByTime(31 * 60_000)
  store.set('b', '2')
  await expect.poll(() => journaled(phone)).toEqual([['b', '2']])
})

test.each([
  ['refuses', () => Promise.reject(new Error('refused'))],
  ['never answers', () => new Promise<never>(() => {})],
])('a database that %s leaves the store as it is', async (_, since) => {
  const clock = new ManualClock()
  const { keyValue, putBack } = keyValueOver(() => new SmallStore(new Map([['a', '1']])), { add() {}, since })
  // Not awaited yet: a database that never answers is given up only when the clock reaches 2000
  // ms, which the next line brings about.
  const ready = putBack(clock)
  await clock.advance(2000)
  await ready
  expect(contents(keyValue)).toEqual({ a: '1' })
})
