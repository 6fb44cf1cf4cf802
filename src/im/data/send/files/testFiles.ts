/*
 * Gives tests an OutgoingStore that lives in a Map and is gone with it, and an upload transport
 * that uses plain `fetch`.
 */
import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import type { OutgoingStore } from './OutgoingFiles.ts'

export function memoryFiles(): OutgoingStore {
  const files = new Map<string, Awaited<ReturnType<OutgoingStore['get']>>>()
  return {
    get: async (key) => files.get(key),
    set: async (key, file) => files.set(key, file),
    delete: async (key) => files.delete(key),
    keys: async () => [...files.keys()],
    clear: async () => files.clear(),
  }
}

/** The same request without a page. */
export const sendWithFetch: UploadTransport = async ({ auth, body, contentType, path, signal }) => {
  // A Blob is sent as it is, anything else as JSON, which is also the content type when none is
  // given.
  const reply = await fetch(auth.base + path, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${auth.token}`,
      'content-type': contentType ?? 'application/json',
    },
    body: body instanceof Blob ? body : JSON.stringify(body),
    signal: signal ?? null,
  })
  return { status: reply.status, body: await reply.json() }
}
