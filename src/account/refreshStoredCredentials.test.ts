/*
 * Runs the step after a password change against an in-memory session and a fake controller, and
 * checks what is kept and whether a reconnection takes place. The table covers one window on its
 * own, with and without a remembered sign-in. The tests after it let the stored session and the
 * running app disagree, as they do when another window has changed the store. Outcomes are read
 * back through the session itself, so its rules about whose entries count are exercised too.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { refreshStoredCredentials } from './refreshStoredCredentials.ts'
import { testSession } from './testSession.ts'

const newPassword = { username: 'mia', password: 'new' }

test.each([
  ['no new token: only the password changes', { 'tovra.remember': '1' }, {}, ['new', 'old', 'key'], 0],
  ['the same token again', { 'tovra.remember': '1' }, { token: 'old' }, ['new', 'old', 'key'], 0],
  ['a new token reconnects', { 'tovra.remember': '1' }, { token: 't2' }, ['new', 't2', 'new key'], 1],
  ['nothing is kept for who isn’t remembered', {}, { token: 't2' }, ['new', 'old', undefined], 1],
  [
    'nothing is kept beside somebody whom another window remembers',
    { 'tovra.remember': '1', 'tovra.pw': '', 'tovra.token': '' },
    { token: 't2' },
    [undefined, undefined, undefined],
    1,
  ],
])('after a change of password, %s', async (_, remembered, reply, kept, connections) => {
  // The row's entries are spread last, so they override these defaults; a row without
  // tovra.remember stands for a user who isn't remembered.
  const stored = testSession({
    'tovra.url': 'wss://relay.test',
    'tovra.pw': 'before',
    'tovra.token': 'old',
    'tovra.e2ekey': 'key',
    ...remembered,
  })
  const ctl = {
    relayUrl: '',
    httpAuth: () => ({ base: '', token: 'old' }),
    connect: vi.fn(async () => 'new key'),
  }
  await refreshStoredCredentials(ctl, { ...newPassword, ...reply }, stored)
  expect([stored.password, stored.token, stored.e2eKey]).toEqual(kept)
  expect(ctl.connect).toHaveBeenCalledTimes(connections)
})

test('a change of password leaves alone whoever has signed in in another window', async () => {
  const entries = { 'tovra.user': 'mia', 'tovra.remember': '1', 'tovra.token': 'old', 'tovra.e2ekey': 'key' }
  const store = memoryKeyValue(entries)
  const stored = testSession(entries, store)
  // The store changes under a session that was made for mia, as another window would do it.
  store.set('tovra.user', 'leo')
  const ctl = { relayUrl: 'wss://relay.test', httpAuth: () => null, connect: async () => 'new key' }
  await refreshStoredCredentials(ctl, { ...newPassword, token: 't2' }, stored)
  // With mia back as the user, the reads below look at her entries again. They must be as they
  // were: no password added, and the old token and key still there.
  store.set('tovra.user', 'mia')
  expect([stored.password, stored.token, stored.e2eKey]).toEqual([undefined, 'old', 'key'])
})

test('the app stays in its region though another window has chosen another one', async () => {
  const ctl = { relayUrl: 'wss://cn.test', httpAuth: () => null, connect: vi.fn(async () => 'new key') }
  const stored = testSession({ 'tovra.url': 'wss://intl.test' })
  await refreshStoredCredentials(ctl, { ...newPassword, token: 't2' }, stored)
  // The running app's address wins over the stored one. The last argument is the device id that
  // the session loads, so only its type is checked.
  expect(ctl.connect.mock.calls).toEqual([['wss://cn.test', 't2', 'mia', 'new', expect.any(String)]])
})

test('without a relay there is nothing to reconnect to', async () => {
  const ctl = { relayUrl: '', httpAuth: () => null, connect: vi.fn() }
  await expect(
    refreshStoredCredentials(ctl, { ...newPassword, token: 't2' }, testSession({})),
  ).rejects.toThrow('不知道该连哪台服务器，请重新登录')
})
