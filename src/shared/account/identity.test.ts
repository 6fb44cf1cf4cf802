/*
 * Pins down how untyped replies about an account become typed values. Strict equality is used for
 * the parsed objects because a dropped optional field must be absent, not present as undefined. A
 * bad required field voids the whole result, while a bad optional one only disappears.
 */
import { describe, expect, test } from 'vitest'
import { parseAccountIdentity, parseAccountSecurity } from './identity.ts'

describe('the identity of an account', () => {
  const clean = { bindRequired: false, regime: null, reason: null, bindMethods: [] }
  const consent = { current: '2026-10-21', accepted: true, prompt: false }

  // Unknown regimes and blank reasons turn into null, but a reason with text keeps its outer
  // spaces. A consent record is kept whole or dropped whole, as the last two rows show.
  test.each([
    [{ bindRequired: false }, clean],
    [
      { bindRequired: true, regime: 'overseas', reason: ' 请绑定 ', suggestQuickLogin: false, extra: 1 },
      { ...clean, bindRequired: true, regime: 'overseas', reason: ' 请绑定 ', suggestQuickLogin: false },
    ],
    [
      { ...clean, regime: 'eu', reason: '  ', bindMethods: ['phone_cn', 'email', 'phone_cn'] },
      { ...clean, bindMethods: ['phone_cn'] },
    ],
    [
      { ...clean, consent: { ...consent, extra: 1 } },
      { ...clean, consent },
    ],
    [{ ...clean, consent: { ...consent, current: 'a b' } }, clean],
    [{ ...clean, consent: { current: '1', accepted: true } }, clean],
  ])('%j', (value, identity) => expect(parseAccountIdentity(value)).toStrictEqual(identity))

  test.each([{ bindRequired: 'yes' }, {}, [], null])('nothing is made of %j', (value) =>
    expect(parseAccountIdentity(value)).toBeUndefined(),
  )
})

test('the ways to sign in', () => {
  const security = { hasPassword: true, googleLinked: false, appleLinked: false, phoneBound: true }
  // Later keys win in the spread, so a case can add a field or overwrite a valid one.
  const read = (more: object) => parseAccountSecurity({ ...security, ...more })
  expect(read({ extra: 1 })).toStrictEqual(security)
  expect(read({ phoneMasked: null, phoneVerifiedOnly: true })).toStrictEqual({
    ...security,
    phoneMasked: null,
    phoneVerifiedOnly: true,
  })
  expect(read({ phoneMasked: '1'.repeat(32) })).toHaveProperty('phoneMasked')
  // 33 characters is one over the limit, so only the masked number is lost.
  expect(read({ phoneMasked: '1'.repeat(33) })).toStrictEqual(security)
  expect(read({ phoneMasked: '' })).toStrictEqual(security)
  expect(read({ appleLinked: 0 })).toBeUndefined()
})
