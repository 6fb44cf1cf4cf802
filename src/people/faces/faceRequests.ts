/*
 * Talks to the relay over HTTP about faces: one function fetches a picture, the other sends one.
 * Both take the address and token from httpAuth at the time of the call and run under a time
 * limit. What goes wrong with a request comes back as a value: a state for a fetch, a text to show
 * for an upload.
 */
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { HttpAuth } from '#relay/link.ts'
import { moderationErrorText } from '#shared/account/moderation.ts'
import { parseJson } from '#shared/json.ts'
import { isHugePictureFile } from '#shared/media/pixelCount.ts'
import { isRecord } from '#shared/records.ts'

const fetchTimeoutMs = 30_000
const uploadTimeoutMs = 60_000

/** "same": the picture that the phone has is still the right one. */
export type FaceAnswer =
  { state: 'fresh'; picture: Blob; etag?: string } | { state: 'none' | 'same' | 'unreachable' }

interface SignedIn {
  httpAuth(): HttpAuth | null
}

/** Asks the relay for somebody's picture. It never fails. */
export async function askForFace(ctl: SignedIn, name: string, etag?: string): Promise<FaceAnswer> {
  const auth = ctl.httpAuth()
  if (!auth) return { state: 'unreachable' }
  // Without an etag the header is left out, and the relay has nothing to compare with.
  const headers = { authorization: `Bearer ${auth.token}`, ...(etag && { 'if-none-match': etag }) }
  try {
    return await timedRequest(systemClock, fetchTimeoutMs, async (signal): Promise<FaceAnswer> => {
      const url = `${auth.base}/app/im/avatar/${encodeURIComponent(name)}`
      const reply = await fetch(url, { headers, signal })
      // Neither 304 nor 404 counts as ok, so both must be told apart before that check.
      if (reply.status === 304) return { state: 'same' }
      if (reply.status === 404) return { state: 'none' }
      if (!reply.ok) return { state: 'unreachable' }
      const picture = new Blob([await reply.arrayBuffer()], { type: 'image/jpeg' })
      // A picture with too many pixels is treated like a missing one.
      if (await isHugePictureFile(picture)) return { state: 'none' }
      return { state: 'fresh', picture, etag: reply.headers.get('etag') ?? undefined }
    })
  } catch {
    // A timeout or a broken connection ends here, also one that happens while the body is read.
    return { state: 'unreachable' }
  }
}

/** Sends a picture; the answer says why it wasn't taken. */
export async function sendFace(ctl: SignedIn, path: string, picture: Blob): Promise<string | undefined> {
  const auth = ctl.httpAuth()
  if (!auth) return tr('请先登录')
  try {
    return await timedRequest(systemClock, uploadTimeoutMs, async (signal) => {
      const reply = await fetch(auth.base + path, {
        method: 'POST',
        headers: { authorization: `Bearer ${auth.token}`, 'content-type': 'application/octet-stream' },
        body: picture,
        signal,
      })
      if (reply.ok) return undefined
      // The moderation text goes first, then the relay's own error text. A body with neither gives
      // the status, such as "HTTP 500".
      const body = parseJson(await reply.text())
      const refused = moderationErrorText(body)
      if (refused) return tr(refused)
      return isRecord(body) && typeof body.error === 'string' ? body.error : `HTTP ${reply.status}`
    })
  } catch (error) {
    return errorMessage(error)
  }
}
