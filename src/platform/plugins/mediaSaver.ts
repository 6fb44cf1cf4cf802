import { nativePlugin } from '../native.ts'

interface SaverInfo {
  /** Android's API level. */
  sdk?: unknown
  platform?: unknown
  /** On iOS: files can go into the app's folder of the file manager. */
  files?: unknown
}

interface SavedItem {
  displayName?: string
  uri?: string
  /** "iPad" on iPads. */
  device?: string
  /** On Android. */
  relativePath?: string
  mediaType?: string
}

/** Puts files where the user finds them without the app: among the photos, or among the downloads. */
export interface MediaSaverPlugin {
  /** Older shells lack it and fail with the code "UNIMPLEMENTED". */
  info(): Promise<SaverInfo>
  saveFromCache(file: {
    /** A path of the phone, not an address. */
    path: string
    fileName: string
    mediaType: string
    collection: 'album' | 'downloads'
  }): Promise<SavedItem>
  /** Android only: puts a picture among the photos. */
  save(picture: { base64: string; mediaType: string; fileName: string }): Promise<unknown>
  open(item: { uri: string; mediaType: string }): Promise<{ opened?: boolean }>
  openSettings(): Promise<unknown>
}

export const mediaSaverPlugin = () => nativePlugin<MediaSaverPlugin>('MediaSaver')
