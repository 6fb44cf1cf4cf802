/*
 * Tests both halves of the sync of a transcript: the cursor that tells what is held, and the
 * joining of a reply with the loaded window. The same cursor must be used for both, since a delta
 * is accepted only if its base is the cursor's `n`. Messages are made from their place, so that
 * ids, roles and hashes can be worked out from numbers.
 */
import { describe, expect, test } from 'vitest'
import { applySessionSync, buildSyncCursor, SessionSyncMismatchError } from './sessionSync.ts'
import { wireHash } from './wireHash.ts'

/**
 * Even places are the user's and odd ones the assistant's; the counts of user turns below rest on
 * that.
 */
const message = (at: number, role = at % 2 ? 'assistant' : 'user') => ({
  id: `m${at}`,
  role,
  wireHash: wireHash(at),
})
/**
 * `to` is exclusive: from 10 to 13 gives m10, m11 and m12.
 */
const messages = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => message(from + i))
const previous = { storageGeneration: 'g', revision: 7, fusionRuns: [{ createdAt: 1 }, { createdAt: 5 }] }

describe('the cursor', () => {
  test('points behind the last message with a known hash', () => {
    // The draft has no hash, so the anchor is m12 at index 2, and `n` is 10 + 2 + 1 = 13.
    const loaded = [...messages(10, 13), { id: 'draft', role: 'user' }]
    expect(buildSyncCursor({ messages: loaded, msgOffset: 10 }, previous)).toEqual({
      g: 'g',
      r: 7,
      n: 13,
      last: 'm12',
      recent: [10, 11, 12].map(wireHash).join(''),
    })
  })

  test('names the hashes without a gap, 80 at most', () => {
    // 'x' isn't a hash of eleven characters, so the walk back from the last message stops there
    // and m0 is left out too.
    const broken = [message(0), { ...message(1), wireHash: 'x' }, message(2)]
    expect(buildSyncCursor({ messages: broken, msgOffset: 0 }, previous)?.recent).toBe(wireHash(2))
    const recent = buildSyncCursor({ messages: messages(0, 100), msgOffset: 0 }, previous)?.recent
    // 80 hashes of 11 characters; of the places 0 to 99 these are 20 to 99.
    expect(recent).toHaveLength(880)
    expect(recent?.startsWith(wireHash(20))).toBe(true)
  })

  test.each([
    [messages(0, 1), undefined],
    [messages(0, 1), { ...previous, storageGeneration: '' }],
    [messages(0, 1), { ...previous, revision: '7' }],
    [[{ id: 'm', role: 'user' }], previous],
    [[{ ...message(0), id: '' }], previous],
    [[], previous],
  ])('is missing without a basis: %j %j', (loaded, record) =>
    expect(buildSyncCursor({ messages: loaded, msgOffset: 0 }, record)).toBeUndefined(),
  )
})

describe('a reply', () => {
  // The places 10 to 19 are loaded, and before them are the user's five at 0, 2, 4, 6 and 8. The
  // cursor made from this has `n` 20 and `last` m19.
  const window = { messages: messages(10, 20), msgOffset: 10, userTurnsBefore: 5 }
  const cursor = buildSyncCursor(window, previous)!
  const delta = (entries: unknown, msgTotal: unknown, more: object = {}) =>
    applySessionSync(
      window,
      previous,
      { title: 't', msgTotal, sync: { mode: 'delta', base: 20, entries, ...more } },
      cursor,
    )
  const entry = (at: number) => ({ at, message: { id: `new${at}`, role: 'assistant' } })

  test.each([{ title: 't' }, { sync: [] }, { sync: { mode: 'other' } }])(
    'without changes is a full record: %j',
    (reply) => expect(applySessionSync(window, previous, reply, cursor)).toBeUndefined(),
  )

  test('says that nothing changed, or starts anew', () => {
    // No cursor is passed, for neither of these modes looks at it.
    const read = (sync: object) => applySessionSync(window, previous, { title: 't', sync }, undefined)
    expect(read({ mode: 'unchanged' })).toEqual({ kind: 'unchanged', reply: { title: 't' } })
    const reset = { kind: 'record', record: { title: 't' }, mode: 'reset' }
    expect(read({ mode: 'reset', reason: 'truncated' })).toEqual({
      ...reset,
      replace: true,
      reason: 'truncated',
    })
    expect(read({ mode: 'reset', reason: 'other' })).toEqual({ ...reset, replace: false, reason: 'other' })
    expect(read({ mode: 'reset' })).toEqual({ ...reset, replace: false })
  })

  // The rebuilt part starts at the anchor, place 19, or at an earlier changed place: 17 gives
  // new17, m18, m19. A change at 3 lies before the loaded part, so the start is held at 10 and the
  // changed message itself isn't taken in.
  test.each([
    ['nothing new', undefined, 20, ['m19'], 19],
    ['new messages', [entry(20), entry(21)], 22, ['m19', 'new20', 'new21'], 19],
    ['a changed one', [entry(17)], 20, ['new17', 'm18', 'm19'], 17],
    ['one changed before the loaded part', [entry(3)], 20, messages(10, 20).map(({ id }) => id), 10],
  ])('joins %s with the loaded part', (_, entries, msgTotal, ids, msgOffset) => {
    const result = delta(entries, msgTotal)
    if (result?.kind !== 'record' || result.mode !== 'delta') throw new Error('not a delta')
    const { record } = result
    expect(record.messages.map(({ id }) => id)).toEqual(ids)
    // With the user at even places, ceil(offset / 2) of them come before an offset. For 17 that is
    // 9: the five from before and those at 10, 12, 14 and 16.
    expect(record).toMatchObject({
      title: 't',
      msgOffset,
      msgTotal,
      userTurnsBefore: Math.ceil(msgOffset / 2),
    })
    expect(record).not.toHaveProperty('sync')
  })

  test('keeps the fusion runs that it doesn’t replace', () => {
    const runs = (more: object, known: object = previous) => {
      const reply = {
        msgTotal: 20,
        fusionRuns: [{ createdAt: 6 }],
        sync: { mode: 'delta', base: 20, ...more },
      }
      const result = applySessionSync(window, { ...known }, reply, cursor)
      return result?.kind === 'record' && result.record.fusionRuns
    }
    // Of the known runs those before 5 stay, so the one at 5 itself gives way to what was sent.
    // Without `fusionFrom` the known ones win over the sent, and if none are known the sent ones
    // remain.
    expect(runs({ fusionFrom: 5 })).toEqual([{ createdAt: 1 }, { createdAt: 6 }])
    expect(runs({})).toEqual(previous.fusionRuns)
    expect(runs({}, {})).toEqual([{ createdAt: 6 }])
  })

  // The cursor stands at 20. A total of 19 would cut off the anchor, and one of 21 without an
  // entry for place 20 leaves a hole. A window that ends at m14 no longer holds m19, to which the
  // changes would be joined.
  test.each([
    ['增量同步对不上:base=19 cursor=20', () => delta([], 20, { base: 19 })],
    ['增量同步对不上:msgTotal=NaN', () => delta([], undefined)],
    ['增量同步对不上:msgTotal=19', () => delta([], 19)],
    ['增量同步对不上:hole at 20', () => delta([], 21)],
    [
      '增量同步对不上:snapshot lost m19',
      () =>
        applySessionSync(
          { ...window, messages: messages(10, 15) },
          previous,
          { msgTotal: 20, sync: { mode: 'delta', base: 20 } },
          cursor,
        ),
    ],
    [
      '增量同步对不上:base=20 cursor=none',
      () => applySessionSync(window, previous, { sync: { mode: 'delta', base: 20 } }, undefined),
    ],
  ])('that doesn’t fit is refused: %s', (text, apply) => {
    expect(apply).toThrow(SessionSyncMismatchError)
    expect(apply).toThrow(text)
  })
})
