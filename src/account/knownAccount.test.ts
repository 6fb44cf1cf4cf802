import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Changes } from '#relay/changes.ts'
import { knownAccount, rememberAccount } from './knownAccount.ts'

test('the account is kept once, when the relay tells it, and known at the next start', () => {
  const store = memoryKeyValue()
  const set = vi.spyOn(store, 'set')
  const ctl = { account: '', username: 'mia', changes: new Changes() }
  rememberAccount(ctl, store)
  ctl.changes.tell()
  expect(knownAccount(ctl, store)).toBe('')
  ctl.account = 'acct-1'
  for (let i = 0; i < 3; i++) ctl.changes.tell()
  expect(set).toHaveBeenCalledOnce()
  expect(knownAccount({ account: '', username: 'mia' }, store)).toBe('acct-1')
  expect(knownAccount({ account: '', username: 'leo' }, store)).toBe('')
})
