/*
 * Tests how a dial sent by the relay is read and what is then concluded from it. The tests lay a
 * few fields over one minimal record and pass the result through normalizeDial. The dial that
 * comes out is compared directly or handed on to isOutboundCallFinal and liveCallPhase.
 */
import { expect, test } from 'vitest'
import { isOutboundCallFinal, liveCallPhase, normalizeDial } from './dial.ts'

/**
 * Nothing here can be left out, so the first test can walk these keys and expect undefined for
 * each one removed. An empty number passes, because only its type is checked.
 */
const small = { id: 'd', to: '', status: 'dialing', createdAt: 5, turns: [] }
const read = (fields: object) => normalizeDial({ ...small, ...fields })

test('a dial needs its id, number, state, time and lines; anything else may be missing or broken', () => {
  const clean = { ...small, calleeName: '', onBehalfOf: '', opening: '', task: '', hangup: false }
  // The time lies past the latest one accepted, and an origin whose only field is unreadable is
  // dropped whole.
  const broken = { calleeName: 1, outcome: 'lost', hangup: 'yes', scheduledAt: 1e300, origin: { world: 'x' } }
  expect(read(broken)).toEqual(clean)
  for (const field of Object.keys(small)) expect(read({ [field]: undefined })).toBeUndefined()
})

test.each([
  ['a place that the batch hasn’t got', { batchId: 'b', batchIndex: 3, batchSize: 2 }, { batchId: 'b' }],
  ['a place without a batch', { batchIndex: 1, batchSize: 2 }, {}],
  [
    'the next try without its number',
    { nextRetry: { id: 'e', status: 'scheduled' } },
    { nextRetry: { attempt: 2, scheduledAt: 0 } },
  ],
  ['an explanation in many lines', { outcomeDetail: ' a \n\n b' }, { outcomeDetail: 'a b' }],
  ['an endless explanation', { outcomeDetail: 'a'.repeat(300) }, { outcomeDetail: 'a'.repeat(200) }],
  ['a guess at no duration', { durationEstimated: true }, { hangup: false }],
])('%s', (_, fields, kept) => {
  const dial = read(fields)
  expect(dial).toMatchObject(kept)
  // toMatchObject overlooks surplus keys, so this checks that a rejected field is really absent
  // and not merely undefined.
  for (const field of Object.keys(fields)) expect(field in dial!).toBe(field in kept)
})

test('one line that can’t be read spoils the dial, and only added lines have a fate', () => {
  expect(read({ turns: [{ role: 'system', content: '' }] })).toBeUndefined()
  // The number 1 isn't true, so delivered becomes false for the owner's line. The user's line
  // loses both delivered and by.
  const line = { content: '快', at: 1, delivered: 1, by: 'owner', question: ' ' }
  expect(read({ turns: ['owner', 'user'].map((role) => ({ role, ...line })) })?.turns).toEqual([
    { role: 'owner', content: '快', at: 1, delivered: false, by: 'owner' },
    { role: 'user', content: '快', at: 1 },
  ])
})

// An inferred answer can still change, while a receipt or an unknown outcome settles the call. The
// relay's own final: false outweighs even a cancelled status.
test.each([
  [false, { status: 'ended', outcome: 'answered', outcomeSource: 'inferred' }],
  [true, { status: 'ended', outcome: 'answered', outcomeSource: 'receipt' }],
  [true, { status: 'failed', outcome: 'unknown' }],
  [true, { status: 'cancelled' }],
  [false, { status: 'cancelled', final: false }],
])('it is final: %s', (isFinal, fields) => expect(isOutboundCallFinal(read(fields)!)).toBe(isFinal))

test('a conversation lasts since its first word', () => {
  // A time of 0 means unknown, so the talk counts from 9. While dialing, the lines are ignored and
  // createdAt, 5, is used.
  const turns = [0, 9].map((at) => ({ role: 'user', content: '', at }))
  expect(liveCallPhase(read({ status: 'in_call', turns })!)).toEqual({ phase: 'talking', since: 9 })
  expect(liveCallPhase(read({ turns })!)).toEqual({ phase: 'dialing', since: 5 })
})
