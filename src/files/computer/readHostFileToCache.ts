import type { ComputerController } from '#relay/hosts/computerOf.ts'
import { abortError } from '#shared/aborted.ts'
import { cachedFileUrl } from '../phone/cacheFiles.ts'
import type { CollectedFile } from '../phone/downloadSink.ts'
import { removeStagingDir } from '../phone/staging.ts'
import { fetchFileFromHost } from './hostFiles.ts'

/** A file of a computer that lies here to be played. */
export interface CachedHostFile {
  url: string
  name: string
  mediaType: string
  /** For saving it. */
  file: CollectedFile
  /** Lets go of it, once nobody plays it any more. */
  release: () => void
}

interface Options {
  host: string
  maxMegabytes: number
  /** Where the computer doesn't say it. */
  defaultMediaType: string
  /** Translated. */
  emptyMessage: string
  tooLargeMessage: string
}

const megabyte = 1024 * 1024

/** Brings a computer's file here as a whole. One that is empty or too large is refused before any of it comes. */
export async function readHostFileToCache(
  ctl: ComputerController,
  path: string,
  { host, maxMegabytes, defaultMediaType, emptyMessage, tooLargeMessage }: Options,
  onProgress?: (percent: number) => void,
  signal?: AbortSignal,
): Promise<CachedHostFile> {
  const { file, name, mediaType } = await fetchFileFromHost(ctl, host, path, {
    onMeta({ size }) {
      if (size <= 0) throw new Error(emptyMessage)
      if (size > maxMegabytes * megabyte) throw new Error(`${tooLargeMessage} ${maxMegabytes} MB`)
    },
    onProgress: (done, total) => onProgress?.(Math.min(100, Math.round((done / total) * 100))),
    shouldAbort: () => signal?.aborted === true,
  })
  const type = mediaType && mediaType !== 'application/octet-stream' ? mediaType : defaultMediaType
  const playable = { name, mediaType: type, ...(await addressOf(file, type)) }
  if (!signal?.aborted) return playable
  playable.release()
  throw abortError()
}

async function addressOf(file: CollectedFile, mediaType: string) {
  if (file.kind === 'cache') {
    const { path } = file
    return { file, url: await cachedFileUrl(path, mediaType), release: () => void removeStagingDir(path) }
  }
  const blob = file.blob.slice(0, file.blob.size, mediaType)
  const url = URL.createObjectURL(blob)
  return { file: { kind: 'blob', blob } as const, url, release: () => URL.revokeObjectURL(url) }
}
