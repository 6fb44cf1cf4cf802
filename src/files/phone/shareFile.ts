import { tr } from '#i18n/locale.ts'
import { downloadBlob, shareInBrowser, startDownload } from '#platform/browserFiles.ts'
import { isNativeApp } from '#platform/native.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { withoutPlace } from '../place/withoutPlace.ts'
import { cachedFileUrl, takeWebCacheFile } from './cacheFiles.ts'
import { downloadToCache, type FileSource, stageToCache } from './fileSource.ts'
import { openFileSheet } from './shareSheet.ts'

export interface ShareOptions {
  name: string
  mediaType?: string | undefined
  shouldAbort?: (() => boolean) | undefined
}

/** Downloads any file in a browser. */
export async function browserDownload(
  source: FileSource,
  name: string,
  mediaType?: string,
  shouldAbort?: () => boolean,
) {
  const blob = await browserBlob(source, { name, mediaType, shouldAbort })
  if (blob) downloadBlob(blob, name)
  else if (source.kind === 'url') startDownload(source.url, name)
}

/**
 * The file as a browser holds it. None for an address of another site that the page may not read, though a plain
 * link reaches it.
 */
async function browserBlob(
  source: FileSource,
  { name, mediaType, shouldAbort }: ShareOptions,
): Promise<Blob | undefined> {
  if (source.kind === 'blob') return source.blob
  if (source.kind === 'cache') {
    const blob = takeWebCacheFile(source.path, mediaType)
    if (!blob) throw new Error(tr('下载未完成'))
    return blob
  }
  try {
    const file = await downloadToCache(source, name, shouldAbort)
    return file.kind === 'blob' ? file.blob : undefined
  } catch (error) {
    const isOutOfReach = (error as Error).cause instanceof TypeError && !source.signal?.aborted
    if (isOutOfReach && !source.headers && navigator.onLine && isElsewhere(source.url)) return undefined
    throw error
  }
}

const isElsewhere = (url: string) => new URL(url, location.href).origin !== location.origin

/** A photo no longer tells where it was taken: nobody knows who gets it from the other app. */
async function photoForOthers(
  source: FileSource,
  { name, mediaType, shouldAbort }: ShareOptions,
): Promise<FileSource> {
  if (!mimeForSave(name, mediaType).startsWith('image/')) return source
  const file = source.kind === 'url' ? await downloadToCache(source, name, shouldAbort) : source
  const photo = file.kind === 'blob' ? file.blob : await (await fetch(await cachedFileUrl(file.path))).blob()
  const clean = await withoutPlace(photo)
  return clean === photo ? file : { kind: 'blob', blob: clean }
}

/** Opens the share sheet with the file. Closing it without a choice is no failure. */
export async function shareFile(source: FileSource, options: ShareOptions) {
  const { name, mediaType, shouldAbort } = options
  try {
    if (isNativeApp) {
      const path = await stageToCache(await photoForOthers(source, options), name, shouldAbort)
      await openFileSheet(tr('分享文件'), async () => path, shouldAbort)
      return
    }
    const blob = await browserBlob(source, options)
    if (blob) await shareOrDownload(await withoutPlace(blob), name, mediaType)
    else if (source.kind === 'url') startDownload(source.url, name)
  } catch (error) {
    if (!isShareCancelled(error)) throw error
  }
}

/** Where a browser can't share the file, it downloads it. */
export async function shareOrDownload(blob: Blob, name: string, mediaType?: string) {
  const file = new File([blob], name, { type: blob.type || mimeForSave(name, mediaType) })
  if (!(await shareInBrowser(file))) downloadBlob(blob, name)
}
