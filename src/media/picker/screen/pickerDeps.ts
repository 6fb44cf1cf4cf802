import type { Clock } from '#platform/clock.ts'
import type { NativePlatform } from '#platform/native.ts'
import type { MediaLibraryPlugin } from '#platform/plugins/mediaLibrary.ts'
import type { MediaExportHub } from '../library/MediaExportHub.ts'
import type { isLocalMediaUrl, mediaItemUrl } from '../library/mediaUrls.ts'

/** What the picker needs of the phone. */
export interface PickerDeps {
  plugin: MediaLibraryPlugin
  platform: NativePlatform
  urlFor: typeof mediaItemUrl
  allowBase: typeof isLocalMediaUrl
  /** Calls back each time the app comes to the front. */
  onResume: (listener: () => void) => () => void
  hub: MediaExportHub
  fetchImpl?: typeof fetch
  waits?: readonly number[]
  clock?: Clock
}
