import { tr } from '#i18n/locale.ts'
import { phoneFolder } from '#platform/plugins/filesystem.ts'
import { errorMessage } from '#relay/errors.ts'
import { normalizeRelativePath } from '#shared/files/paths.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

/** The app's cache directory on the phone. */
const folder = phoneFolder('CACHE')

/** What a browser has in its place, until somebody takes it out. As blobs the pieces needn't stay in memory. */
const webCacheChunks = new Map<string, Blob[]>()

function checked(path: string) {
  if (normalizeRelativePath(path) !== path) throw new Error(`Not a path of the cache: ${path}`)
  return path
}

const decoded = (base64: string) => new Blob([base64ToBytes(base64)])

/** Throws what kept a file from being written; the system's own words for a full phone are for nobody. */
export function throwWriteError(error: unknown): never {
  const isFull = /ENOSPC|no space left|out of space/i.test(errorMessage(error))
  throw isFull ? new Error(tr('手机存储空间不足,清理后再试'), { cause: error }) : error
}

export async function writeCacheFile(path: string, base64: string) {
  if (folder) await folder.write(checked(path), base64).catch(throwWriteError)
  else webCacheChunks.set(checked(path), [decoded(base64)])
}

export async function appendCacheFile(path: string, base64: string) {
  if (folder) await folder.append(checked(path), base64).catch(throwWriteError)
  else webCacheChunks.get(path)?.push(decoded(base64))
}

export async function deleteCacheFile(path: string) {
  webCacheChunks.delete(path)
  await folder?.remove(checked(path)).catch(() => {})
}

export async function cacheFileExists(path: string) {
  const entry = await folder?.stat(checked(path)).catch(() => undefined)
  return entry?.isFolder === false
}

/** An address of the file for the page. In a browser the file is taken out, and the caller revokes the address. */
export async function cachedFileUrl(path: string, mediaType = 'application/octet-stream') {
  if (folder) return folder.urlOf(checked(path))
  return URL.createObjectURL(takeWebCacheFile(path, mediaType) ?? new Blob())
}

/** Takes a file out of what a browser has in place of the cache directory. */
export function takeWebCacheFile(path: string, mediaType = 'application/octet-stream') {
  const pieces = webCacheChunks.get(path)
  webCacheChunks.delete(path)
  return pieces && new Blob(pieces, { type: mediaType })
}

/** The "file:" address by which the phone's other plug-ins find the file. */
export const cacheFileUri = (path: string) => phoneCache().addressOf(checked(path))

/** For what exists in the phone's shell only. */
export function phoneCache() {
  if (!folder) throw new Error('Filesystem unavailable')
  return folder
}
