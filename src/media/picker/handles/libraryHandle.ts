/*
 * Describes a library item as a PickedMedia and leaves reading, progress and cancelling to one
 * LibraryFile, shared by the methods of the handle.
 */
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { LibraryFile, type LibraryFileParts } from './LibraryFile.ts'
import type { PickedMedia } from './PickedMedia.ts'

const endings: Readonly<Record<string, string>> = {
  'video/quicktime': 'mov',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
}

/** Hands out an item of the phone's library. */
export function createLibraryHandle(
  item: LibraryItem,
  { thumbUrl, previewUrl, ...parts }: LibraryFileParts & { thumbUrl?: string; previewUrl?: string },
): PickedMedia {
  // The time is taken once and goes into both the name and the album record, so a handle made anew
  // from that record keeps its name.
  const { id, kind, mime = '', size, w, h, durationMs, animated, addedAt = Date.now() } = item
  const isVideo = kind === 'video'
  // These are called without their instance, so they mustn't depend on this.
  const { readFile, chunkSource, onProgress, cancel, release } = new LibraryFile(item, parts)
  return {
    id,
    kind,
    source: 'library',
    name: `${isVideo ? 'VID' : 'IMG'}_${addedAt}.${endings[mime] ?? (isVideo ? 'mp4' : 'jpg')}`,
    mime: mime || (isVideo ? 'video/mp4' : 'image/jpeg'),
    size,
    w,
    h,
    durationMs,
    animated,
    thumbUrl: thumbUrl || undefined,
    previewUrl: previewUrl || undefined,
    album: { ...item, addedAt, exportOptions: parts.exportOptions },
    readFile,
    chunkSource,
    onProgress,
    cancel,
    release,
  }
}
