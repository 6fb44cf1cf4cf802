/*
 * Covers the search through the voices and how their store loads them, with a stubbed request in
 * place of the relay.
 */
import { expect, test, vi } from 'vitest'
import { findVoices, SpeechVoices } from './SpeechVoices.ts'

const voices = [
  { id: 'lan-1', name: '岚' },
  { id: 'wren-2', name: 'Wren', recommended: true },
]

// Name and id are searched as one text, "岚 lan-1", so "岚 lan" matches across the two.
test.each([
  ['', ['lan-1', 'wren-2']],
  ['  WREN ', ['wren-2']],
  ['LAN-', ['lan-1']],
  ['岚 lan', ['lan-1']],
  ['nobody', []],
])('"%s" finds %j', (query, found) => expect(findVoices(voices, query).map(({ id }) => id)).toEqual(found))

test('voices that could not be had are asked for again next time, others are not', async () => {
  const listSpeechVoices = vi.fn(async () => voices).mockRejectedValueOnce(new Error('offline'))
  const store = new SpeechVoices({ listSpeechVoices })
  // The second call returns at once because the first is under way, hence a single request.
  await Promise.all([store.load(), store.load()])
  expect([store.snapshot().voices, listSpeechVoices.mock.calls.length]).toEqual([[], 1])
  const again = store.load()
  // The empty list stays in view while the next request runs.
  expect(store.snapshot().voices).toEqual([])
  await again
  // The list is filled by now, so the count stays at 2.
  await store.load()
  expect([store.snapshot().voices, listSpeechVoices.mock.calls.length]).toEqual([voices, 2])
})
