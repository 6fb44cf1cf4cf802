import { tr } from '#i18n/locale.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isPassing } from '#shared/isUncertain.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { fetchImMediaCached } from '../mediaCaches.ts'
import { throwNetworkError } from '../networkError.ts'
import { ImFileGoneError } from '../phone/nativeMedia.ts'
import { fetchPatiently } from './fetchPatiently.ts'
import type { ImMediaKind } from './ImMediaCache.ts'

export interface SignedIn {
  httpAuth(): HttpAuth | null
}

/** The newest token for as long as the sign-in of now lasts. */
export function lastingAuth(ctl: SignedIn): () => HttpAuth | null {
  const signOuts = signOutGeneration()
  return () => (signOuts === signOutGeneration() ? ctl.httpAuth() : null)
}

/** Files that are still being sent have ids of this phone alone. */
export const isLocalFileId = (fileId: string) => fileId.startsWith('local:')

const ticketTimeoutMs = 20_000

/** How long the line may stand still with a file of this size, which the relay may have to look for. */
export const downloadTimeoutMs = (size = 0) => Math.min(2_700_000, 120_000 + Math.round(size / 200))

/** Where the relay has a chat file. An id that would lead elsewhere names none. */
export function chatFilePath(fileId: string): string | undefined {
  return /^\.{0,2}$/.test(fileId) ? undefined : `/app/im/file/${encodeURIComponent(fileId)}`
}

/** Asks the relay for a chat file, whatever of it the phone has. */
function requestChatFile({ base, token }: HttpAuth, fileId: string, timeoutMs: number): Promise<Response> {
  const path = chatFilePath(fileId)
  if (!path) return Promise.resolve(new Response(null, { status: 404 }))
  return fetchPatiently(base + path, { headers: { authorization: `Bearer ${token}` } }, timeoutMs)
}

/** The bytes of a chat file as the relay has them now, for whoever keeps them in a place of their own. */
export async function fetchChatFile(ctl: SignedIn, fileId: string, timeoutMs: number): Promise<Blob> {
  const auth = ctl.httpAuth()
  if (!auth) throw new Error(tr('请先登录'))
  const reply = await requestChatFile(auth, fileId, timeoutMs).catch(throwNetworkError)
  if (reply.ok) return reply.blob()
  const isGone = reply.status === 404 || reply.status === 410
  throw new (isGone ? ImFileGoneError : Error)(`HTTP ${reply.status}`)
}

/** The bytes of a chat file, or the reply by which they were refused; nothing when nobody is signed in. */
export async function loadChatFile(ctl: SignedIn, fileId: string, kind: ImMediaKind, timeoutMs: number) {
  const auth = ctl.httpAuth()
  const request = () => requestChatFile(auth!, fileId, timeoutMs)
  return auth && fetchImMediaCached(fileId, kind, request).catch(throwNetworkError)
}

/** The bytes of a chat file, for whoever tells the user why there are none: that is what it fails with. */
export async function requireChatFile(ctl: SignedIn, fileId: string, kind: ImMediaKind, timeoutMs: number) {
  const file = await loadChatFile(ctl, fileId, kind, timeoutMs)
  if (!file) throw new Error(tr('请先登录'))
  if (file instanceof Blob) return file
  throw new Error(`${tr('下载失败')}(HTTP ${file.status})`)
}

/** The bytes of a document; nothing when it is refused or nobody is signed in. */
export async function docBytesFor(ctl: SignedIn, fileId: string, size: number): Promise<Blob | null> {
  const file = await loadChatFile(ctl, fileId, 'doc', downloadTimeoutMs(size))
  return file instanceof Blob ? file : null
}

export interface FileTicket {
  /** Opens the file without a sign-in, for the phone's own player. */
  url: string
  expiresAt: unknown
}

/**
 * `messageRef` names the message through which the file is reached. It fails with an error that has a `cause`, unless the
 * relay has refused the file.
 */
export async function fetchImFileTicket(
  ctl: SignedIn,
  fileId: string,
  messageRef?: { conv: string; seq: number },
): Promise<FileTicket> {
  const auth = ctl.httpAuth()
  if (!auth) throw new Error(tr('请先登录'))
  const path = chatFilePath(fileId)
  const query = messageRef ? `?conv=${encodeURIComponent(messageRef.conv)}&seq=${messageRef.seq}` : ''
  const reply = path
    ? await fetch(`${auth.base}${path}/url${query}`, {
        headers: { authorization: `Bearer ${auth.token}` },
        signal: AbortSignal.timeout(ticketTimeoutMs),
      }).catch(throwNetworkError)
    : new Response(null, { status: 404 })
  const json = parseJson(await reply.text().catch(throwNetworkError))
  const { url, expiresAt, error } = isRecord(json) ? json : {}
  if (reply.ok && typeof url === 'string' && url.startsWith('/')) return { url: auth.base + url, expiresAt }
  const text = typeof error === 'string' && error ? error : `${tr('视频加载失败')}(HTTP ${reply.status})`
  throw new Error(text, reply.ok || isPassing(reply) ? { cause: reply } : {})
}

export const videoStreamUrl = async (ctl: SignedIn, fileId: string) =>
  (await fetchImFileTicket(ctl, fileId)).url
