import { expect, test } from 'vitest'
import { isSendKey } from './sendMode.ts'

const enter = { key: 'Enter', shiftKey: false, isComposing: false }

test.each([
  ['Enter sends', true, enter, false, true],
  ['unless the user wants lines from it', false, enter, false, false],
  ['with Shift it makes a line', true, { ...enter, shiftKey: true }, false, false],
  ['an input method takes it first', true, enter, true, false],
  ['also when only the event knows', true, { ...enter, isComposing: true }, false, false],
  ['other keys write', true, { ...enter, key: 'a' }, false, false],
])('%s', (_, enterSends, press, composing, sends) =>
  expect(isSendKey(enterSends, press, composing)).toBe(sends),
)
