/*
 * Runs both predicates over one table of statuses, so each row shows whether the outcome is open
 * and whether a later try may go better.
 */
import { expect, test } from 'vitest'
import { isPassing, isUncertain } from './isUncertain.ts'

// The booleans are uncertain, then passing; they differ at 401 and 429, where the relay did
// answer.
test.each([
  ['silence', undefined, true, true],
  ['trouble behind the relay', 502, true, true],
  ['a request that took too long', 408, true, true],
  ['one that came too early', 425, true, true],
  ['an old token', 401, false, true],
  ['a relay that wants a rest', 429, false, true],
  ['a refusal', 409, false, false],
  ['a yes', 200, false, false],
])('%s', (_, status, uncertain, passing) =>
  expect([isUncertain({ status }), isPassing({ status })]).toEqual([uncertain, passing]),
)

test('nothing that was never asked is open', () => expect(isUncertain(undefined)).toBe(false))
