import { expect, test } from 'vitest'
import { AccountDeletion, needsReauth } from './accountDeletion.ts'

test('an account is deleted only by who types its name and proves to own it', () => {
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
  const state = { confirmation: ' MIA ', password: '', busy: false, error: '', offersSignIn: false }
  expect(deletion(false).canDelete(state)).toBe(true)
  expect(deletion().canDelete(state)).toBe(false)
  expect(deletion().canDelete({ ...state, password: 'x' })).toBe(true)
  expect(deletion(false).canDelete({ ...state, confirmation: 'mi' })).toBe(false)
  expect(deletion(false, '').canDelete({ ...state, confirmation: '' })).toBe(false)

  const refused = { ok: false, code: 'reauth_required', error: '' } as const
  expect(needsReauth(refused)).toBe(true)
  expect(needsReauth({ ...refused, body: { reason: 'sign_in_method_recently_added' } })).toBe(false)
})
