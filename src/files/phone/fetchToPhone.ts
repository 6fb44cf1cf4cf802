/*
 * Streams the body of a reply into a download sink under a time limit, and lets the sink deliver
 * the finished file. The sink is opened before the request, so it is there for the clean-up even
 * when no reply comes. A failure, a stop by the user included, first discards the sink and then
 * goes to throwNetworkError.
 */
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { throwNetworkError } from '../networkError.ts'
import { openDownloadSink } from './downloadSink.ts'
import { longestDownloadMs } from './fileSource.ts'
import { readStreamInChunks } from './readStream.ts'

interface Fetching {
  clock: Clock
  /** Ends it when the file isn't wanted any more. */
  signal: AbortSignal
  progress: (percent: number) => void
  openSink?: typeof openDownloadSink
}

/** Brings a file from its address and hands it to the user. What came of one that failed doesn't stay. */
export async function fetchToPhone(
  url: string,
  { name, size }: { name: string; size: number },
  { clock, signal: wanted, progress, openSink = openDownloadSink }: Fetching,
) {
  const shouldAbort = () => wanted.aborted
  const sink = openSink(name, { shouldAbort })
  const bring = async (signal: AbortSignal) => {
    const reply = await fetch(url, { signal })
    if (!reply.ok || !reply.body) throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
    const total = Number(reply.headers.get('content-length')) || size
    // Stays at 99 because the sink has still to finish after the last byte. 300 of 1200 bytes give
    // 25; a total of 0 counts as 1, so nothing is divided by zero.
    const report = (bytes: number) => progress(Math.min(99, Math.floor((bytes / Math.max(1, total)) * 100)))
    const check = () => stopIfAborted(shouldAbort)
    await readStreamInChunks(reply, sink.write, check, report, tr('下载失败'))
    await sink.finish()
  }
  await timedRequest(clock, longestDownloadMs, bring, wanted).catch(async (error: unknown) => {
    await sink.discard()
    throwNetworkError(error)
  })
}
