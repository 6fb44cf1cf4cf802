import { shareWithSystemSheet } from '#ui/texts/share.ts'
import { cacheFileUri } from './cacheFiles.ts'

/**
 * Opens the phone's share sheet with one file of the cache. The file is made ready only when no other share is in
 * the way; every failure is a `NativeShareError`.
 */
export const openFileSheet = (title: string, ready: () => Promise<string>, shouldAbort?: () => boolean) =>
  shareWithSystemSheet(
    async () => ({ title, dialogTitle: title, files: [await cacheFileUri(await ready())] }),
    shouldAbort,
  )
