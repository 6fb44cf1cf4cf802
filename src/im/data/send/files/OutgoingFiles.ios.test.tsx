import { beforeEach, expect, test, vi } from 'vitest'
import { playPhone } from '../../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios', '?items=30')
const { pickedFromAlbum } = await import('#media/picker/handles/albumPick.ts')
const { exportOptionsFor } = await import('#media/picker/options/pickerOptions.ts')
const { keptFiles, OutgoingFiles } = await import('./OutgoingFiles.ts')
type PickedMedia = import('#media/picker/handles/PickedMedia.ts').PickedMedia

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
  phone.putAway(false)
  await keptFiles.clear()
})

test.each(['image', 'video'] as const)('a copy is kept of what was picked: %s', async (kind) => {
  const picked = pick(kind)
  await start().add('a', picked)
  await expect.poll(kept).toBeInstanceOf(File)
  const read = await picked.readFile()
  expect(await start().find('a')).toMatchObject({ size: read.ok && read.file.size })
})

test('what the app couldn’t read before it ended is read from the album by the next start', async () => {
  phone.putAway(true)
  await start().add('a', pick('image'))
  expect(await kept()).toMatchObject({ id: pick('image').id })
  const { find } = start()
  const [found, again] = await Promise.all([find('a'), find('a')])
  expect(again).toBe(found)
  phone.putAway(false)
  expect(await (found as PickedMedia).readFile()).toMatchObject({ ok: true })
})
