/*
 * Gives a file of the cache to the user in the way the platform offers: a browser download, the
 * installer for an .apk on Android, or the save sheet. An installer that can't be started leads on
 * to the sheet, because its failure is turned into false.
 */
import { startDownload } from '#platform/browserFiles.ts'
import { isAndroid, isNativeApp } from '#platform/native.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { installApk } from './apk.ts'
import { cachedFileUrl, cacheFileUri } from './cacheFiles.ts'
import { openSaveSheet } from './shareSheet.ts'

/** Hands a file of the cache to the user. A dismissed sheet fails as a cancelled share. */
export async function saveCachedDownload(path: string, mediaType?: string, shouldAbort?: () => boolean) {
  stopIfAborted(shouldAbort)
  if (!isNativeApp) {
    const url = await cachedFileUrl(path, mediaType)
    // The address exists by now, so a stop is only remembered here and thrown after the revoking
    // has been arranged.
    const wanted = !shouldAbort?.()
    if (wanted) startDownload(url, lastSegment(path))
    setTimeout(() => URL.revokeObjectURL(url), wanted ? 1000 : 0)
    return stopIfAborted(() => !wanted)
  }
  if (isAndroid && /\.apk$/i.test(path)) {
    const uri = await cacheFileUri(path)
    stopIfAborted(shouldAbort)
    if (await installs(uri)) return
  }
  await openSaveSheet(async () => path, shouldAbort)
}

const installs = (uri: string) =>
  installApk(uri).then(
    () => true,
    () => false,
  )
