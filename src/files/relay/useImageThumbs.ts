/*
 * Maps item keys to picture addresses, taking the cached thumbnail first, then one loaded here,
 * then the picture's own resolved address. While `active`, an effect loads what the cache lacks,
 * and each arrival sets state and so renders the map anew.
 */
import { useEffect, useState } from 'react'
import type { SignedIn } from './chatFiles.ts'
import { imageUrlFor, resolvedImageUrl } from './chatMedia.ts'
import { cachedThumbnail, thumbnailFor } from './thumbnails.ts'

interface PictureFile {
  fileId: string
  name: string
}

/** The pictures of a stack by the keys of their items, as far as they are there; `active` lets the others load. */
export function useImageThumbs(
  ctl: SignedIn,
  itemsByKey: ReadonlyMap<string, PictureFile>,
  keys: readonly string[],
  active: boolean,
): ReadonlyMap<string, string> {
  // Kept by file id, so two items with the same file share an address.
  const [loaded, setLoaded] = useState<ReadonlyMap<string, string>>(new Map())

  useEffect(() => {
    if (!active) return
    // Turns false when the inputs change or the component goes; a late load then starts no
    // thumbnail and sets no state.
    let current = true
    const load = async ({ fileId, name }: PictureFile) => {
      const image = await imageUrlFor(ctl, fileId, name)
      const url = image && current && (await thumbnailFor(image, fileId))
      if (url && current) setLoaded((before) => new Map(before).set(fileId, url))
    }
    for (const key of keys) {
      const item = itemsByKey.get(key)
      if (item && !cachedThumbnail(item.fileId)) void load(item)
    }
    return () => {
      current = false
    }
  }, [ctl, itemsByKey, keys, active])

  return new Map(
    keys.flatMap((key) => {
      const id = itemsByKey.get(key)?.fileId
      const url = id && (cachedThumbnail(id) ?? loaded.get(id) ?? resolvedImageUrl(id))
      return url ? [[key, url] as const] : []
    }),
  )
}
