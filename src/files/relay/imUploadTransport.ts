/*
 * Sends one POST through XMLHttpRequest and settles a promise with the outcome. It resolves for
 * error statuses as well, so callers have to look at `status`; it rejects when no reply came, when
 * the request was aborted, or when a foreign page came under a status below 300.
 */
import { tr } from '#i18n/locale.ts'
import { monotonicClock } from '#platform/clock.ts'
import { isForeignPage } from '#relay/http/isForeignPage.ts'
import type { HttpAuth } from '#relay/link.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

export interface UploadRequest {
  auth: HttpAuth
  path: string
  /** Sent as JSON; a blob is sent as it is. */
  body: object | Blob
  contentType?: string
  timeoutMs: number
  signal?: AbortSignal | undefined
  onUpload?: (loaded: number, total: number) => void
}

export interface UploadReply {
  status: number
  /**
   * Empty when the reply was no JSON object, so its fields can be read without a check for null.
   */
  body: Record<string, unknown>
}

export type UploadTransport = (request: UploadRequest) => Promise<UploadReply>

const aborted = () => Object.assign(new Error('aborted'), { aborted: true })

/** Posts JSON, or a file, and tells how much has left the phone, which `fetch` can't. */
export const imUploadTransport: UploadTransport = ({
  auth,
  path,
  body,
  contentType = 'application/json',
  timeoutMs,
  signal,
  onUpload,
}) =>
  new Promise((resolve, reject) => {
    // A signal that has fired already sends no event to a listener added later, so this has to be
    // asked first.
    if (signal?.aborted) return reject(aborted())
    const request = new XMLHttpRequest()
    const cancel = () => request.abort()
    request.open('POST', auth.base + path)
    request.setRequestHeader('authorization', `Bearer ${auth.token}`)
    request.setRequestHeader('content-type', contentType)
    request.timeout = timeoutMs
    // XMLHttpRequest counts its timeout from the start of the request even when it is changed on
    // the way, so the time already spent is added to each new one.
    const began = monotonicClock.now()
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      // Only a line that stands still runs out of time.
      request.timeout = monotonicClock.now() - began + timeoutMs
      if (lengthComputable) onUpload?.(loaded, total)
    }
    request.onload = () => {
      const { responseText: text, status } = request
      // An error status keeps its meaning under an HTML page: 502 with one resolves with an empty
      // body, 200 with one rejects.
      if (status < 300 && isForeignPage(text)) return reject(new Error(tr('网络错误')))
      const reply = parseJson(text)
      resolve({ status, body: isRecord(reply) ? reply : {} })
    }
    request.onerror = () => reject(new Error(tr('网络错误')))
    request.ontimeout = () => reject(new Error(tr('超时')))
    request.onabort = () => reject(aborted())
    // Comes after success, error, timeout and abort alike, so a signal shared by many requests
    // gathers no listeners.
    request.onloadend = () => signal?.removeEventListener('abort', cancel)
    signal?.addEventListener('abort', cancel)
    request.send(body instanceof Blob ? body : JSON.stringify(body))
  })
