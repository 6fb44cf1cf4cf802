/*
 * Checks that a draft's request id outlives a page that dies during the save. Maps play the two
 * stores, and each call of start builds a new storage over them, like a page opened again.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { UnfinishedRecording } from './unfinishedRecordings.ts'
import { type StoredVoiceDraft, VoiceDraftStorage } from './voiceDrafts.ts'

const recording: UnfinishedRecording = {
  blob: new Blob(['sound']),
  mediaType: 'audio/webm',
  extension: 'webm',
  durationMs: 1200,
  waveform: [],
}

test('a recording whose page went away while it was being saved keeps the id that its message knows', async () => {
  // Shared by all the storages below; it is what carries the id from one page to the next.
  const ids = memoryKeyValue()
  const unfinished = new Map([['me|chat', recording]])
  const saved = new Map<string, StoredVoiceDraft>()
  const start = (isKilled = false) =>
    new VoiceDraftStorage(
      {
        // A save that never settles plays the page that was killed in the middle of it.
        save: (key, draft) =>
          isKilled ? new Promise(() => {}) : Promise.resolve(void saved.set(key, draft)),
        load: async (key) => saved.get(key),
        remove: async (key) => void saved.delete(key),
        keys: async () => [...saved.keys()],
      },
      {
        load: async (key) => unfinished.get(key),
        remove: async (key) => void unfinished.delete(key),
        keys: async () => [...unfinished.keys()],
      },
      ids,
    )
  void start(true).save('me|chat', { ...recording, requestId: 'r1' })
  expect(await start().load('me|chat')).toMatchObject({ requestId: 'r1' })

  // The id belongs to one recording and not to the key: a later one under me|chat must not be
  // taken for r1.
  unfinished.set('me|chat', recording)
  expect((await start().load('me|chat'))?.requestId).not.toBe('r1')
})
