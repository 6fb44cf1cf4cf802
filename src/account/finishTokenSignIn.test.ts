/*
 * Checks that a sign-in by token falls back to the password when the relay's key is one byte short
 * of or over 32 bytes.
 */
import { expect, test, vi } from 'vitest'
import { finishTokenSignIn } from './finishTokenSignIn.ts'
import { testSession } from './testSession.ts'

test.each([31, 33])('a key of %i bytes makes the user enter the password', async (length) => {
  const controller = { connectWithKey: vi.fn() }
  const storage = testSession({ 'tovra.pw': 'kept' })
  const key = Buffer.alloc(length).toString('base64')
  const identity = { token: 't', username: 'Mia' }
  const finished = await finishTokenSignIn({
    identity,
    url: 'wss://relay.test',
    controller,
    deviceId: 'm',
    fetcher: async () => Response.json({ key }),
    storage,
  })
  expect(finished).toEqual({ ok: false, needPassword: true, username: 'mia' })
  // The way out comes before the session is written, so the old password survives and no user is
  // stored.
  expect([storage.password, storage.user]).toEqual(['kept', undefined])
})
