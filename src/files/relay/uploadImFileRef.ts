/*
 * Turns a file into a reference made of its stored id and its name, or throws an error whose text
 * can be shown. It first uploads in parts; only when the relay turns out not to take them does the
 * same prepared file go out whole, in a single request.
 */
import { tr } from '#i18n/locale.ts'
import type { HttpAuth } from '#relay/link.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { formatImVideoRef } from '#shared/transcript/attachments/attachments.ts'
import { type ChunkSource, chunkSourceToBlob } from '../chunkSource.ts'
import { withoutPlace } from '../place/withoutPlace.ts'
import type { UploadTransport } from './imUploadTransport.ts'
import { type ImUploadOptions, uploadImFile } from './uploadImFile.ts'

interface RefUpload extends Pick<ImUploadOptions, 'keepsPlace' | 'resumeKey' | 'signal'> {
  /** `lastingAuth(ctl)` for what takes long. */
  auth: HttpAuth | (() => HttpAuth | null) | null | undefined
  file: File | ChunkSource
  /**
   * Gets whole percents up to 99, and nothing while a file is sent whole.
   */
  onPct?: (percent: number) => void
  transport?: UploadTransport
  /**
   * Serves the whole-file request alone; parts go through `transport`.
   */
  fetchImpl?: typeof fetch
}

/** Stores a file and gives the line by which an assistant's transcript names it. Its errors are for the user. */
export async function uploadImFileRef(upload: RefUpload) {
  const { auth, keepsPlace, onPct, signal, resumeKey, transport, fetchImpl = fetch } = upload
  // This reading serves the early check and the whole-file request. `uploadImFile` gets `auth`
  // itself and reads it again before each request, so a renewed token is picked up.
  const signedIn = typeof auth === 'function' ? auth() : auth
  if (!auth || !signedIn) throw new Error(tr('未登录官方账号'))
  // Done before the two ways part, so both send the same file. `keepsPlace: true` below then stops
  // `uploadImFile` from doing it a second time.
  const file = keepsPlace ? upload.file : await withoutPlace(upload.file).catch(() => undefined)
  if (!file) throw new Error(tr('读取文件失败'))
  const { name, type } = file
  const result = await uploadImFile({
    auth,
    file,
    keepsPlace: true,
    name,
    ...(signal && { signal }),
    ...(resumeKey && { resumeKey }),
    ...(type && { mime: type }),
    // The whole is told only once the file can be named.
    onProgress: (loaded, total) => onPct?.(Math.min(99, Math.round((loaded / total) * 100))),
    ...(transport && { transport }),
  })
  if (result.ok) return formatImVideoRef(result.id, result.name)
  if (result.aborted) throw new Error(tr('已取消'))
  // Past this line only `unsupported` is left, the one failure with another way to go.
  if (!result.unsupported) throw new Error(result.error || tr('上传失败'))
  return formatImVideoRef(await uploadWhole(signedIn, { ...upload, file }, fetchImpl), name)
}

/** The way of relays that take no parts. */
async function uploadWhole({ base, token }: HttpAuth, { file, signal }: RefUpload, request: typeof fetch) {
  // The body is nothing but the file's bytes, so the name has to travel in the query.
  const reply = await request(`${base}/app/im/upload?name=${encodeURIComponent(file.name)}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/octet-stream' },
    body: await chunkSourceToBlob(file),
    ...(signal && { signal }),
  })
  const json = parseJson(await reply.text())
  const { id, error } = isRecord(json) ? json : {}
  // A success status without an id still counts as a failure, since the reference needs one.
  if (reply.ok && typeof id === 'string' && id) return id
  throw new Error(typeof error === 'string' && error ? error : `${tr('上传失败')}(${reply.status})`)
}
