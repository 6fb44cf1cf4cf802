import { isNativeApp } from '#platform/native.ts'
import { isImageComplete } from '#shared/media/imageComplete.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { phoneCache } from './cacheFiles.ts'

const folder = 'im-media'
const longestName = 200
const oldestMs = 30 * 24 * 3_600_000
const mostBytes = 100 * 1024 * 1024
const pruneEveryMs = 6 * 3_600_000

/** The relay has the file no longer. */
export class ImFileGoneError extends Error {
  override readonly name = 'ImFileGoneError'

  constructor(message = 'file gone') {
    super(message)
  }
}

/** A file name of its own for every key: "a:b" and "a_b" are two, and none leads out of the folder. */
function nativeMediaName(key: string) {
  const name = key.replace(/[^A-Za-z0-9-]/gu, (character) => `_${character.codePointAt(0)!.toString(16)}.`)
  return name && name.length <= longestName ? name : undefined
}

/**
 * An address of a small picture that the phone keeps in a folder of its cache. In a browser nothing is kept. The
 * caller revokes the address.
 */
export async function nativeCachedMediaUrl(key: string, fetchBlob: () => Promise<Blob>): Promise<string> {
  const name = isNativeApp ? nativeMediaName(key) : undefined
  if (!name) return URL.createObjectURL(await fetchBlob())
  const path = `${folder}/${name}`
  const kept = await readKept(path).catch(() => undefined)
  if (kept) return URL.createObjectURL(kept)
  let blob: Blob
  try {
    blob = await fetchBlob()
  } catch (error) {
    if (error instanceof ImFileGoneError)
      await phoneCache()
        .remove(path)
        .catch(() => {})
    throw error
  }
  void pruneWhenDue()
  await phoneCache()
    .write(path, await blobToBase64(blob))
    .catch(() => {})
  return URL.createObjectURL(blob)
}

async function readKept(path: string) {
  const { isFolder, size } = await phoneCache().stat(path)
  if (isFolder || !size) return undefined
  const reply = await fetch(await phoneCache().urlOf(path))
  if (!reply.ok) return undefined
  const blob = await reply.blob()
  // The app may have been closed while it wrote the file.
  return isImageComplete(new Uint8Array(await blob.arrayBuffer())) === false ? undefined : blob
}

let prunedAt = Number.NEGATIVE_INFINITY

/** Deletes what is old, and then the oldest while the rest is too much. */
async function pruneWhenDue() {
  const now = Date.now()
  if (now - prunedAt < pruneEveryMs) return
  prunedAt = now
  const cache = phoneCache()
  const files = (await cache.list(folder).catch(() => []))
    .filter(({ isFolder }) => !isFolder)
    .map(({ name, size, changedAt = 0 }) => ({ name, size, changedAt }))
    .sort((a, b) => a.changedAt - b.changedAt)
  let total = files.reduce((sum, { size }) => sum + size, 0)
  for (const { name, size, changedAt } of files) {
    if (changedAt >= now - oldestMs && total <= mostBytes) return
    total -= size
    await cache.remove(`${folder}/${name}`).catch(() => {})
  }
}

export async function clearNativeMedia() {
  if (!isNativeApp) return
  await phoneCache()
    .removeFolder(folder)
    .catch(() => {})
}
