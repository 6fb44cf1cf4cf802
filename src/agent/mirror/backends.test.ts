/*
 * Holds each backend in `backendMakers` to the same behaviour, so that callers needn't know which
 * one they have. The maker is prepared once for all tests of a backend, and random scopes keep the
 * records of one test out of the next.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { randomId } from '#platform/randomId.ts'
import type { MirrorBackend } from './MirrorBackend.ts'
import { backendMakers } from './testBackends.ts'

describe.each(Object.entries(backendMakers))('%s', (_, prepare) => {
  let make: (scope: string) => MirrorBackend
  beforeAll(async () => {
    make = await prepare()
  })

  test('keeps the newer text, except for chunks', async () => {
    const backend = make(randomId())
    for (const kind of ['list', 'session', 'session_chunk', 'live'] as const) {
      await backend.put(kind, 'a', 5, 'five')
      await backend.put(kind, 'a', 4, 'four')
      // For chunks the later write wins although 4 is below 5; for the other kinds the older
      // revision is ignored.
      const kept =
        kind === 'session_chunk' ? { revision: 4, payload: 'four' } : { revision: 5, payload: 'five' }
      expect(await backend.getGuarded(kind, 'a', 9)).toEqual(kept)
      // An equal revision replaces the text, so the same revision can be written again.
      await backend.put(kind, 'a', 5, 'again')
      expect(await backend.getGuarded(kind, 'a', 9)).toEqual({ revision: 5, payload: 'again' })
    }
  })

  test('leaves out a text that is too long', async () => {
    const backend = make(randomId())
    await backend.put('list', 'all', 7, '12345')
    expect(await backend.getGuarded('list', 'all', 4)).toEqual({ revision: 7 })
    expect(await backend.head('list', 'all')).toMatchObject({ revision: 7 })
    expect(await backend.getGuarded('list', 'other', 4)).toBeUndefined()
  })

  test('removes by the beginning of the id, taken to the letter', async () => {
    const backend = make(randomId())
    const other = make(randomId())
    // Each id catches a different mistake: '_' and '%' are wildcards in LIKE, which would also
    // take 'ab%#0' and, ignoring case, 'A_%#0'. The last id is shorter than the prefix and must
    // stay.
    const ids = ['a_%#0', 'a_%#12', 'A_%#0', 'ab%#0', 'a_%']
    for (const id of ids) await backend.put('session_chunk', id, 1, id)
    await backend.put('session', 'a_%#0', 1, '')
    await other.put('session_chunk', 'a_%#0', 1, '')
    await backend.removeByPrefix('session_chunk', 'a_%#')
    const left = await Promise.all(ids.map((id) => backend.head('session_chunk', id)))
    expect(ids.filter((_, i) => left[i])).toEqual(['A_%#0', 'ab%#0', 'a_%'])
    expect(await backend.head('session', 'a_%#0')).toBeDefined()
    expect(await other.head('session_chunk', 'a_%#0')).toBeDefined()
  })

  // The last column tells whether the record stays. In the last row the stored text names no run,
  // which counts as a different run from 'r1'.
  test.each([
    ['the run that it is of', '{"runId":"r1"}', 'r1', false],
    ['another run', '{"runId":"r1"}', 'r2', true],
    ['any run', '{"runId":"r1"}', undefined, false],
    ['a run, when its own is unknown', '{}', 'r1', true],
  ])('forgets a live turn for %s', async (_, payload, runId, stays) => {
    const backend = make(randomId())
    await backend.put('live', 's', 1, payload)
    await backend.clearLive('s', runId)
    expect(Boolean(await backend.head('live', 's'))).toBe(stays)
  })

  test('removes the scopes of one account', async () => {
    const id = randomId()
    // The prefix used below includes the closing quote, so the account whose id merely continues
    // with a 2 doesn't match. One call on `own` also empties the scope of `alsoOwn`.
    const [own, alsoOwn, other] = [`["${id}","a"]`, `["${id}","b"]`, `["${id}2","a"]`].map(make)
    for (const backend of [own, alsoOwn, other]) await backend!.put('list', 'all', 1, '[]')
    await own!.removeScopes(`["${id}"`)
    const left = [own, alsoOwn, other].map(async (backend) => Boolean(await backend!.head('list', 'all')))
    expect(await Promise.all(left)).toEqual([false, false, true])
  })

  test('writes many things at once', async () => {
    const backends = [make(randomId()), make(randomId())]
    await Promise.all(
      backends.flatMap((backend) => [
        backend.put('live', 's', 1, '{"runId":"r"}'),
        backend.clearLive('s', 'r'),
        backend.put('list', 'all', 1, '[]'),
      ]),
    )
    for (const backend of backends) {
      expect(await backend.head('live', 's')).toBeUndefined()
      expect(await backend.head('list', 'all')).toBeDefined()
    }
  })
})
