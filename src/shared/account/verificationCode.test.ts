/*
 * Checks what the code field shows after an edit, given its new text and the code before it.
 */
import { expect, test } from 'vitest'
import { normalizeVerificationCode } from './verificationCode.ts'

// With "12" before, "1298765498" leaves "98765498". Its rest after six digits, "98", repeats its
// start, so "987654" wins; a rest of "11" doesn't.
test.each([
  ['typed', '12a34', '', '1234'],
  ['in full width', '１２３４５６', '', '123456'],
  ['too long without a code before', '12345678', '', '123456'],
  ['pasted after a complete code', '111111222222', '111111', '222222'],
  ['pasted before it', '222222111111', '111111', '222222'],
  ['pasted again', '111111111111', '111111', '111111'],
  ['one digit too many', '1111112', '111111', '111111'],
  ['pasted after a part', '12987654', '12', '987654'],
  ['pasted twice after a part', '12987654987654', '12', '987654'],
  ['pasted after a part with a piece of itself', '1298765498', '12', '987654'],
  ['pasted after a part with something else', '1298765411', '12', '129876'],
  ['replaced as a whole', '3333334', '111111', '333333'],
])('a code %s', (_, input, previous, code) => expect(normalizeVerificationCode(input, previous)).toBe(code))

// A length of 4.9 is cut to 4.
test('a code of another length', () => expect(normalizeVerificationCode('12345', '', 4.9)).toBe('1234'))
