/*
 * Checks that a RelayLine built while offline reports the line as back on either status, and that
 * one built afterwards says false, having seen no cut.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { RelayStatus } from '#relay/socket/RelayConnection.ts'
import { Listeners } from '#shared/Listeners.ts'
import { RelayLine } from './RelayLine.ts'

/**
 * Never aborted, so only the status or the clock can end the wait.
 */
const { signal } = new AbortController()

test.each<RelayStatus>(['online', 'pending'])('a cut line is back when it is %s', async (status) => {
  const clock = new ManualClock()
  const statuses = new Listeners<[RelayStatus]>()
  const ctl = { imStatus: 'offline' as RelayStatus, onImStatus: statuses.add }
  const surroundings = { clock, network: { isDown: () => false, onChange: () => () => {} } }
  const isBack = new RelayLine({ ctl, surroundings }).isBack(signal)
  ctl.imStatus = status
  statuses.tell(status)
  await clock.advance(30_000)
  expect(await isBack).toBe(true)
  expect(await new RelayLine({ ctl, surroundings }).isBack(signal)).toBe(false)
})
