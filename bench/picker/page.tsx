/*
 * Plays the phone's media library with 10,000 invented items and hands the driver of the page what
 * it needs to open the picker, paint thumbnails and time the encoding of a photo. The picker asks
 * the plugin object for its items and gets the address of a thumbnail from `urlFor`. The photo to
 * encode has nothing to do with that library: it is drawn once and used for each measurement.
 */
import '../../src/ui/theme/themes.css'
import '../../src/ui/theme/scales.css'
import '../../src/ui/theme/base.css'
import { encodeImage } from '#media/capture/encodeImage.ts'
import { paint } from '#media/gallery/paint.ts'
import { exportHubFor } from '#media/picker/library/MediaExportHub.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import type { LibraryItem, MediaLibraryPlugin } from '#platform/plugins/mediaLibrary.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'

/** The picker over a library whose thumbnails come from the server of the page. */

const total = 10_000
/**
 * Items 4, 13, 22 and so on are videos. Each item is 1e7 ms, or about 2.8 hours, older than the
 * one before, so the newest comes first.
 */
const library: LibraryItem[] = Array.from({ length: total }, (_, at) => ({
  id: String(at),
  kind: at % 9 === 4 ? 'video' : 'image',
  w: 4032,
  h: 3024,
  durationMs: 18_000,
  addedAt: 1.79e12 - at * 1e7,
}))

const plugin: Partial<MediaLibraryPlugin> = {
  getAccess: async () => ({ access: 'full', canAsk: false, video: true }),
  openSession: async ({ first }) => ({
    sessionId: 's',
    total,
    mediaBase: '/thumbnail',
    items: library.slice(0, first),
  }),
  // Past the end the page gets shorter: offset 9,990 with a limit of 50 gives the last 10 items.
  page: async ({ offset, limit }) => ({ items: library.slice(offset, offset + limit) }),
  closeSession: async () => {},
  listAlbums: async () => ({ albums: [] }),
  addListener: async () => ({ remove: async () => {} }),
}

/**
 * The cast hides that the object is partial; a method that is missing above would fail when
 * called.
 */
const phone = plugin as MediaLibraryPlugin
const openPicker = () =>
  openMediaPicker(pickerPreset('im'), {
    plugin: phone,
    platform: 'android',
    urlFor: (base, _kind, { id }) => `${base}/${id}`,
    allowBase: () => true,
    onResume: () => () => {},
    hub: exportHubFor(phone),
  })

/** A photo of 12 megapixels with the grain of a real one. */
async function takePhoto() {
  const landscape = await createImageBitmap(await paint(4000, 3000))
  const canvas = new OffscreenCanvas(4000, 3000)
  const pen = canvas.getContext('2d')!
  pen.drawImage(landscape, 0, 0)
  const picture = pen.getImageData(0, 0, 4000, 3000)
  // Every fourth byte is the opacity and stays as it is. The others move by up to 12 either way,
  // and the clamped array keeps them within 0 to 255.
  for (let at = 0; at < picture.data.length; at++)
    if (at % 4 !== 3) picture.data[at]! += (Math.random() - 0.5) * 24
  pen.putImageData(picture, 0, 0)
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 })
}

/** How long a photo takes until it can be sent, and for how long it keeps the page from answering at most. */
async function preparePhoto(photo: Blob, maxSide: number) {
  let last = performance.now()
  let longest = 0
  const watch = setInterval(() => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }, 1)
  const start = performance.now()
  const image = await encodeImage(photo, { maxSide })
  const ms = performance.now() - start
  clearInterval(watch)
  if (!image) throw new Error('The photo could not be encoded.')
  // The time since the last tick is looked at too, because a block that lasts until the end leaves
  // no tick behind to record it.
  return { ms, blockedMs: Math.max(longest, performance.now() - last) }
}

/** Some that differ, as large as phones hand them out. */
const paintThumbnails = () =>
  Promise.all(
    Array.from({ length: 40 }, async (_, seed) =>
      bytesToBase64(new Uint8Array(await (await paint(256, 256, seed)).arrayBuffer())),
    ),
  )

/**
 * Started at load and shared as a promise, so waiting for it never counts towards a measurement.
 */
const photo = takePhoto()

Object.assign(window, {
  openPicker,
  paintThumbnails,
  preparePhoto: async (side: number) => preparePhoto(await photo, side),
})
