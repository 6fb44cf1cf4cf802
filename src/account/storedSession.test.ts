/*
 * Checks that a stored session neither hands out nor deletes credentials once the store names
 * somebody else.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { testSession } from './testSession.ts'

test.each([
  ['the same person, written differently, keeps the credentials', 'Mia ', 't1'],
  ['somebody else doesn’t get them', 'leo', undefined],
  ['nobody leaves them to be forgotten here', '', 't1'],
])('of whom another window has stored since, %s', (_, user, token) => {
  const entries = { 'tovra.user': 'mia', 'tovra.token': 't1' }
  const store = memoryKeyValue(entries)
  const stored = testSession(entries, store)
  // Writing past the `user` setter, as another window would, leaves the session's owner at `mia`.
  store.set('tovra.user', user)
  expect(stored.token).toBe(token)
})

test.each(['forgetStoredCredentials', 'forgetEverything'] as const)('%s leaves others alone', (forget) => {
  const entries = { 'tovra.user': 'mia', 'tovra.remember': '1', 'tovra.token': 't1' }
  const store = memoryKeyValue(entries)
  const stored = testSession(entries, store)
  store.set('tovra.user', 'leo')
  stored[forget]()
  expect([stored.user, stored.remember]).toEqual(['leo', true])
  // While `leo` is stored the token reads as `undefined` anyway; only with `mia` back does it show
  // that nothing was deleted.
  store.set('tovra.user', 'mia')
  expect(stored.token).toBe('t1')
})
