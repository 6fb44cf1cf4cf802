/*
 * Checks which ids and replies of the computer are read as records of a call's messages, and what
 * is left of those that are only partly usable.
 */
import { expect, test } from 'vitest'
import { isCallDeliveryId, parseCallDeliveryRecord, withdrawOutcome } from './deliveryRecords.ts'

// "call:a:" has 7 characters, so 193 more reach the limit of 200 exactly and 194 exceed it.
test.each([
  ['call:a:b', true],
  [`call:a:${'b'.repeat(193)}`, true],
  [`call:a:${'b'.repeat(194)}`, false],
  ['call::b', false],
  ['call:a:', false],
  ['group:a:b', false],
])('%s', (id, isValid) => expect(isCallDeliveryId(id)).toBe(isValid))

const [a, b] = ['call:x:a', 'call:x:b']
const marked = { callDelivery: 1 }

// Ids are listed once, and one that was read is taken out of the requeued list. A malformed id
// voids an event's lists, but a result can still fall back on its withdrawn id.
test.each([
  [
    { type: 'inserted', id: a, deliveryConsumed: true, ...marked },
    { kind: 'inserted', id: a, consumed: true },
  ],
  [{ type: 'inserted', id: a }, undefined],
  [
    { type: 'queued', id: a, ahead: -1, ...marked },
    { kind: 'queued', id: a },
  ],
  [
    { type: 'call-read', ids: [a, a], requeued: [a, b], ...marked },
    { kind: 'read', ids: [a], requeued: [b] },
  ],
  [{ type: 'call-read', ids: [a, 'b'], ...marked }, undefined],
  [{ type: 'call-read', ids: [a] }, undefined],
  [
    { type: 'delivery-withdrawn', id: a },
    { kind: 'withdrawn', id: a },
  ],
  [
    { outcome: 'queued', messageId: a, ahead: 2, ...marked },
    { kind: 'queued', id: a, ahead: 2 },
  ],
  [
    { callIds: [b], deliveryWithdrawn: a, ...marked },
    { kind: 'read', ids: [b], withdrawn: a },
  ],
  [
    { callIds: ['b'], deliveryWithdrawn: a, ...marked },
    { kind: 'withdrawn', id: a },
  ],
  [{ type: 'text-delta', ...marked }, { kind: 'marked' }],
  [{ ok: true }, undefined],
  [undefined, undefined],
])('%j', (value, record) => expect(parseCallDeliveryRecord(value)).toEqual(record))

// The outcome may come inside an object or as a bare string.
test.each([
  [{ outcome: 'read' }, 'read'],
  ['withdrawn', 'withdrawn'],
  [{ outcome: 'gone' }, undefined],
  [null, undefined],
])('%j', (reply, outcome) => expect(withdrawOutcome(reply)).toBe(outcome))
