/*
 * Checks what is kept and what is dropped on forgetting: begun but unsent conversations by their
 * ids, and project groups by account. Both tests use key-value stores in memory.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { forgetProjectGroups } from './forgetSessions.ts'
import { NewSession } from './list/NewSession.ts'

test('what was begun and never sent is found again in its folder', () => {
  const storage = memoryKeyValue()
  // Each call makes a new object over the same storage, so an id found again can only come from
  // there.
  const open = () => new NewSession('ann', 'mac', storage)
  const id = open().begin('/w/app')
  open().begin('/w/web')
  open().forget(['other'])
  expect(open().resume('/w/app')).toBe(id)
  open().forget(['other', id])
  expect(open().resume('/w/app')).not.toBe(id)
  expect(open().resume('/w/web')).not.toBe(open().begin('/w/web'))
})

test('a deleted account takes its open groups along, nobody else’s', () => {
  const keys = ['tovra.code.projectGroups.v1:ann|mac', 'tovra.code.projectPins.v1:ann|pc']
  // "anna" starts with "ann"; only the bar after the account name in the prefix keeps her key from
  // being removed too.
  const others = ['tovra.code.projectGroups.v1:anna|mac', 'tovra.lastTab']
  const store = memoryKeyValue(Object.fromEntries([...keys, ...others].map((key) => [key, '[]'])))
  forgetProjectGroups({ account: 'ann' }, store)
  expect(store.keys()).toEqual(others)
})
