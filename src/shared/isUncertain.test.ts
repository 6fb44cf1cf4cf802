import { expect, test } from 'vitest'
import { isUncertain } from './isUncertain.ts'

test.each([
  ['silence', undefined, true],
  ['trouble behind the relay', 502, true],
  ['a request that took too long', 408, true],
  ['a refusal', 409, false],
  ['a yes', 200, false],
])('%s', (_, status, expected) => expect(isUncertain({ status })).toBe(expected))

test('nothing that was never asked is open', () => expect(isUncertain(undefined)).toBe(false))
