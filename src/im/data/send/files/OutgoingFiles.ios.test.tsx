/*
 * Plays an iOS phone and checks that files waiting to be sent outlast a restart. Each `start()`
 * builds a new OutgoingFiles with empty memory over the same `keptFiles`, so whatever a second
 * instance finds must come from the store. A picked photo or video is stored first as its place in
 * the album and then, once it could be read, as a File under the same key. `phone.putAway(true)`
 * holds the tests at the first of these two steps.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { playPhone } from '../../../../../sandbox/shell/page/playPhone.ts'

/**
 * Static imports would be evaluated before this line, so the modules that are to meet the played
 * phone are imported dynamically after it.
 */
const phone = playPhone('ios', '?items=30')
const { pickedFromAlbum } = await import('#media/picker/handles/albumPick.ts')
const { exportOptionsFor } = await import('#media/picker/options/pickerOptions.ts')
const { memoryKeyValue } = await import('#platform/keyValue.ts')
const { uploadVideoPoster } = await import('#media/upload/uploadVideoPoster.ts')
const { ChatComposer } = await import('../composer/ChatComposer.ts')
const { keptFiles, OutgoingFiles } = await import('./OutgoingFiles.ts')
type PickedMedia = import('#media/picker/handles/PickedMedia.ts').PickedMedia

/**
 * Taken before the stub replaces it; otherwise a request for an address that the phone doesn't
 * know would call the stub again without end.
 */
const wholeFetch = fetch
vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
  const found = await phone.addresses.find(String(request[0]))
  return found ? new Response(found) : wholeFetch(...request)
})

const pick = (kind: 'image' | 'video') => {
  const item = phone.photos.all(kind).find((photo) => !phone.photos.isInCloud(photo))!
  return pickedFromAlbum({ ...item, exportOptions: exportOptionsFor(true, 'ios') })
}
/** The app as it starts on the phone. */
const start = () => new OutgoingFiles(keptFiles, 'ann')
const kept = () => keptFiles.get('ann/a')

beforeEach(async () => {
  // The played phone and the store are shared by the tests, and one of them ends with the phone
  // still put away.
  phone.putAway(false)
  await keptFiles.clear()
})

test.each(['image', 'video'] as const)('a copy is kept of what was picked: %s', async (kind) => {
  const picked = pick(kind)
  await start().add('a', picked)
  // `add` settles once the album place is stored; the copy is made after that, hence the polling.
  await expect.poll(kept).toBeInstanceOf(File)
  const read = await picked.readFile()
  expect(await start().find('a')).toMatchObject({ size: read.ok && read.file.size })
})

test('what the app couldn’t read before it ended is read from the album by the next start', async () => {
  phone.putAway(true)
  await start().add('a', pick('image'))
  expect(await kept()).toMatchObject({ id: pick('image').id })
  const { find } = start()
  // Both calls miss in memory and read the store. The first to return enters its file there, and
  // the second looks once more and must take that one instead of building its own.
  const [found, again] = await Promise.all([find('a'), find('a')])
  expect(again).toBe(found)
  phone.putAway(false)
  expect(await (found as PickedMedia).readFile()).toMatchObject({ ok: true })
})

test('the next start makes the copy for which the app had no time', async () => {
  // This is the state between the two writes of `add`: the place in the album is stored, the copy
  // isn't.
  await keptFiles.set('ann/a', pick('image').album!)
  await start().find('a')
  await expect.poll(kept).toBeInstanceOf(File)
})

test('what is sent while the phone stores its copy leaves nothing behind', async () => {
  const picked = pick('image')
  let isSent = false
  // `#copy` asks the store just before it writes. Dropping the file inside that answer leaves it a
  // found entry for a file that nobody wants any more, so only its last look into memory can stop
  // the write.
  const get = async (key: string) => {
    const found = await keptFiles.get(key)
    files.drop('a')
    isSent = true
    return found
  }
  const files = new OutgoingFiles({ ...keptFiles, get }, 'ann')
  void files.add('a', picked)
  await expect.poll(() => isSent).toBe(true)
  expect(await keptFiles.keys()).toEqual([])
})

test('a video that was picked before the app ended is sent with a picture of it', async () => {
  const relay = vi.fn(async () => ({ status: 200, body: { id: 'f-1' } }))
  const auth = () => ({ base: 'https://relay.example.org', token: 'token' })
  const sent = await uploadVideoPoster(pick('video'), auth, relay)
  expect(sent).toMatchObject({ thumb: 'f-1', width: 320, height: 180 })
})

test('what was chosen before the app ended is seen again beside the words', async () => {
  const store = memoryKeyValue()
  const scope = { account: 'ann', relay: 'https://relay.example.org', conversation: 'd:1' }
  const open = () => new ChatComposer(scope, { store, files: start(), notify: () => {} })
  phone.putAway(true)
  open().addToAttachmentTray([pick('image'), pick('video')])
  const { snapshot } = open()
  await expect.poll(() => snapshot().files.filter(({ thumb }) => thumb)).toHaveLength(2)
  const count = (name: string) => phone.calls.filter(({ method }) => method === name).length
  // Reading for the thumbnails opens sessions on the phone, and each needs its close.
  expect(count('closeSession')).toBe(count('openSession'))
})
