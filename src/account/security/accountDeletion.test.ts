/*
 * Tests `AccountDeletion` without any interface: first what must be typed before it may delete,
 * then which answers count as a deletion. `confirmed` prepares an instance that is ready to submit
 * against a fake relay, and the tests vary the reply or the signed-in account.
 */
import { expect, test, vi } from 'vitest'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { AccountDeletion, needsReauth } from './accountDeletion.ts'

const request = 'POST /account/delete-self'
/**
 * Puts the deletion in `fresh` mode, so `submit` goes through without a password.
 */
const withoutPassword = { hasPassword: false } as never

test('an account is deleted only by who types its name and proves to own it', () => {
  // Leaving out `hasPassword` means no `authMethods` at all, which counts as having a password.
  const deletion = (hasPassword?: boolean, username = 'mia') =>
    new AccountDeletion(
      {
        username,
        account: '',
        httpAuth: () => null,
        authMethods: hasPassword === undefined ? undefined : ({ hasPassword } as never),
      },
      () => {},
    )
  // Differs from 'mia' in case and outer spaces, both of which the comparison ignores.
  const state = { confirmation: ' MIA ', password: '', busy: false, error: '', offersSignIn: false }
  expect(deletion(false).canDelete(state)).toBe(true)
  expect(deletion().canDelete(state)).toBe(false)
  expect(deletion().canDelete({ ...state, password: 'x' })).toBe(true)
  expect(deletion(false).canDelete({ ...state, confirmation: 'mi' })).toBe(false)
  // With no name known, an empty confirmation would match it; the separate test for an empty
  // username prevents that.
  expect(deletion(false, '').canDelete({ ...state, confirmation: '' })).toBe(false)

  const refused = { ok: false, code: 'reauth_required', error: '' } as const
  expect(needsReauth(refused)).toBe(true)
  // The same code, but with a reason that signing in again wouldn't cure.
  expect(needsReauth({ ...refused, body: { reason: 'sign_in_method_recently_added' } })).toBe(false)
})

function confirmed(reply: Parameters<typeof testRelay>[1][string]) {
  const { ctl, replies } = testRelay('mia', { [request]: reply })
  // Changes `ctl` in place, so a test can later swap the account under the running deletion.
  const signedIn = Object.assign(ctl, { account: 'acct-1', authMethods: withoutPassword })
  const deleted = vi.fn()
  const deletion = new AccountDeletion(signedIn, deleted, '注销失败,稍后再试')
  deletion.edit({ confirmation: 'mia' })
  return { ctl: signedIn, deletion, deleted, replies }
}

test('an answer that comes after somebody else has signed in still tells who is gone', async () => {
  const { reply, give } = heldReply<object>()
  const { ctl, deletion, deleted } = confirmed(() => reply)
  const submitted = deletion.submit()
  // Happens while the reply is held back, after `submit` has noted the owner. The report must
  // therefore name `acct-1` and say that it is no longer signed in.
  Object.assign(ctl, { account: 'acct-2', username: 'leo' })
  give({ ok: true })
  await submitted
  expect(deleted.mock.calls).toEqual([[{ account: 'acct-1', username: 'mia', isStillSignedIn: false }]])
})

const lost = () => Promise.reject(new TypeError('Failed to fetch'))

test.each([
  ['an answer that gets lost', lost, /./],
  ['word of some trouble', 502, /./],
  ['an answer that says nothing', {}, /^注销失败,稍后再试$/],
])('%s deletes nothing here, and the next try may', async (_, reply, told) => {
  // The third case succeeds as a request but lacks `ok: true`, so it brings up the text that
  // `confirmed` passed in.
  const { deletion, deleted, replies } = confirmed(reply)
  // An expired sign-in is refused in the same way as an account that is gone.
  replies['GET /account/me'] = 401
  await deletion.submit()
  expect(deletion.snapshot()).toMatchObject({ busy: false, error: expect.stringMatching(told) })
  expect(deleted).not.toHaveBeenCalled()

  // The same instance is used again without another edit: the failure must have released `busy`
  // and kept the typed name, or this submission would stop at `canDelete`.
  replies[request] = { ok: true }
  await deletion.submit()
  expect(deleted.mock.calls).toEqual([[{ account: 'acct-1', username: 'mia', isStillSignedIn: true }]])
})
