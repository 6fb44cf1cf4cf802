import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import { type ComposerPlace, InterruptedPhotos } from './InterruptedPhotos.ts'

const ofBob = ['mia', 'im', 'bob'] as const
const ofLin = ['mia', 'im', 'lin'] as const
const photo = { base64: btoa('photo'), format: 'jpeg' }

/** The run after one that ended while these cameras were open, each of them after the one before. */
function nextRun(...cameras: (ComposerPlace | undefined)[]) {
  const store = memoryKeyValue()
  const earlier = new InterruptedPhotos(store, async () => undefined)
  for (const place of cameras) void earlier.during(place, () => new Promise(() => {}))
  const photos = new InterruptedPhotos(store, async () => photo)
  const taken: string[] = []
  const open = (place: ComposerPlace) =>
    photos.handTo(place, (file) => taken.push(`${place.at(-1)}: ${file.name}`))
  return { photos, taken, open }
}

test('a photo during which the phone ended the app waits for the composer that had asked for it', async () => {
  const { photos, taken, open } = nextRun(ofLin, ofBob)
  open(ofLin)
  // Left before the phone has handed it over.
  open(ofBob)()
  await photos.during(ofLin, async () => {})
  await settled()
  expect(taken).toEqual([])
  open(ofBob)
  open(ofBob)
  await settled()
  expect(taken).toEqual(['bob: photo.jpg'])
})

test('a photo that was taken elsewhere goes to no composer', async () => {
  const { taken, open } = nextRun(ofBob, undefined)
  open(ofBob)
  await settled()
  expect(taken).toEqual([])
})

test('a camera that was closed in time leaves nothing to wait for', async () => {
  const store = memoryKeyValue()
  await new InterruptedPhotos(store, async () => photo).during(ofBob, async () => {})
  expect(store.keys()).toEqual([])
})
