/*
 * Runs ImageDrafts and ImageDraftStore together against the in-memory IndexedDB that
 * fake-indexeddb installs. Pictures are typically saved through one composer and read back through
 * a newly opened one, so that what comes back has passed through storage. The database outlives a
 * single test, and random conversation keys keep the drafts apart. The small key-value store is
 * new for a composer unless the test hands one on, as it does where marks of removed pictures or
 * older drafts matter.
 */
import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { ImageDraftStore, imageDraftOriginals, markOf, openImageDraftDb } from './ImageDraftStore.ts'
import { ImageDrafts } from './ImageDrafts.ts'

const image = (dataBase64: string): ImagePart => ({ type: 'image', mediaType: 'image/png', dataBase64 })
const newKey = () => crypto.randomUUID()

/** The composer of a conversation, opened with what an earlier one left. */
async function compose(key: string, storage = memoryKeyValue(), store = new ImageDraftStore(storage)) {
  const drafts = new ImageDrafts(store, key, 'old')
  await drafts.load()
  return drafts
}

test('pictures come back with the files that they were made of', async () => {
  const key = newKey()
  const photo = image('b')
  imageDraftOriginals.set(photo, new File(['photo'], 'p.heic', { type: 'image/heic' }))
  await (await compose(key)).update(() => [image('a'), photo])

  const { images } = (await compose(key)).snapshot()
  expect(images).toEqual([image('a'), photo])
  // The loaded parts are new objects, so a file found under them was rebuilt from the stored bytes
  // and isn't the entry set above.
  const [first, second] = images.map((part) => imageDraftOriginals.get(part))
  expect(first).toBeUndefined()
  expect([await second?.text(), second?.type]).toEqual(['photo', 'image/heic'])
})

test('pictures are stored and found also after the database was closed in the app’s sleep', async () => {
  const key = newKey()
  const drafts = await compose(key)
  ;(await openImageDraftDb()).close()
  // Closing by hand leaves the shared promise in place, so the save has to notice the dead
  // connection and open another.
  await drafts.update(() => [image('a')])
  ;(await openImageDraftDb()).close()
  expect((await compose(key)).snapshot().images).toEqual([image('a')])
})

test('a damaged entry keeps the files of the others in place', async () => {
  const key = newKey()
  // Files belong to pictures by index: the broken entry at 1 is dropped, yet 'b' must still get
  // the three bytes at 2.
  const originals = [null, null, { bytes: new ArrayBuffer(3), type: 'image/heic' }]
  const record = { images: [image('a'), { type: 'image' }, image('b')], originals }
  await (await openImageDraftDb()).put('drafts', record, key)
  const { images } = (await compose(key)).snapshot()
  expect(images.map((part) => imageDraftOriginals.get(part)?.size)).toEqual([undefined, 3])
})

test('what is added before the earlier pictures are read joins them', async () => {
  const key = newKey()
  await (await compose(key)).update(() => [image('a')])
  const drafts = new ImageDrafts(new ImageDraftStore(memoryKeyValue()), key, 'old')
  const loading = drafts.load()
  await drafts.update((images) => [...images, image('b')])
  // Until the load ends, a change is applied to the empty list and only remembered. The load then
  // replays it over the stored [a], which gives [a, b], and saves that.
  expect(drafts.snapshot().images).toEqual([image('b')])
  await loading
  expect(drafts.snapshot().images).toEqual([image('a'), image('b')])
  expect((await compose(key)).snapshot().images).toEqual([image('a'), image('b')])
})

test.each(['removed', 'sent'])('one that is %s before the earlier are read is gone', async (fate) => {
  const settled = vi.fn()
  const drafts = new ImageDrafts(new ImageDraftStore(memoryKeyValue()), newKey(), 'old', settled)
  const loading = drafts.load()
  // The replayed change must return these same objects, because take() compares by identity and
  // not by content.
  const early = [image('a')]
  void drafts.update(() => early)
  if (fate === 'removed') void drafts.update(() => [])
  else {
    drafts.take(early)
    drafts.letGo(early)
  }
  await loading
  expect(settled).toHaveBeenCalledWith(early.map(markOf))
})

test('pictures that come quickly one after the other are written together', async () => {
  const key = newKey()
  const open = vi.fn(openImageDraftDb)
  const drafts = await compose(key, undefined, new ImageDraftStore(memoryKeyValue(), open))
  // Loading has already opened the database once, and only the writes are to be counted.
  open.mockClear()
  const all = ['a', 'b', 'c', 'd'].map(image)
  // All four saves are requested before the first queued one checks isLatest, so three return
  // without writing and the fourth stores all pictures.
  await Promise.all(all.map((one) => drafts.update((images) => [...images, one])))
  expect((await compose(key)).snapshot().images).toEqual(all)
  expect(open).toHaveBeenCalledTimes(1)
})

test('what left the composer stays away, even after a crash before that was written', async () => {
  const key = newKey()
  const storage = memoryKeyValue()
  await (await compose(key, storage)).update(() => [image('a'), image('b')])

  const crashing = new ImageDraftStore(storage, () => new Promise(() => {}))
  // The save hangs on the opening, but the mark of 'a' is noted before it queues. The database
  // still holds both pictures, and the next load filters 'a' out by that mark.
  void crashing.save(key, 'old', [image('b')], { gone: [markOf(image('a'))] })
  expect((await compose(key, storage)).snapshot().images).toEqual([image('b')])

  await (await compose(key, storage)).update((all) => [...all, image('c')])
  expect((await compose(key, storage)).snapshot().images).toEqual([image('b'), image('c')])
  // A finished write also clears the noted marks, since the database no longer holds what they
  // name.
  expect(storage.keys()).toEqual([])
})

test.each([
  ['a database', undefined],
  ['a small store', null],
])('of two windows with the same composer each keeps its own pictures, in %s', async (_, database) => {
  const key = newKey()
  const storage = memoryKeyValue()
  const open = () => compose(key, storage, new ImageDraftStore(storage, database))
  const stored = async () => (await open()).snapshot().images
  await (await open()).update(() => [image('old')])
  const [one, other] = [await open(), await open()]
  await one.update((all) => [...all, image('a')])
  await other.update((all) => [...all, image('b')])
  // The second save puts its own pictures first and then what it found from the other window, so
  // the order isn't that of adding.
  expect(await stored()).toEqual(expect.arrayContaining([image('old'), image('a'), image('b')]))

  const sent = one.snapshot().images
  one.take(sent)
  other.othersTook(sent.map(markOf))
  await other.update((all) => [...all, image('c')])
  // Taken pictures stay stored until their message is safe: b and c, plus old and a, which the
  // other window no longer counts as its own to delete.
  expect(await stored()).toHaveLength(4)
  one.letGo(sent)
  // letGo() doesn't hand out the promise of its save, hence the polling.
  await expect.poll(stored).toEqual([image('b'), image('c')])
})

test('drafts of older versions move into the database', async () => {
  const key = newKey()
  const storage = memoryKeyValue({ old: JSON.stringify([image('a'), 7]) })
  expect((await compose(key, storage)).snapshot().images).toEqual([image('a')])
  expect(storage.keys()).toEqual([])
  // This composer has an empty small store, so the picture can only come from the database; the 7
  // was dropped as no picture.
  expect((await compose(key)).snapshot().images).toEqual([image('a')])
})

describe('without a database', () => {
  test('short drafts go into the small store, long ones raise a warning', async () => {
    const key = newKey()
    const store = new ImageDraftStore(memoryKeyValue(), null)
    const drafts = await compose(key, undefined, store)
    await drafts.update(() => [image('a')])
    expect(drafts.snapshot().warning).toBe(false)
    expect((await compose(key, undefined, store)).snapshot().images).toEqual([image('a')])

    // 1,600,000 characters exceed the limit of 1.5 * 1024 * 1024 = 1,572,864.
    const long = image('x'.repeat(1_600_000))
    await drafts.update(() => [long])
    expect(drafts.snapshot()).toEqual({ images: [long], warning: true })
    await drafts.update(() => [])
    expect(drafts.snapshot().warning).toBe(false)
    expect((await compose(key, undefined, store)).snapshot().images).toEqual([])
  })
})

describe('a database that doesn’t open', () => {
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  test('fails in time and is tried again', async () => {
    // A fresh module has no connection cached from the earlier tests, which would otherwise be
    // returned without any opening.
    vi.resetModules()
    const { openImageDraftDb } = await import('./ImageDraftStore.ts')
    const factory = new IDBFactory()
    // The first request never answers; later calls reach the real factory.
    const open = vi.spyOn(factory, 'open').mockReturnValueOnce(new IDBOpenDBRequest())
    vi.stubGlobal('indexedDB', factory)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // The expectation is attached before the clock moves, so that the rejection already has a
    // handler when it comes.
    const failed = expect(openImageDraftDb()).rejects.toThrow('Image draft database timed out')
    vi.advanceTimersByTime(5000)
    await failed
    vi.useRealTimers()
    expect((await openImageDraftDb()).name).toBe('tovra_mobile_image_drafts')
    expect(open).toHaveBeenCalledTimes(2)
  })
})
