/*
 * Posts a file with the account's token and answers with the status and the fields of the reply.
 */
import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { systemClock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { parseJson } from '#shared/json.ts'
import { fieldsOf } from '#shared/records.ts'

/** Brings a file to the relay itself, and to no address that the answer names. */
export const uploadDirectly: UploadTransport = ({
  auth,
  path,
  body,
  contentType = '',
  timeoutMs,
  signal,
}) => {
  // This `signal` shadows the caller's: fetch obeys the one that timedRequest passes in, while the
  // caller's goes to timedRequest.
  const send = async (signal: AbortSignal) => {
    const reply = await fetch(auth.base + path, {
      method: 'POST',
      headers: { authorization: `Bearer ${auth.token}`, 'content-type': contentType },
      body: body as Blob,
      redirect: 'error',
      signal,
    })
    return { status: reply.status, body: fieldsOf(parseJson(await reply.text())) }
  }
  return timedRequest(systemClock, timeoutMs, send, signal)
}
