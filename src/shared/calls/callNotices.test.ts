/*
 * Checks the guards for the two notices that a computer sends about call tasks, the message that
 * passes a read on, and the lists of ids, features and voices. The tables lay their fields over a
 * valid notice, so a row shows just what makes the difference.
 */
import { describe, expect, test } from 'vitest'
import { callServerFeatures, callStartFeatures } from './callFeatures.ts'
import { capCallIds, hostCallReadReply, isCallAnnounce, isCallRead } from './callNotices.ts'
import { allowedVideoVoices, videoCallVoices } from './standardVoices.ts'

const announce = { type: 'call-announce', sessionId: 's', key: 'k', text: 't', outcome: 'done' }
const read = { type: 'call-read', sessionId: 's', callIds: ['a'] }

// The limits are tried at their edge: 20,000 characters of text pass and 20,001 don't. Both id
// lists may be missing, and an empty one is fine here, unlike an empty id in it.
test.each([
  [{}, true],
  [{ text: 'x'.repeat(20_000), callIds: [], requeued: ['a'] }, true],
  [{ text: 'x'.repeat(20_001) }, false],
  [{ text: '' }, false],
  [{ key: 'x'.repeat(513) }, false],
  [{ sessionId: 'x'.repeat(257) }, false],
  [{ outcome: 'late' }, false],
  [{ callIds: [''] }, false],
  [{ callIds: Array(4097).fill('a') }, false],
  [{ type: 'call-read' }, false],
])('an announcement with %j', (fields, isValid) =>
  expect(isCallAnnounce({ ...announce, ...fields })).toBe(isValid),
)

// At least one id must be named in the two lists together, so an empty `callIds` passes only
// beside a filled `requeued`. It can't be missing, though.
test.each([
  [{}, true],
  [{ own: true }, true],
  [{ own: false }, false],
  [{ callIds: [] }, false],
  [{ callIds: [], requeued: ['a'] }, true],
  [{ callIds: undefined, requeued: ['a'] }, false],
  [{ requeued: 'a' }, false],
])('a read notice with %j', (fields, isValid) => expect(isCallRead({ ...read, ...fields })).toBe(isValid))

test('a read is passed on with what it says', () => {
  const notice = { type: 'call-read', sessionId: 's', callIds: ['a'], requeued: [] } as const
  // The lists are written again because `as const` makes them readonly, which `CallRead` doesn't
  // accept.
  const given = { ...notice, callIds: ['a'], requeued: [] }
  // The strict comparison also fails on a key that holds undefined: an empty `requeued` must leave
  // no key behind.
  expect(hostCallReadReply(given)).toStrictEqual({ t: 'hostCallRead', sessionId: 's', callIds: ['a'] })
  expect(hostCallReadReply({ ...given, own: true, requeued: ['b'] })).toStrictEqual({
    t: 'hostCallRead',
    sessionId: 's',
    callIds: ['a'],
    own: true,
    requeued: ['b'],
  })
})

test('32 distinct ids are kept', () => {
  const ids = Array.from({ length: 40 }, (_, at) => `id${at}`)
  // Repeated and invalid ids don't count as dropped: 40 distinct ones less 32 make 8.
  expect(capCallIds([...ids, ...ids.slice(0, 5), 7, '', 'x'.repeat(513)])).toEqual({
    ids: ids.slice(0, 32),
    dropped: 8,
  })
  expect(capCallIds(undefined)).toEqual({ ids: [], dropped: 0 })
})

describe('features', () => {
  test.each([
    ['code', 'code'],
    ['assistant', 'code'],
    ['colleague', undefined],
  ])('of a call with a %s', (role, announced) =>
    expect(callStartFeatures(role)).toEqual({ progress: true, withdraw: true, role: announced }),
  )

  // The features come out in the order of our own list, not the server's.
  test.each([
    [{ features: ['code', 'x', 'covered'] }, ['covered', 'code']],
    [{ features: 'code' }, []],
    [null, []],
  ])('of a server that says %j', (message, features) =>
    expect([...callServerFeatures(message)]).toEqual(features),
  )
})

test('video calls use the allowed voices in our order', () => {
  const [first, second] = videoCallVoices
  expect(new Set(videoCallVoices).size).toBe(19)
  expect(allowedVideoVoices([second, 'x', first])).toEqual([first, second])
  expect(allowedVideoVoices('x')).toEqual([])
})
