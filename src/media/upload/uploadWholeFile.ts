/*
 * Sends a file to the relay in a single request and repeats it while the failure looks temporary.
 * The place is taken out of the file once, before the loop, so every attempt sends the same bytes.
 * Each round asks for the login, sends, and then either returns, pauses, or leaves the decision to
 * `mayGoOn`.
 */
import { withoutPlace } from '#files/place/withoutPlace.ts'
import { imUploadTransport, type UploadTransport } from '#files/relay/imUploadTransport.ts'
import type { ImUploadResult } from '#files/relay/uploadImFile.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isPassing } from '#shared/isUncertain.ts'

/**
 * Pauses after the first and second attempt, so there are three attempts unless `mayGoOn` allows
 * more.
 */
const retryDelaysMs = [700, 1400]

interface WholeUpload {
  auth: () => HttpAuth | null
  file: Blob
  name: string
  timeoutMs: number
  /** Sends it again when the relay can't be reached. */
  retries?: boolean
  /** Asked when that didn't help: whether to go on, after whatever pause. */
  mayGoOn?: () => Promise<boolean>
  signal?: AbortSignal | undefined
  onProgress?: (loaded: number, total: number) => void
  transport?: UploadTransport
  clock?: Clock
}

/** Puts a file into the relay's store of chat files in one request, for relays that take no parts. */
export async function uploadWholeFile({
  auth,
  file: original,
  name,
  timeoutMs,
  retries = true,
  mayGoOn,
  signal,
  onProgress,
  transport = imUploadTransport,
  clock = systemClock,
}: WholeUpload): Promise<ImUploadResult> {
  // If the place can't be taken out, nothing is sent at all, rather than the original.
  const file = await withoutPlace(original).catch(() => undefined)
  if (!file) return { ok: false, error: tr('读取文件失败') }
  for (let attempt = 0; ; attempt++) {
    // Asked anew each round, so a token renewed during a pause is used by the next attempt.
    const current = auth()
    if (!current) return { ok: false, error: tr('请先登录') }
    let error: string
    let isFinal = !retries
    try {
      const { body, status } = await transport({
        auth: current,
        path: `/app/im/upload?name=${encodeURIComponent(name)}`,
        body: file,
        contentType: 'application/octet-stream',
        timeoutMs,
        signal,
        ...(onProgress && { onUpload: onProgress }),
      })
      const { error: refusal, id } = body
      // A good status without an id is no success; below 400 it isn't final either, so it is tried
      // again.
      if (status < 300 && typeof id === 'string' && id) return { ok: true, id, name, size: file.size }
      error = typeof refusal === 'string' && refusal ? refusal : `${tr('上传失败')} (HTTP ${status})`
      isFinal ||= status >= 400 && !isPassing({ status })
    } catch (reason) {
      // After an abort the error is only its echo and must not lead to another attempt.
      if (signal?.aborted) return { ok: false, aborted: true }
      error = `${tr('上传失败')}: ${(reason as Error).message}`
    }
    const delay = retryDelaysMs[attempt]
    // `mayGoOn` is asked only once the pauses are used up, and makes its own pause. `unanswered`
    // marks failures that a later try might mend.
    if (isFinal || (delay === undefined && !(await mayGoOn?.())))
      return { ok: false, error, ...(!isFinal && { unanswered: true }) }
    if (delay !== undefined) await sleep(delay, clock)
  }
}
