/*
 * Pins down how typed account ids are sorted into phone, email or username, how mainland numbers
 * are shown, and how a profile yields its account key and bindings.
 */
import { expect, test } from 'vitest'
import { accountBindings, classifyAccountId, formatMainlandPhone, profileAccountKey } from './accountIds.ts'

// `12800138000` stays a username because the second digit must be 3 to 9. Spaces and hyphens go
// only when the rest is a mobile number, so `Li-Lei 2` keeps its own.
test.each([
  ['138-0013 8000', 'phone', '+8613800138000'],
  ['\u202a+86 138 0013 8000\u202c', 'phone', '+8613800138000'],
  ['86 13800138000', 'phone', '+8613800138000'],
  ['+8613800138000', 'phone', '+8613800138000'],
  ['12800138000', 'username', '12800138000'],
  [' Me@Example.org ', 'email', 'me@example.org'],
  [' Li-Lei 2 ', 'username', 'li-lei 2'],
  ['  ', 'username', ''],
  [undefined, 'username', ''],
])('%j is looked up as %s', (input, kind, value) => expect(classifyAccountId(input)).toEqual({ kind, value }))

// `86123456789` loses its 86 and has nine digits left, too few for 3-4-4, so the whole text comes
// back.
test.each([
  ['+8613800138000', '138 0013 8000'],
  [' 8613800138000 ', '138 0013 8000'],
  ['13800138000', '138 0013 8000'],
  [' +1 555 0100 ', '+1 555 0100'],
  ['86123456789', '86123456789'],
  [null, ''],
])('%j is shown as %j', (value, shown) => expect(formatMainlandPhone(value)).toBe(shown))

test('a profile names its account', () => {
  expect(profileAccountKey({ username: ' Li ' }, 'x')).toBe('li')
  expect(profileAccountKey({}, ' X ')).toBe('x')
  expect(profileAccountKey(undefined, undefined)).toBe('')
  expect(accountBindings({ email: ' a@b.c ', phone: 5 })).toEqual([
    { kind: 'username', value: '', bound: false },
    { kind: 'phone', value: '', bound: false },
    { kind: 'email', value: 'a@b.c', bound: true },
  ])
})
