/*
 * Checks that only a 404 without an error text, or with a plain "not found" in any letter case,
 * counts as a missing route.
 */
import { expect, test } from 'vitest'
import { isMissingRouteReply } from './missingRoute.ts'

test.each([
  [404, { error: ' NOT FOUND ' }, true],
  [404, {}, true],
  [404, { error: { code: 1 } }, true],
  [404, undefined, true],
  [404, { error: 'delegation not found' }, false],
  [400, {}, false],
])('%d %j: %s', (status, body, missing) => expect(isMissingRouteReply(status, body)).toBe(missing))
