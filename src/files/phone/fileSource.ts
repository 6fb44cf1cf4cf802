/*
 * Turns a file behind an address, in a blob or already in the cache into a path of the cache. An
 * address is downloaded into a capture first, which yields a cache file in the app and a blob in a
 * browser; that result goes through stageToCache once more, so the recursion ends after one step.
 * A blob is copied into a staging file slice by slice.
 */
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import { throwNetworkError } from '../networkError.ts'
import { type CollectedFile, openDownloadCapture } from './downloadSink.ts'
import { readStreamInChunks } from './readStream.ts'
import { openCacheStaging } from './staging.ts'

interface UrlSource {
  kind: 'url'
  url: string
  headers?: Record<string, string>
  signal?: AbortSignal
  onProgress?: (percent: number) => void
}

/** A file to be saved, shared or downloaded, wherever it is now. */
export type FileSource = CollectedFile | UrlSource

/** What stands still for ever could never be begun again. */
export const longestDownloadMs = 30 * 60_000

const stagingSliceBytes = 1024 * 1024

/** Fetches the file to this phone piece by piece. */
export const downloadToCache = (source: UrlSource, name: string, shouldAbort?: () => boolean) =>
  timedRequest(
    systemClock,
    longestDownloadMs,
    (signal) => download({ ...source, signal }, name, shouldAbort),
    source.signal,
  ).catch(throwNetworkError)

async function download(
  { url, headers, signal, onProgress }: UrlSource,
  name: string,
  shouldAbort?: () => boolean,
): Promise<CollectedFile> {
  const reply = await fetch(url, { ...(headers && { headers }), ...(signal && { signal }) })
  if (!reply.ok) {
    // Lets go of the body that nobody will read. A failure of this must not hide the HTTP status
    // thrown next.
    await reply.body?.cancel().catch(() => {})
    throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
  }
  const capture = openDownloadCapture(name, shouldAbort && { shouldAbort })
  const total = Number(reply.headers.get('content-length'))
  // Without a content-length the total is 0 and nothing is reported. 999 of 1000 bytes would round
  // to 100, so 99 is the limit until the file is finished.
  const report = (bytes: number) => total && onProgress?.(Math.min(99, Math.round((bytes / total) * 100)))
  try {
    const check = () => stopIfAborted(shouldAbort)
    if (reply.body) await readStreamInChunks(reply, capture.write, check, report, '')
    return await capture.finish()
  } catch (error) {
    await capture.discard()
    throw error
  }
}

/** The cache path of a copy of the file. */
export async function stageToCache(
  source: FileSource,
  name: string,
  shouldAbort?: () => boolean,
): Promise<string> {
  // Nothing is copied here: the caller gets the path of the very file it passed in, and deleting
  // that deletes the source.
  if (source.kind === 'cache') return source.path
  if (source.kind === 'url')
    return stageToCache(await downloadToCache(source, name, shouldAbort), name, shouldAbort)
  const { blob } = source
  const staging = openCacheStaging(name)
  try {
    // Only one slice at a time becomes base64 text. A blob of 2.5 MiB takes three appends, an
    // empty one none.
    for (let at = 0; at < blob.size; at += stagingSliceBytes) {
      stopIfAborted(shouldAbort)
      await staging.append(await blobToBase64(blob.slice(at, at + stagingSliceBytes)))
    }
    return (await staging.finish()).path
  } catch (error) {
    await staging.discard()
    throw error
  }
}
