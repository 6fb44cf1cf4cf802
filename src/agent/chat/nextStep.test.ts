/*
 * Checks which step follows from a conversation's state, one case per row. Each row lays its
 * changes over a calm base state, so it names just the fields that matter to it, and several rows
 * set two conditions at once to pin which of them wins.
 */
import { expect, test } from 'vitest'
import { type ConversationState, nextStep } from './nextStep.ts'

/**
 * On its own this state gives 'wait'. A field that started out due here would change the result of
 * rows that don't mention it.
 */
const quiet: ConversationState = {
  isOpen: true,
  isInReach: true,
  run: 'none',
  hasRunToFollow: false,
  isHistoryDue: false,
  isHistoryKnown: true,
  areDeliveriesDue: false,
  isQueueDue: false,
}

// With deliveries and history both due, 'deliver' comes first. A due history gives 'refresh'
// beside a followed run, 'catch-up' under a lost one and 'wait' while the run is ending.
test.each<[string, Partial<ConversationState>, string]>([
  ['nothing is due', {}, 'wait'],
  ['a closed conversation', { isOpen: false, isHistoryDue: true, areDeliveriesDue: true }, 'wait'],
  ['messages may not have arrived', { areDeliveriesDue: true, isHistoryDue: true }, 'deliver'],
  ['the same without a link', { areDeliveriesDue: true, isInReach: false }, 'wait'],
  ['something changed', { isHistoryDue: true }, 'catch-up'],
  ['something changed during a run', { isHistoryDue: true, run: 'followed' }, 'refresh'],
  ['something changed while the run is read to its end', { isHistoryDue: true, run: 'ending' }, 'wait'],
  ['the link came back under a run', { isHistoryDue: true, run: 'lost' }, 'catch-up'],
  ['a run was found', { hasRunToFollow: true }, 'follow'],
  ['the run that was lost was found', { hasRunToFollow: true, run: 'lost' }, 'follow'],
  ['a run was found while another is shown', { hasRunToFollow: true, run: 'followed' }, 'wait'],
  ['a message may have its turn', { isQueueDue: true }, 'drain'],
  ['a message waits for a run', { isQueueDue: true, run: 'followed' }, 'wait'],
  ['a message waits for a run that nobody sees', { isQueueDue: true, run: 'lost' }, 'wait'],
  ['a message waits for the link', { isQueueDue: true, isInReach: false }, 'wait'],
  ['a message waits for a computer that is off', { isQueueDue: true, isHistoryKnown: false }, 'wait'],
])('%s', (_, changes, step) => expect(nextStep({ ...quiet, ...changes })).toBe(step))
