/*
 * Signs out with a chosen number of waiting messages and uploads, then compares how often it asked
 * and whether it went through. The mocked queue and drive read their lists from `waiting`, which
 * each case fills before the call.
 */
import { expect, test, vi } from 'vitest'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { askToSignOut } from './askToSignOut.ts'
import { logout } from './logout.ts'

const waiting = vi.hoisted(() => ({ messages: [] as object[], uploads: [] as object[] }))
vi.mock('./logout.ts', () => ({ logout: vi.fn() }))
vi.mock('#im/data/Messaging.ts', () => ({
  messagingFor: () => ({ outbox: { queue: { ready: Promise.resolve(), items: () => waiting.messages } } }),
}))
vi.mock('#drive/uploads/DriveUploads.ts', () => ({
  driveUploadsFor: () => ({ snapshot: () => ({ uploads: waiting.uploads }) }),
}))

test.each([
  ['without a question when nothing waits', 0, 0, true, 'ann', true],
  ['who agrees to lose what waits', 1, 0, true, 'ann', true],
  ['not who would rather keep it', 1, 0, false, 'ann', false],
  ['not who would rather see files arrive', 0, 1, false, 'ann', false],
  ['not who has come meanwhile', 1, 0, true, 'bob', false],
  ['not who goes on with what is under way', 0, 0, false, 'ann', false],
])('signs out %s', async (_, messages, uploads, isAgreed, username, isOut) => {
  vi.mocked(logout).mockClear()
  waiting.messages = Array.from({ length: messages }, () => ({}))
  waiting.uploads = Array.from({ length: uploads }, () => ({}))
  const ctl = { account: '', username: 'ann', httpAuth: () => ({ base: 'https://relay.test', token: 't' }) }
  // Changes the user while the question is open. With 'bob' the answer is yes, yet no logout may
  // follow.
  const confirm = vi.fn(async () => {
    ctl.username = username
    return isAgreed
  })
  // The same answer serves as `mayEnd`. In the last case nothing waits, so `confirm` isn't called
  // and `mayEnd` alone stops the sign-out.
  await askToSignOut(ctl as unknown as MultiNodeController, confirm, async () => isAgreed)
  // No case has more than one thing waiting, so the sum is also the number of questions.
  expect([confirm.mock.calls.length, vi.mocked(logout).mock.calls.length]).toEqual([
    messages + uploads,
    Number(isOut),
  ])
})
