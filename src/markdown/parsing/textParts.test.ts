/*
 * Pins where partEnd cuts a text when a line costs 50 on top of its letters.
 */
import { expect, test } from 'vitest'
import { partEnd } from './textParts.ts'

// In the second case a line costs 2 + 50 = 52, so 520 pays for ten lines, which end at 20.
test.each([
  ['all of a short text', 'a\nb', 200, 3],
  ['few short lines', 'a\n'.repeat(100), 520, 20],
  ['many letters of a long one', 'a'.repeat(1000), 520, 520],
  ['nothing', '', 520, 0],
])('%s', (_, text, cost, end) => expect(partEnd(text, 0, cost)).toBe(end))
