/*
 * Uploads a set of images to a host and resolves with the references the host made for them. The
 * set is checked and hashed first, then announced in one begin step, sent in chunks one after
 * another and committed by a finish step. `stepSender` sends these steps and feeds the replies to
 * one `ImageUploadState`, whose counts decide which bytes go next, so an upload can resume in the
 * middle. Between the steps a guard stops everything once the user cancels or the account or host
 * is another.
 */
import type { World } from '#shared/hosts/sessionIds.ts'
import {
  type ImageRef,
  imageRefLimit,
  imageRefMaxBytes,
  imageRefMediaTypes,
  imageUploadChunkBytes,
  imageUploadMaxTotalBytes,
} from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import { sha256Hex } from '#shared/sha256.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { errorMessage, isHostReplyError } from '../errors.ts'
import { requestLanguage } from '../http/requestLanguage.ts'
import { ImageUploadState, type UploadItem } from './ImageUploadState.ts'
import {
  ImageUploadExpiredError,
  ImageUploadStateError,
  ImageUploadStoppedError,
  ImageUploadUnconfirmedError,
  imageUploadErrorText,
} from './imageUploadErrors.ts'

const mediaTypes: readonly string[] = imageRefMediaTypes

export interface ImageToUpload {
  blob: Blob
  mediaType: string
  /** Tells the images of one set apart. */
  clientId: string
  name?: string
}

/** The session for which files are handed to a host. */
export interface SessionTarget {
  sessionId: string
  world: World
}

/**
 * `completed` and `total` count images, `uploadedBytes` and `totalBytes` count bytes.
 */
export interface ImageUploadProgress {
  phase: 'preparing' | 'uploading' | 'uploaded'
  completed: number
  total: number
  uploadedBytes: number
  totalBytes: number
}

export interface ImageUploadOptions {
  /** The same for every try of the same set: the host goes on where it stopped. */
  requestId: string
  signal?: AbortSignal
  onProgress?(progress: ImageUploadProgress): void
}

/**
 * A rejection of `command` that `isHostReplyError` recognises is a refusal and ends the upload.
 * Any other is taken for a lost answer and leads to a status question.
 */
export interface UploadHost {
  command(method: string, params: object): Promise<unknown>
  /** Account and host are still those for which the upload began. */
  isCurrent(): boolean
}

/**
 * `max` counts UTF-16 units, as `length` does, not bytes.
 */
const isText = (value: unknown, max: number) =>
  typeof value === 'string' && value !== '' && value.length <= max && !value.includes('\0')

function checkImages(
  images: readonly ImageToUpload[],
  { sessionId, world }: SessionTarget,
  requestId: string,
) {
  if (!isText(requestId, 256) || !isText(sessionId, 256) || !['code', 'workspace'].includes(world)) {
    throw new Error('无效图片上传目标或请求编号')
  }
  if (images.length < 1 || images.length > imageRefLimit) {
    const { tr } = requestLanguage()
    throw new Error(`${tr('每次请选择 1–')}${imageRefLimit} ${tr('张图片')}`)
  }
  const seen = new Set<string>()
  for (const { blob, mediaType, clientId, name } of images) {
    // Refuses a missing blob as well as an empty one.
    if (!blob?.size || blob.size > imageRefMaxBytes) throw new Error('单张原图须在 1 字节至 32 MiB 以内')
    if (!mediaTypes.includes(mediaType)) {
      throw new Error('不支持该原图格式；仅支持 PNG、JPEG、WebP、GIF，不会自动压缩或丢弃原图')
    }
    // The ids must differ because progress is looked up by `clientId` alone; two images with one
    // id would share their count.
    if (!isText(clientId, 256) || seen.has(clientId) || (name !== undefined && !isText(name, 1024))) {
      throw new Error('无效或重复的图片标识/文件名')
    }
    seen.add(clientId)
  }
  if (totalSize(images) > imageUploadMaxTotalBytes) throw new Error('本次原图总大小不得超过 128 MiB')
}

const totalSize = (images: readonly ImageToUpload[]) => images.reduce((sum, { blob }) => sum + blob.size, 0)

/** Brings photos to a host byte for byte and gives the references under which it keeps them. */
export async function uploadOriginalImages(
  host: UploadHost,
  target: SessionTarget,
  images: readonly ImageToUpload[],
  options: ImageUploadOptions,
): Promise<ImageRef[]> {
  // Either thing can change during an await, so this is called again after it. A changed identity
  // is named before a cancel when both hold.
  const guard = () => {
    if (!host.isCurrent()) throw new ImageUploadStoppedError('账号或宿主身份已变化，草稿已保留')
    if (options.signal?.aborted) throw new ImageUploadStoppedError('图片上传已取消，草稿已保留')
  }
  guard()
  checkImages(images, target, options.requestId)
  const info = await host.command('system.info', { ...target })
  guard()
  if (!isRecord(info) || info.imageAttachmentsVersion !== 1) {
    throw new Error('宿主不支持原图附件，请先升级宿主；草稿已保留')
  }
  const total = { total: images.length, totalBytes: totalSize(images) }
  options.onProgress?.({ phase: 'preparing', completed: 0, uploadedBytes: 0, ...total })
  const items: UploadItem[] = []
  // Images are read and hashed one by one, so this needs the bytes of one at a time, at most 32
  // MiB, instead of those of the whole set.
  for (const { blob, mediaType, clientId, name } of images) {
    const bytes = await blob.arrayBuffer()
    guard()
    const sha256 = await sha256Hex(bytes)
    guard()
    items.push({ clientId, size: blob.size, mediaType, sha256, ...(name !== undefined && { name }) })
  }

  const state = new ImageUploadState(items)
  const send = stepSender(host, target, options.requestId, state, guard)
  const report = (phase: ImageUploadProgress['phase']) =>
    options.onProgress?.({
      phase,
      completed: state.uploadedImages,
      uploadedBytes: state.uploadedBytes,
      ...total,
    })
  try {
    await send('image.upload.begin', { requestId: options.requestId, items })
    for (const { blob, clientId } of images) {
      // The offset comes from the host's own count, not from a counter here. If the host already
      // holds 1 MiB of 2.5 and chunks are 1 MiB long, the pieces start at 1 and 2 MiB. A set that
      // the host reports as complete sends nothing more.
      while (!state.complete && state.received(clientId) < blob.size) {
        guard()
        const offset = state.received(clientId)
        const end = Math.min(blob.size, offset + imageUploadChunkBytes)
        const bytes = new Uint8Array(await blob.slice(offset, end).arrayBuffer())
        const chunk = { uploadId: state.uploadId, clientId, offset, dataBase64: bytesToBase64(bytes) }
        await send('image.upload.chunk', chunk)
        // Without this, a host that answers but never counts the bytes would be sent the same
        // chunk forever.
        if (state.received(clientId) < end) throw new Error('分块是否写入无法确认')
        report('uploading')
      }
    }
    if (!state.complete) await send('image.upload.finish', { uploadId: state.uploadId })
    // After a lost answer to the finish, the status reply may still say that the set is open, so a
    // step that returned proves nothing yet.
    if (!state.complete) throw new Error('原图是否提交无法确认')
    report('uploaded')
    guard()
    return state.refs()
  } catch (failure) {
    // Only a cancel discards what the host has. After other failures the upload stays there, so
    // that the same `requestId` can go on with it. The abort isn't awaited and its own failure is
    // dropped, so it can't hide the first one.
    if (options.signal?.aborted && host.isCurrent() && state.uploadId && !state.complete) {
      host.command('image.upload.abort', { ...target, uploadId: state.uploadId }).catch(() => {})
    }
    throw new Error(imageUploadErrorText(failure), { cause: failure })
  }
}

/** Sends one step. When its answer is lost, the host is asked how far the upload is. */
function stepSender(
  host: UploadHost,
  target: SessionTarget,
  requestId: string,
  state: ImageUploadState,
  guard: () => void,
) {
  const send = (method: string, params: object) => host.command(method, { ...target, ...params })

  // Asks by `requestId`, not by upload id, because after a lost begin no upload id is known.
  const recover = async (failure: unknown) => {
    try {
      state.accept(await send('image.upload.status', { requestId }))
      guard()
    } catch (error) {
      guard()
      // These two say something definite about the upload. Anything else, even a refusal of the
      // question, leaves it unconfirmed; the message then tells of the first failure and the cause
      // holds the second.
      if (error instanceof ImageUploadExpiredError || error instanceof ImageUploadStateError) throw error
      throw new ImageUploadUnconfirmedError(errorMessage(failure), { cause: error })
    }
  }

  // That the step returns means the state is up to date, not that the host carried the step out:
  // after a lost answer `recover` returns normally too. The caller has to check the state for what
  // it wanted.
  return async (method: string, params: object) => {
    guard()
    let reply: unknown
    try {
      reply = await send(method, params)
    } catch (failure) {
      guard()
      if (isHostReplyError(failure)) throw failure
      return recover(failure)
    }
    state.accept(reply)
    guard()
  }
}
