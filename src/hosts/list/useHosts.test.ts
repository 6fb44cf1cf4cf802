/*
 * Runs nextHostsState through a table whose columns are the status, hostsSeen, the state before
 * and the state expected after.
 */
import { expect, test } from 'vitest'
import { nextHostsState } from './useHosts.ts'

// The state before matters while connecting: "missing" stays as it is, but "settled" falls back to
// "awaited" once the list is no longer seen.
test.each([
  ['connecting', false, 'awaited', 'awaited'],
  ['online', false, 'awaited', 'awaited'],
  ['online', true, 'awaited', 'settled'],
  ['offline', false, 'awaited', 'missing'],
  ['connecting', false, 'missing', 'missing'],
  ['online', true, 'missing', 'settled'],
  ['pending', false, 'awaited', 'settled'],
  ['pending', false, 'missing', 'settled'],
  ['offline', true, 'settled', 'settled'],
  ['connecting', false, 'settled', 'awaited'],
] as const)('%s, with the list %s, makes of "%s" "%s"', (status, hostsSeen, before, after) =>
  expect(nextHostsState(before, { status, hostsSeen })).toBe(after),
)
