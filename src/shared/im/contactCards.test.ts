/*
 * Checks which messages count as a contact card, and that a card can't be written for a name that
 * reading would refuse.
 */
import { expect, test } from 'vitest'
import { contactCardText, parseContactCard } from './contactCards.ts'

// Names have 2 to 32 characters; even a line break at the end spoils one.
test.each([
  ['[个人名片] Ann.B', 'ann.b'],
  [`[个人名片] ${'a'.repeat(32)}`, 'a'.repeat(32)],
  [`[个人名片] ${'a'.repeat(33)}`, undefined],
  ['[个人名片] a', undefined],
  ['[个人名片] ann ', undefined],
  ['[个人名片] ann\n', undefined],
  [' [个人名片] ann', undefined],
])('the card %j is of %s', (text, name) => expect(parseContactCard(text)).toBe(name))

test('a card is written only for a name that can be read back', () => {
  expect(contactCardText('Ann')).toBe('[个人名片] ann')
  expect(() => contactCardText('ann b')).toThrow('Invalid contact username')
})
