/*
 * Turns a stored record of an album item back into a handle that can be read. readAlbumPick checks
 * a value of unknown shape field by field and yields an AlbumPick or undefined; pickedFromAlbum
 * splits the export options from it and builds a library handle whose exports go through the hub
 * of the given plugin.
 */
import {
  type LibraryItem,
  type MediaExportOptions,
  type MediaLibraryPlugin,
  mediaLibraryPlugin,
} from '#platform/plugins/mediaLibrary.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import { exportHubFor } from '../library/MediaExportHub.ts'
import { createLibraryHandle } from './libraryHandle.ts'
import type { PickedMedia, ReadFailure } from './PickedMedia.ts'

/** What the phone has to know to read an item of its album anew, in a later run of the app too. */
export interface AlbumPick extends LibraryItem {
  exportOptions: MediaExportOptions
}

const videoExports = ['h264', 'original', 'original-bytes', 'standard'] as const

export function readAlbumPick(value: unknown): AlbumPick | undefined {
  if (!isRecord(value)) return undefined
  const { animated, kind, v } = value
  const id = filledText(value.id)
  const exportOptions = readExportOptions(value.exportOptions)
  if (!id || !exportOptions || (kind !== 'image' && kind !== 'video')) return undefined
  // Only id, kind and the export options are required. Another field that fails its check becomes
  // undefined, so an animated of "yes" costs that field and not the pick.
  return definedFields({
    id,
    kind,
    mime: filledText(value.mime),
    w: finiteNumber(value.w),
    h: finiteNumber(value.h),
    durationMs: finiteNumber(value.durationMs),
    size: finiteNumber(value.size),
    animated: typeof animated === 'boolean' ? animated : undefined,
    v: filledText(v) ?? finiteNumber(v),
    addedAt: finiteNumber(value.addedAt),
    exportOptions,
  })
}

function readExportOptions(value: unknown): MediaExportOptions | undefined {
  if (!isRecord(value)) return undefined
  const { mode, stripGps } = value
  // find gives back the listed literal with its narrow type, or undefined for an unknown word.
  const video = videoExports.find((known) => known === value.video)
  if (!video || typeof stripGps !== 'boolean' || (mode !== 'original' && mode !== 'resized')) return undefined
  const [maxSide, quality] = [finiteNumber(value.maxSide), finiteNumber(value.quality)]
  return definedFields({ mode, maxSide, quality, stripGps, video })
}

const gone = async (): Promise<ReadFailure> => ({ ok: false, reason: 'gone' })

/** Hands it out once more. A browser has no album: there it is gone. */
export function pickedFromAlbum(
  { exportOptions, ...item }: AlbumPick,
  plugin: MediaLibraryPlugin | undefined = mediaLibraryPlugin(),
): PickedMedia {
  const hub = plugin ? exportHubFor(plugin) : { start: () => Promise.reject(new Error('no album')) }
  const picked = createLibraryHandle(item, { hub, exportOptions })
  // Copying by spread works because the handle is a plain object whose methods are its own
  // properties. Only the two reads are replaced.
  return plugin ? picked : { ...picked, readFile: gone, chunkSource: gone }
}
