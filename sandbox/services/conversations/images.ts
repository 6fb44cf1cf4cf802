/*
 * Receives images in chunks ahead of the message that shows them, and reads them back by
 * reference. An upload is a batch of images with one shared status; it becomes 'complete' when the
 * bytes of every item match the announced hash, and only then do reports carry the references.
 * `readImage` turns such a reference back into bytes, for `image.readChunk` as well as for
 * messages that name uploaded images.
 */
import { createHash } from 'node:crypto'
import type { Computer } from '../../computer/computer.ts'
import { type Methods, Refusal } from '../../computer/method.ts'
import { count, listOf, number, object, oneOf, optional, params, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

/**
 * 1 MiB of decoded bytes, not of base64 text. It bounds both a chunk sent and a piece read.
 */
const chunkBytes = 1 << 20
const largestImage = 32 << 20
const mostImages = 99
const mostUploads = 8
const validMs = 60 * 60_000
const scope = { sessionId: text, world: oneOf('code', 'workspace') }
const mediaType = oneOf('image/png', 'image/jpeg', 'image/webp', 'image/gif')

interface Item {
  clientId: string
  size: number
  mediaType: string
  sha256: string
  name?: string
}

interface Upload {
  uploadId: string
  requestId: string
  status: 'uploading' | 'complete' | 'expired' | 'aborted'
  expiresAt: number
  items: Item[]
  /**
   * Runs parallel to `items`: the buffer at index i holds the bytes of the item at index i.
   */
  received: Buffer[]
}

export const imageRef = object({
  kind: oneOf('image-ref'),
  version: oneOf(1),
  id: text,
  sha256: text,
  size: count,
  mediaType,
  name: optional(text),
})

type ImageRef = ReturnType<typeof imageRef>

const uploadsOf = stateOf((_: Computer) => new Map<string, Upload>())

/** The bytes of an uploaded image. */
export function readImage(computer: Computer, { id, sha256 }: ImageRef) {
  // An upload id is a SHA-256 in hex, 64 characters long, and a reference adds a hyphen and the
  // index. Position 64 is the hyphen, so an id ending in "-12" gives index 12.
  const upload = uploadsOf(computer).get(id.slice(0, 64))
  const bytes = upload?.status === 'complete' ? upload.received[Number(id.slice(65))] : undefined
  // An unknown upload, an unfinished one, a bad index and a wrong hash all end in this same
  // refusal.
  if (!bytes || digest(bytes) !== sha256) throw new Refusal('image not found')
  return bytes
}

const digest = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

/**
 * Drops `clientId`, which `imageRef` has no field for. The index must lie within `items`.
 */
const refOf = (upload: Upload, index: number): ImageRef => {
  const { clientId: _, ...item } = upload.items[index]!
  return { kind: 'image-ref', version: 1, id: `${upload.uploadId}-${index}`, ...item } as ImageRef
}

/**
 * `received` is a byte count per image, which a sender can use as the offset to resume from.
 */
const report = (upload: Upload) => ({
  uploadId: upload.uploadId,
  status: upload.status,
  expiresAt: upload.expiresAt,
  items: upload.items.map(({ clientId }, i) => ({
    clientId,
    received: upload.received[i]!.length,
    ...(upload.status === 'complete' && { ref: refOf(upload, i) }),
  })),
})

export const imageMethods: Methods = {
  'image.upload.begin': (call) => {
    const { requestId, items } = params(call, {
      ...scope,
      requestId: text,
      items: listOf(object({ clientId: text, size: number, mediaType, sha256: text, name: optional(text) })),
    })
    const { clock } = call.computer
    const uploads = uploadsOf(call.computer)
    // A repeated request id gets the upload as it stands, before the items are checked or the
    // limit is applied, so a lost answer can be asked for again without starting over.
    const known = [...uploads.values()].find((upload) => upload.requestId === requestId)
    if (known) return report(known)
    if (
      items.length === 0 ||
      items.length > mostImages ||
      items.some(({ size }) => size < 1 || size > largestImage)
    )
      throw new ShapeError('params.items has too many images, or one of a wrong size')
    // Complete and aborted uploads don't count. With eight still in progress, a ninth waits until
    // one of them leaves that status.
    if ([...uploads.values()].filter(({ status }) => status === 'uploading').length >= mostUploads)
      throw new Refusal('too many active uploads')
    // The id is derived from device and request id, so it is the same for the same pair, and its
    // fixed length is what `readImage` relies on to split references.
    const upload: Upload = {
      uploadId: digest(Buffer.from(`${call.computer.device} ${requestId}`)),
      requestId,
      status: 'uploading',
      expiresAt: clock.now() + validMs,
      items,
      received: items.map(() => Buffer.alloc(0)),
    }
    uploads.set(upload.uploadId, upload)
    return report(upload)
  },

  'image.upload.chunk': (call) => {
    const { uploadId, clientId, offset, dataBase64 } = params(call, {
      ...scope,
      uploadId: text,
      clientId: text,
      offset: count,
      dataBase64: text,
    })
    const upload = uploadOf(call.computer, uploadId)
    if (upload.status !== 'uploading') throw new Refusal('upload not writable')
    const index = upload.items.findIndex((item) => item.clientId === clientId)
    // An unknown `clientId` gives index -1 and so undefined here, which the check below turns into
    // an error.
    const received = upload.received[index]
    const chunk = Buffer.from(dataBase64, 'base64')
    if (!received || chunk.length > chunkBytes)
      throw new ShapeError('no such image, or the chunk is too large')
    if (offset > received.length) throw new ShapeError(`params.offset ${offset} leaves a gap`)
    // Everything from `offset` on is replaced: with 1000 bytes received, a chunk of 300 at offset
    // 600 leaves 900. Sending the last chunk again thus gives the same bytes.
    upload.received[index] = Buffer.concat([received.subarray(0, offset), chunk])
    return report(upload)
  },

  'image.upload.finish': (call) => {
    const { uploadId } = params(call, { ...scope, uploadId: text })
    const upload = uploadOf(call.computer, uploadId)
    const isWhole = upload.items.every(({ sha256 }, i) => digest(upload.received[i]!) === sha256)
    // The status stays as it was on a refusal, so an upload in progress can still take chunks and
    // be finished later.
    if (!isWhole) throw new Refusal('upload not finishable')
    upload.status = 'complete'
    return report(upload)
  },

  'image.upload.status': (call) => {
    const { requestId } = params(call, { ...scope, requestId: text })
    const upload = [...uploadsOf(call.computer).values()].find(
      (candidate) => candidate.requestId === requestId,
    )
    if (!upload) throw new Refusal('upload not found')
    return report(upload)
  },

  'image.upload.abort': (call) => {
    const { uploadId } = params(call, { ...scope, uploadId: text })
    // The buffers stay in the map, but `readImage` refuses them because the status is no longer
    // 'complete'.
    uploadOf(call.computer, uploadId).status = 'aborted'
  },

  'image.readChunk': (call) => {
    const { ref, offset, length } = params(call, { ...scope, ref: imageRef, offset: count, length: count })
    if (length < 1 || length > chunkBytes) throw new ShapeError('params.length must be 1 byte to 1 MiB')
    const bytes = readImage(call.computer, ref)
    // `subarray` stops at the end of the image: with 2,500,000 bytes, a full 1 MiB asked for at
    // offset 2,000,000 yields 500,000. An offset past the end yields an empty string.
    return { total: bytes.length, dataBase64: bytes.subarray(offset, offset + length).toString('base64') }
  },
}

function uploadOf(computer: Computer, uploadId: string) {
  const upload = uploadsOf(computer).get(uploadId)
  if (!upload) throw new Refusal('upload not found')
  return upload
}
