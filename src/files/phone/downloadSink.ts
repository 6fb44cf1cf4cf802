import { downloadBlob } from '#platform/browserFiles.ts'
import { isNativeApp } from '#platform/native.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { safeFileName } from '#shared/files/paths.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { appendCacheFile, deleteCacheFile, writeCacheFile } from './cacheFiles.ts'
import { saveCachedDownload } from './saveCachedDownload.ts'
import { newStagingDir, removeStagingDir } from './staging.ts'

/** Collects a file piece by piece. Whoever opened it calls one of the other two at the end. */
export interface DownloadSink {
  write(bytes: Uint8Array<ArrayBuffer>): Promise<void>
  finish(): Promise<void>
  discard(): Promise<void>
}

/** A file as it lies on the phone, or in a browser. */
export type CollectedFile = { kind: 'cache'; path: string } | { kind: 'blob'; blob: Blob }

interface SinkOptions {
  shouldAbort?: () => boolean
  /** Takes the file in place of the user. */
  deliver?: (file: CollectedFile & { name: string }) => unknown
  /** Where a file is kept that the next run of the app must find again; else it has a passing folder. */
  folder?: string
}

const flushBytes = 1024 * 1024
const largestWriteBytes = 4 * flushBytes

export function openDownloadSink(name: string, options: SinkOptions = {}): DownloadSink {
  const safeName = safeFileName(name)
  return isNativeApp ? phoneSink(safeName, options) : browserSink(safeName, options)
}

function browserSink(name: string, { shouldAbort, deliver }: SinkOptions): DownloadSink {
  let pieces: Blob[] = []
  return {
    async write(bytes) {
      pieces.push(new Blob([bytes]))
    },
    async finish() {
      stopIfAborted(shouldAbort)
      const blob = new Blob(pieces)
      if (deliver) await deliver({ kind: 'blob', blob, name })
      else downloadBlob(blob, name)
    },
    async discard() {
      pieces = []
    },
  }
}

function phoneSink(name: string, { shouldAbort, deliver, folder }: SinkOptions): DownloadSink {
  const path = `${folder ?? newStagingDir('download')}/${name}`
  let buffered: Uint8Array[] = []
  let size = 0
  let begun = false

  const flush = async () => {
    if (begun && !size) return
    const joined = new Uint8Array(size)
    let end = 0
    for (const bytes of buffered) {
      joined.set(bytes, end)
      end += bytes.length
    }
    buffered = []
    size = 0
    const first = !begun
    begun = true
    await (first ? writeCacheFile : appendCacheFile)(path, bytesToBase64(joined))
  }

  return {
    async write(bytes) {
      for (let at = 0; at < bytes.length; at += largestWriteBytes) {
        const piece = bytes.subarray(at, at + largestWriteBytes)
        buffered.push(piece)
        size += piece.length
        if (size >= flushBytes) await flush()
      }
    },
    async finish() {
      stopIfAborted(shouldAbort)
      await flush()
      stopIfAborted(shouldAbort)
      if (deliver) await deliver({ kind: 'cache', path, name })
      else await saveCachedDownload(path, undefined, shouldAbort)
    },
    async discard() {
      buffered = []
      size = 0
      if (!begun) return
      if (folder) await deleteCacheFile(path)
      else await removeStagingDir(path)
    },
  }
}

/** A sink that hands the file to whoever opened it. */
export function openDownloadCapture(name: string, options: Omit<SinkOptions, 'deliver'> = {}) {
  let collected: CollectedFile | undefined
  const sink = openDownloadSink(name, {
    ...options,
    deliver(file) {
      collected =
        file.kind === 'cache' ? { kind: 'cache', path: file.path } : { kind: 'blob', blob: file.blob }
    },
  })
  return {
    write: sink.write,
    discard: sink.discard,
    async finish(): Promise<CollectedFile> {
      await sink.finish()
      return collected!
    },
  }
}
