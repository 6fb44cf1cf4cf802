/*
 * Covers how account ids are kept by username: once against a bare object whose changes are told
 * by hand, and once against a real controller that two users sign in to in turn.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Changes } from '#relay/changes.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { ScriptedRelay } from '#relay/scriptedRelay.ts'
import { knownAccount, rememberAccount } from './knownAccount.ts'

test('the account is kept once, when the relay tells it, and known at the next start', () => {
  const store = memoryKeyValue()
  const set = vi.spyOn(store, 'set')
  const ctl = { account: '', username: 'mia', changes: new Changes() }
  rememberAccount(ctl, store)
  ctl.changes.tell()
  // The relay has told no account yet, so this first change must store nothing.
  expect(knownAccount(ctl, store)).toBe('')
  ctl.account = 'acct-1'
  // Three changes with the same account lead to one write, because the subscriber compares with
  // the id it kept last.
  for (let i = 0; i < 3; i++) ctl.changes.tell()
  expect(set).toHaveBeenCalledOnce()
  expect(knownAccount({ account: '', username: 'mia' }, store)).toBe('acct-1')
  expect(knownAccount({ account: '', username: 'leo' }, store)).toBe('')
})

test.each(relayNodes)('nobody gets the account of who signs in after them, in region $id', async ({ ws }) => {
  const relay = await ScriptedRelay.start()
  const store = memoryKeyValue()
  const ctl = new MultiNodeController(relay.adapters, store)
  rememberAccount(ctl, store)
  // Both sign-ins share one controller and one store. If the username changed while the former
  // account still stood, leo would be stored with the id of mia.
  for (const username of ['mia', 'leo']) {
    const claims = btoa(JSON.stringify({ sub: `id of ${username}`, sid: '1' })).replaceAll('=', '')
    ctl.connectWithKey(ws, `${claims}.proof`, username, relay.key, 'phone')
    ctl.close()
  }
  const known = ['mia', 'leo'].map((username) => knownAccount({ account: '', username }, store))
  expect(known).toEqual(['id of mia', 'id of leo'])
})
