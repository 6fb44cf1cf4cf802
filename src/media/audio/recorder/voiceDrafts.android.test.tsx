/*
 * Checks on a simulated Android phone where a voice draft is put: the sound in a file, its
 * description in localStorage. The tests reach past the storage to the phone's disk to remove or
 * move files, then load and remove drafts through it.
 */
import { expect, test } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android')
/**
 * Loaded here and not by a static import, which would run before the phone is set up.
 */
const { voiceDraftFilePath, voiceDrafts } = await import('./voiceDrafts.ts')

/**
 * A lone 255 isn't valid UTF-8, so bytes that passed through text would come back changed.
 */
const sound = new Blob([Uint8Array.of(0, 1, 255)], { type: 'audio/webm' })
const draft = {
  mediaType: 'audio/webm',
  extension: 'webm' as const,
  durationMs: 1200,
  waveform: [1, 2],
  requestId: 'r1',
}

test('a phone keeps the sound among the app’s own files and all else in the page’s store', async () => {
  await voiceDrafts.save('我|a', { ...draft, blob: sound })
  const { blob, ...described } = (await voiceDrafts.load('我|a'))!
  expect(described).toEqual(draft)
  expect([...new Uint8Array(await blob.arrayBuffer())]).toEqual([0, 1, 255])
  const path = phone.disk.within('LIBRARY', voiceDraftFilePath('我|a', 'webm'))!
  expect(phone.disk.file(path)?.size).toBe(3)

  await phone.disk.remove(path)
  // A description without its file is an error, not an absent draft; removing it still has to
  // work.
  await expect(voiceDrafts.load('我|a')).rejects.toThrow()
  await voiceDrafts.remove('我|a')
  expect([await voiceDrafts.load('我|a'), localStorage.getItem('tovra.voiceDraft.我|a')]).toEqual([
    undefined,
    null,
  ])
})

test('a recording that an earlier version left in the cache is still there, until it is removed', async () => {
  await voiceDrafts.save('b', { ...draft, blob: sound })
  const pathIn = (folder: 'CACHE' | 'LIBRARY') => phone.disk.within(folder, voiceDraftFilePath('b', 'webm'))!
  await phone.disk.move(pathIn('LIBRARY'), pathIn('CACHE'))
  expect((await voiceDrafts.load('b'))?.blob.size).toBe(3)
  await voiceDrafts.remove('b')
  expect(phone.disk.file(pathIn('CACHE'))).toBeUndefined()
})

test('the file is named by the key', () => {
  // Pins the name, because drafts already on a phone are found by it.
  expect(voiceDraftFilePath('a', 'webm')).toBe('voice-drafts/e40c292c.webm')
})
