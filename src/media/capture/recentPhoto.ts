/*
 * Offers the newest library photo if it is at most 30 seconds old and wasn't marked as seen.
 * `findRecentPhoto` first settles access, asking the user if need be, and only then queries the
 * library. `markRecentPhotoSeen` feeds the check for later calls through two memories: a set for
 * this run and a list in the store, which lasts longer but holds only 20 keys.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type NativePlatform, nativePlatform } from '#platform/native.ts'
import { type MediaLibraryPlugin, mediaLibraryPlugin } from '#platform/plugins/mediaLibrary.ts'
import { createLibraryHandle } from '../picker/handles/libraryHandle.ts'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import { exportHubFor } from '../picker/library/MediaExportHub.ts'
import { mediaItemUrl, previewPixels } from '../picker/library/mediaUrls.ts'
import { exportOptionsFor } from '../picker/options/pickerOptions.ts'

const freshMs = 30_000
const thumbnailSide = 256
const rememberedPhotos = 20
const seenKey = 'tovra.recentPhoto.seen'
const deniedKey = 'tovra.recentPhoto.denied'

/** A photo that was taken a moment ago. Whoever asked for it releases `item`. */
export interface RecentPhotoOffer {
  item: PickedMedia
  key: string
  /** In ms. */
  takenAt: number
  /** Of its thumbnail. */
  url: string
}

interface Phone {
  plugin: MediaLibraryPlugin
  platform: NativePlatform
}

const thisPhone = (): Phone | undefined => {
  const plugin = mediaLibraryPlugin()
  return plugin && nativePlatform && { plugin, platform: nativePlatform }
}

/** Those that were taken in this run, should the store refuse them. */
const seenNow = new Set<string>()

const storedSeen = (store: KeyValueStore) => store.get(seenKey)?.split('\n') ?? []

/** The photo that the user may be about to send. It never fails. */
export async function findRecentPhoto(
  phone = thisPhone(),
  store: KeyValueStore = keyValue,
): Promise<RecentPhotoOffer | undefined> {
  if (!phone) return undefined
  try {
    return (await mayLook(phone.plugin, store)) ? await latestPhoto(phone, store) : undefined
  } catch {
    return undefined
  }
}

async function mayLook(plugin: MediaLibraryPlugin, store: KeyValueStore) {
  const { access } = await plugin.getAccess()
  // The user is asked only while access is still 'prompt' and no earlier refusal is stored.
  // Limited access gives no offer, yet isn't stored as a refusal.
  if (access !== 'prompt' || store.get(deniedKey) === '1') return access === 'full'
  const answer = await plugin.requestAccess({ video: false })
  if (answer.access !== 'full' && answer.access !== 'limited') store.set(deniedKey, '1')
  return answer.access === 'full'
}

async function latestPhoto({ plugin, platform }: Phone, store: KeyValueStore) {
  const { item, mediaBase = '' } = await plugin.latest({ withinMs: freshMs })
  const takenAt = item?.addedAt
  // Checks the age again on this side: a photo added 12 seconds ago passes with 12000, one of 31
  // seconds fails. The negated comparison also turns down NaN.
  if (!item?.id || item.kind !== 'image' || takenAt === undefined || !(Date.now() - takenAt <= freshMs))
    return undefined
  if (seenNow.has(item.id) || storedSeen(store).includes(item.id)) return undefined
  const url = mediaItemUrl(mediaBase, 't', item, thumbnailSide)
  if (!url) return undefined
  // 844 steps in when the window reports no size.
  const side = previewPixels(Math.max(innerWidth, innerHeight) || 844, devicePixelRatio)
  const handle = createLibraryHandle(item, {
    hub: exportHubFor(plugin),
    exportOptions: exportOptionsFor(true, platform),
    thumbUrl: url,
    previewUrl: mediaItemUrl(mediaBase, 'p', item, side) || url,
  })
  return { item: handle, key: item.id, takenAt, url }
}

/** The offered photo was taken, and isn't offered again. */
export function markRecentPhotoSeen(key: string, store: KeyValueStore = keyValue) {
  seenNow.add(key)
  // The set keeps a repeated key at its old place, so marking it again doesn't make it newer. With
  // 21 different keys, `slice(-20)` drops the first, which is the oldest.
  const keys = [...new Set([...storedSeen(store), key])]
  store.set(seenKey, keys.slice(-rememberedPhotos).join('\n'))
}
