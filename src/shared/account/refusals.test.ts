/*
 * Checks that a demand for a phone number is recognized at the top level, nested under error, or
 * in unparsed JSON, and that message and action have fallbacks.
 */
import { expect, test } from 'vitest'
import { parsePhoneBindingError } from './refusals.ts'

const code = 'phone_binding_required'
const unnamed = 'HTTP 451 phone_binding_required'

// A slash plus 63 characters is the longest path accepted; one more, or a full address, gives
// '/account'.
test.each<[unknown, string, string]>([
  [{ code, error: '请先绑定手机号', action: '/account/phone' }, '请先绑定手机号', '/account/phone'],
  [{ error: { code, message: '', action: '/account/phone' } }, unnamed, '/account/phone'],
  [{ code, error: { message: '先绑定' }, action: 'https://evil.example' }, '先绑定', '/account'],
  [JSON.stringify({ code, action: `/${'a'.repeat(63)}` }), unnamed, `/${'a'.repeat(63)}`],
  [{ code, action: `/${'a'.repeat(64)}` }, unnamed, '/account'],
])('%j asks for a phone number', (body, message, action) =>
  expect(parsePhoneBindingError(451, body)).toEqual({ status: 451, code, message, action }),
)

// Status and code must both match.
test.each([
  [403, { code }],
  [451, { code: 'other' }],
  [451, 'not JSON'],
  [451, null],
])('%d %j is something else', (status, body) => expect(parsePhoneBindingError(status, body)).toBeUndefined())
