/*
 * Brings a chat file to the device and remembers where it lies. On a phone the index of earlier
 * downloads is asked first, and a hit needs neither sign-in nor network. Otherwise the reply is
 * streamed chunk by chunk into a capture, and only a finished file in the cache directory gets an
 * index entry.
 */
import { tr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { throwNetworkError } from '../networkError.ts'
import { type CollectedFile, openDownloadCapture } from '../phone/downloadSink.ts'
import { readStreamInChunks } from '../phone/readStream.ts'
import { chatFilePath, downloadTimeoutMs, type SignedIn } from './chatFiles.ts'
import { downloadedFilePath, newDownloadedFolder, putImFilesEntry } from './downloadedFiles.ts'
import { fetchPatiently } from './fetchPatiently.ts'

/** The relay doesn't keep the file any more. */
export class ChatFileGone extends Error {}

interface Options {
  /** On whose behalf: phones keep what each account has downloaded. */
  account: string
  name: string
  size?: number | undefined
  onProgress?: (percent: number) => void
  /** Ends the download. */
  signal: AbortSignal
}

/** Brings a chat file to this phone; one that was downloaded before is there already. */
export async function downloadChatFile(
  ctl: SignedIn,
  fileId: string,
  options: Options,
): Promise<CollectedFile> {
  const { account, size, signal } = options
  const kept = isNativeApp ? await downloadedFilePath(account, fileId) : undefined
  if (kept) return { kind: 'cache', path: kept }
  const auth = ctl.httpAuth()
  if (!auth) throw new Error(tr('请先登录'))
  const path = chatFilePath(fileId)
  // An id without a path is treated like a file that the relay no longer has.
  if (!path) throw new ChatFileGone(tr('文件已过期'))
  const headers = { authorization: `Bearer ${auth.token}` }
  try {
    // The size sets how long the line may stand still: 2,000,000 bytes give 120,000 + 10,000 ms.
    const reply = await fetchPatiently(auth.base + path, { headers, signal }, downloadTimeoutMs(size))
    if (!reply.ok) throw await refusal(reply)
    return await collect(reply, fileId, options)
  } catch (error) {
    throwNetworkError(error)
  }
}

async function collect(
  reply: Response,
  fileId: string,
  { account, name, size = 0, onProgress, signal }: Options,
) {
  const capture = openDownloadCapture(name, isNativeApp ? { folder: newDownloadedFolder() } : {})
  // Without a usable length in the header the caller's size counts; if that is 0 too, no progress
  // is reported.
  const total = Number(reply.headers.get('content-length')) || size
  // Stays at 99 at most, because `finish` is still to come when the last byte has been read.
  const report = (bytes: number) => total && onProgress?.(Math.min(99, Math.round((bytes / total) * 100)))
  const check = () => stopIfAborted(() => signal.aborted)
  try {
    const bytes = await readStreamInChunks(reply, capture.write, check, report, tr('下载失败'))
    const file = await capture.finish()
    if (file.kind === 'cache') {
      putImFilesEntry(account, fileId, { name, size: bytes || size, at: Date.now(), path: file.path })
    }
    return file
  } catch (error) {
    // Also reached when the signal aborts between chunks: the capture is given up before the error
    // goes on.
    await capture.discard()
    throw error
  }
}

/**
 * Prefers the relay's own error text. Its status decides the class, so callers can tell a file
 * that is gone (404, 410) from other refusals.
 */
async function refusal(reply: Response) {
  const json = parseJson(await reply.text().catch(() => ''))
  const { error } = isRecord(json) ? json : {}
  const text = typeof error === 'string' && error ? error : `${tr('下载失败')} (HTTP ${reply.status})`
  return reply.status === 404 || reply.status === 410 ? new ChatFileGone(text) : new Error(text)
}
