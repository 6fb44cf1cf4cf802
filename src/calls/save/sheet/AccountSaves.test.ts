/*
 * AccountSaves is driven by a hand-made queue and a manual clock: one call leaves the queue, and
 * its outcome decides whether there is news, which must be gone after three seconds.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { CallSaveOutcome, CallSaveView } from '../callSaveOutcome.ts'
import { AccountSaves, type SavesView } from './AccountSaves.ts'

test.each<[string, CallSaveOutcome, SavesView['saved']]>([
  ['saved is told of for a while', { kind: 'saved', audio: true }, { peer: '助理', audio: true }],
  ['given up isn’t told of', { kind: 'abandoned' }, undefined],
])('a recording that was %s', async (_, outcome, saved) => {
  const clock = new ManualClock()
  const news = new Listeners()
  let entries = [{ callId: 'c1', peerName: '助理', phase: 'attach' } as CallSaveView]
  const queue = { notes: () => [], outcome: () => outcome, snapshot: () => entries, subscribe: news.add }
  const saves = new AccountSaves(queue, 'mia', clock)
  // The store follows the queue only while somebody listens.
  saves.subscribe(() => {})
  // A new array is needed, since the same one counts as unchanged.
  entries = []
  news.tell()
  expect(saves.snapshot().saved).toEqual(saved)
  await clock.advance(3000)
  expect(saves.snapshot().saved).toBeUndefined()
})
