import type { PluginListenerHandle } from '@capacitor/core'
import { nativePlugin } from '../native.ts'

export type MediaKind = 'image' | 'video'

/** What a listing holds. */
export type MediaKinds = MediaKind | 'mixed'

export interface LibraryAccess {
  /** "full", "limited" to what its user chose, "prompt" before the system has asked; anything else is a refusal. */
  access: string
  /** Whether the system would still ask. */
  canAsk: boolean
  video: boolean
  /** On Android: the system offers to allow only some photos. */
  partial?: boolean
}

export interface LibraryItem {
  id: string
  kind: MediaKind
  mime?: string
  w?: number
  h?: number
  durationMs?: number
  size?: number
  animated?: boolean
  /** Changes with the item; above 10^9 it is the time of its last change in seconds. */
  v?: string | number
  /** In ms. */
  addedAt?: number
}

export interface LibraryAlbum {
  id: string
  /** "all" for the whole library, "videos" for the system's album of them. */
  kind: string
  /** Names an album that every phone of this system has. */
  key?: string
  title: string
  count: number
  coverId?: string
  /** A second line. */
  sub?: string
}

export interface MediaExportOptions {
  mode: 'original' | 'resized'
  maxSide?: number
  quality?: number
  stripGps: boolean
  video: 'h264' | 'original' | 'original-bytes' | 'standard'
}

export interface ExportedMedia {
  /** On the phone's own media server. */
  url: string
  name: string
  mime: string
  size: number
  w?: number
  h?: number
  /** What became of a video: its very bytes, or the standard profile. */
  videoPolicy?: string
}

export interface ExportProgress {
  exportId: string
  id: string
  /** "cloud" while it is fetched from there, "transcode", "copy" and others. */
  phase: string
  fraction: number
}

export interface ExportEnd {
  exportId: string
  id: string
  ok: boolean
  item?: ExportedMedia
  reason?: string
  detail?: string
}

export interface OpenedSession {
  /** Missing when nothing can be listed. */
  sessionId?: string
  total: number
  mediaBase: string
  /** The first page. */
  items: LibraryItem[]
}

/** Why an item can't be read. */
export interface ItemProbe {
  id: string
  ok: boolean
  reason?: string
  detail?: string
  lastError?: string
}

export interface LibraryChange {
  sessionId?: string
  /** How many came at the top. */
  inserted?: number
  removedIds?: string[]
  reset?: boolean
}

interface MediaLibraryEvents {
  accessChanged: LibraryAccess
  libraryChanged: LibraryChange
  prefetchProgress: { id: string; fraction: number }
  prefetchItem: { id: string; ok: boolean; reason?: string; detail?: string }
  exportProgress: ExportProgress
  exportItem: ExportEnd
}

/** The photos and videos of the phone. Their bytes come from a media server on the phone, never through here. */
export interface MediaLibraryPlugin {
  getAccess(): Promise<LibraryAccess>
  requestAccess(what: { video: boolean }): Promise<LibraryAccess>
  /** Lets the user change which photos the app may see. */
  manageLimited(): Promise<LibraryAccess>
  openSettings(): Promise<unknown>
  openSession(listing: { albumId?: string; kinds: MediaKinds; first: number }): Promise<OpenedSession>
  /** Fails with the code "SESSION_GONE" or "SESSION_CLOSED" when there is no such session any more. */
  page(range: { sessionId: string; offset: number; limit: number }): Promise<{ items: LibraryItem[] }>
  closeSession(session: { sessionId: string }): Promise<unknown>
  listAlbums(what: { kinds: MediaKinds }): Promise<{ albums: LibraryAlbum[] }>
  /** Progress and result follow as events, perhaps before the answer. */
  export(what: { ids: [string] } & MediaExportOptions): Promise<{ exportId: string }>
  /** The export "prefetch" stands for fetching the item ahead. */
  cancelExport(what: { exportId: string; id: string }): Promise<unknown>
  /** Frees the exported file. */
  releaseExport(what: { exportId: string }): Promise<unknown>
  /** Brings items from the cloud to the phone. */
  prefetch(what: { ids: string[] }): Promise<unknown>
  /** Not every shell has it. */
  probe?(what: { ids: string[] }): Promise<{ results: ItemProbe[] }>
  /** Tells which items are on screen, at which size. Not every shell has it. */
  cacheHint?(range: { sessionId: string; start: number; end: number; px: number }): Promise<unknown>
  latest(what: { withinMs: number }): Promise<{ item?: LibraryItem; mediaBase?: string }>
  addListener<Name extends keyof MediaLibraryEvents>(
    event: Name,
    listener: (event: MediaLibraryEvents[Name]) => void,
  ): Promise<PluginListenerHandle>
}

export const mediaLibraryPlugin = () => nativePlugin<MediaLibraryPlugin>('MediaLibrary')

/** Hears of one kind of event until the answer is called, also when that comes before the registration is done. */
export function onLibraryEvent<Name extends keyof MediaLibraryEvents>(
  plugin: Pick<MediaLibraryPlugin, 'addListener'>,
  event: Name,
  listener: (event: MediaLibraryEvents[Name]) => void,
) {
  let heard = true
  const registration = plugin.addListener(event, (data) => heard && listener(data))
  registration.catch(() => {})
  return () => {
    heard = false
    registration.then((handle) => handle.remove()).catch(() => {})
  }
}
