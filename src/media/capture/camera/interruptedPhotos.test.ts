import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { settled } from '#platform/manualClock.ts'
import {
  type ComposerPlace,
  forgetInterruptedPhotos,
  InterruptedPhotos,
  keptPhotos,
} from './InterruptedPhotos.ts'

const ofBob = ['mia', 'im', 'bob'] as const
const ofLin = ['mia', 'im', 'lin'] as const
const photo = { base64: btoa('photo'), format: 'jpeg' }
/**
 * As a camera it is one still open when the app ends; as the phone's answer, one that never comes.
 */
const never = () => new Promise<never>(() => {})

/** The run after one that ended while these cameras were open, each of them after the one before. */
function nextRun(...cameras: (ComposerPlace | undefined)[]) {
  const store = memoryKeyValue()
  const kept = new Map<string, File>()
  const files = {
    get: async (name: string) => kept.get(name),
    set: async (name: string, file: File) => void kept.set(name, file),
    delete: async (name: string) => void kept.delete(name),
  }
  /** The phone hands the photo to the first start only. */
  const start = (restored: ConstructorParameters<typeof InterruptedPhotos>[2] = never) => {
    const photos = new InterruptedPhotos(store, files, restored)
    const taken: string[] = []
    const open = (place: ComposerPlace) =>
      photos.handTo(place, (file) => taken.push(`${place.at(-1)}: ${file.name}`))
    return { photos, taken, open }
  }
  // This run finds no notes. Its cameras never return, so the last place's note stays, while each
  // opening erases the note before it.
  const { photos } = start()
  for (const place of cameras) void photos.during(place, never)
  return { ...start(async () => photo), kept, start, store }
}

test('a photo during which the phone ended the app waits for the composer that had asked for it', async () => {
  const { photos, taken, open, store } = nextRun(ofLin, ofBob)
  // Lin's camera came first, so its note was gone before this run began.
  open(ofLin)
  // Left before the phone has handed it over.
  open(ofBob)()
  // Opening another camera erases Bob's note, but his photo is already on its way and is noted
  // again once it is stored.
  await photos.during(ofLin, async () => {})
  await settled()
  expect(taken).toEqual([])
  open(ofBob)
  // Both calls wait for the same photo; the first to be served takes it out of the map, so the
  // second gets nothing.
  open(ofBob)
  await settled()
  expect(taken).toEqual(['bob: photo.jpg'])
  expect(store.keys()).toEqual([])
})

test('a photo that was taken elsewhere goes to no composer', async () => {
  // The second camera had no composer: it erased Bob's note and wrote none, so the next run has
  // nothing to bring back.
  const { taken, open } = nextRun(ofBob, undefined)
  open(ofBob)
  await settled()
  expect(taken).toEqual([])
})

test('a photo outlives further ends of the app until its composer is open, and comes once', async () => {
  const { start, kept, store } = nextRun(ofBob)
  // Lets the photo be stored and its note marked; the later runs get no answer from the phone and
  // depend on that copy.
  await settled()
  const second = start()
  await second.photos.during(ofLin, async () => {})
  const third = start()
  third.open(ofLin)
  third.open(ofBob)
  await settled()
  expect(third.taken).toEqual(['bob: photo.jpg'])
  expect([...store.keys(), ...kept.keys()]).toEqual([])
})

test('a camera that was closed in time leaves nothing to wait for', async () => {
  const { photos, store } = nextRun()
  await photos.during(ofBob, async () => {})
  expect(store.keys()).toEqual([])
})

test('with a deleted account its photos go', async () => {
  const noteOf = (owner: string) => `tovra.cameraOpenedBy.${JSON.stringify([owner, 'im', 'bob'])}`
  // The notes start with the owner, and forgetting covers both the id and the user name, so only
  // Leo's photo remains.
  for (const owner of ['mia', 'acct-1', 'leo']) await keptPhotos.set(noteOf(owner), new File([], 'photo.jpg'))
  await forgetInterruptedPhotos({ account: 'acct-1', username: 'mia' })
  expect(await keptPhotos.keys()).toEqual([noteOf('leo')])
})
