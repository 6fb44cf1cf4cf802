import { tr } from '#i18n/locale.ts'
import { inSight } from '#platform/appLifecycle.ts'
import { shareWithSystemSheet } from '#ui/texts/share.ts'
import { cacheFileUri } from './cacheFiles.ts'

/**
 * Opens the phone's share sheet with one file of the cache. The file is made ready only when no other share is in
 * the way; every failure is a `NativeShareError`.
 */
export const openFileSheet = (
  title: string,
  ready: () => Promise<string>,
  shouldAbort?: () => boolean,
  waits?: boolean,
) =>
  shareWithSystemSheet(
    async () => {
      const uri = await cacheFileUri(await ready())
      // Android shows no sheet over another app, and takes it for dismissed.
      await inSight()
      return { title, dialogTitle: title, files: [uri] }
    },
    shouldAbort,
    waits,
  )

/** Hands over a file that the user has waited for, once no other sheet is open. */
export const openSaveSheet = (ready: () => Promise<string>, shouldAbort?: () => boolean) =>
  openFileSheet(tr('保存文件'), ready, shouldAbort, true)
