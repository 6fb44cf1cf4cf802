/*
 * Checks which rooms are asked to forget an account, and when a note leaves the store. The rooms
 * only record what they were asked in `gone`, and a second `setUp` on the same store plays the
 * next start of the page.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { type Forget, readSignOutNote, SignOutNotes } from './SignOutNotes.ts'

const mia = { account: 'acct-1', username: 'mia', isByRelay: false }

/**
 * Pass the store of an earlier set-up to go on with its notes; `gone` starts empty each time.
 * `signOut` and `fetchRooms` are mocks, so that a test can make a single call fail or hang.
 */
function setUp(store = memoryKeyValue()) {
  const gone: string[] = []
  const forgets =
    (what: string): Forget =>
    async () =>
    ({ username }) =>
      gone.push(`${what} of ${username}`)
  const signOut = vi.fn(forgets('caches'))
  const rooms = { signOut: [signOut], deletion: [forgets('drafts')], ownerless: [forgets('recents')] }
  const fetchRooms = vi.fn(async () => rooms)
  const clock = new ManualClock()
  const notes = new SignOutNotes(fetchRooms, store, clock)
  return { notes, signOut, fetchRooms, gone, store, clock }
}

// A late note skips the `signOut` and `ownerless` rooms, which leaves the drafts alone. With no
// failure the note is removed too, hence the empty store.
test.each([
  ['signing out keeps what the account finds again', { isDeleted: false }, ['caches of mia']],
  [
    'deleting the account keeps nothing',
    { isDeleted: true },
    ['caches of mia', 'drafts of mia', 'recents of mia'],
  ],
  [
    'a deletion told after the sign-out touches nothing that may be somebody else’s',
    { isDeleted: true, isLate: true },
    ['drafts of mia'],
  ],
])('%s', async (_, how, expected) => {
  const { notes, gone, store } = setUp()
  notes.forget({ ...mia, ...how })
  await notes.forgotten()
  expect(gone).toEqual(expected)
  expect(store.keys()).toEqual([])
})

// Mia's caches fail while her other two rooms finish; for Leo not even the rooms arrive. Both
// notes stay, and the next start repeats all of Mia's rooms, finished ones included.
test('what a closed page or a failing room left undone is done at the next start', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const first = setUp()
  first.signOut.mockRejectedValueOnce(new Error('offline'))
  first.notes.forget({ ...mia, isDeleted: true })
  await first.notes.forgotten()
  first.fetchRooms.mockRejectedValueOnce(new Error('offline'))
  first.notes.forget({ account: '', username: 'leo', isDeleted: false, isByRelay: false })
  await first.notes.forgotten()
  expect(first.gone).toEqual(['drafts of mia', 'recents of mia'])

  const next = setUp(first.store)
  next.notes.resume()
  await next.notes.forgotten()
  expect(next.gone.sort()).toEqual(['caches of leo', 'caches of mia', 'drafts of mia', 'recents of mia'])
  expect(next.store.keys()).toEqual([])
})

// `add` writes a note without starting to forget, like a page that closed at once. The welcome
// marks Mia's note as late and removes Ann's and Leo's, so only Mia's drafts go.
test('what is left undone once somebody has signed in never takes what they write', async () => {
  const { notes, store } = setUp()
  const left = { isByRelay: false, account: '' }
  notes.add({ ...left, username: 'mia', isDeleted: true })
  notes.add({ ...left, username: 'ann', isDeleted: true })
  notes.add({ ...left, username: 'leo', isDeleted: false })
  // A name that is free again belongs to whoever takes it.
  notes.welcome('ann')

  const next = setUp(store)
  next.notes.resume()
  await next.notes.forgotten()
  expect([next.gone, store.keys()]).toEqual([['drafts of mia'], []])
})

// The room's promise never settles, so only the 5000 ms limit in `forgotten` can let the next
// account in.
test('the next account waits for the one before, but not for ever', async () => {
  const { notes, signOut, clock } = setUp()
  signOut.mockReturnValueOnce(new Promise(() => {}))
  notes.forget({ ...mia, isDeleted: false })
  const signsIn = vi.fn()
  void notes.forgotten().then(signsIn)
  await settled()
  expect(signsIn).not.toHaveBeenCalled()
  await clock.advance(5000)
  expect(signsIn).toHaveBeenCalled()
})

// The first note lacks `isDeleted` and still counts, as missing flags read as false; a missing
// text, username or key prefix rules a note out.
test.each([
  ['tovra.signedOut.mia', '{"account":"a","username":"mia","at":1}', true],
  ['tovra.signedOut.mia', undefined, false],
  ['tovra.signedOut.mia', '{"account":"a"}', false],
  ['tovra.user', '{"account":"a","username":"mia"}', false],
])('%s with %s', (key, text, isNote) => expect(readSignOutNote(key, text) !== undefined).toBe(isNote))
