/*
 * Pins down how a hint and an address lead to a provider, for the icon that is shown, for signing
 * in and for the default icon. The first table covers exact words and domains, the second the
 * looser search through the text.
 */
import { expect, test } from 'vitest'
import { defaultMailIconFor, mailOAuthProviderOf, mailProviderOf } from './mailProviderOf.ts'

// "custom" is itself a known word and beats qq.com, while "auto" is none and leaves the choice to
// the address.
test.each([
  ['Outlook / Hotmail', 'ann@firm.example', 'outlook'],
  ['auto', 'ann@mail.yahoo.co.jp.', 'yahoo'],
  ['custom', 'ann@qq.com', 'custom'],
  [undefined, 'ann@notqq.com', undefined],
  [undefined, 'ann@', undefined],
  [undefined, '@qq.com', undefined],
])('the hint %s and the address %s name %s', (hint, address, provider) =>
  expect(mailProviderOf(hint, address)).toBe(provider),
)

test.each([
  ['gmail', 'ann@firm.example', 'gmail', 'gmail'],
  ['', 'ann@gmail.com', 'gmail', 'gmail'],
  ['', 'ann@notgmail.com', undefined, 'custom'],
  ['auto', 'ann@hotmail.fr', 'outlook', 'outlook'],
  ['custom', 'ann@mail.qq.example', undefined, 'qq'],
  ['custom', 'qq@firm.example', undefined, 'custom'],
])('with the hint "%s" %s signs in with %s and shows %s', (providerHint, email, provider, id) => {
  expect(mailOAuthProviderOf({ providerHint, email })).toBe(provider)
  expect(defaultMailIconFor({ providerHint, email })).toEqual({ kind: 'provider', id })
})
