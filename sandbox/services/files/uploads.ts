/*
 * Brings files to the relay, in one request or in chunks that must come in turn. For chunks, init
 * opens an upload for the account, each chunk is answered with the number due next, and complete
 * joins them and keeps the file. While chunks are coming, one already taken may be sent again, and
 * complete may be repeated, so a phone that missed an answer can just ask once more.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { bytes, Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, count, object, type Reader, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { type RelayFile, relayFilesOf } from './relayFiles.ts'

const chunkBytes = 4 << 20
/**
 * Written with a power, since 3 << 30 would overflow 32 bits and give -1073741824.
 */
const largestFile = 3 * 2 ** 30

interface Upload {
  name: string
  size: number
  mime: string
  chunks: Buffer[]
  /** What became of it: whoever asks again gets the same file. */
  file?: RelayFile
}

export const uploadsOf = stateOf((_: Account) => new Map<string, Upload>())

const base64: Reader<Buffer> = (value, name) => {
  // Decoding skips foreign characters silently; only encoding again reveals them.
  const decoded = Buffer.from(anyText(value, name), 'base64')
  if (decoded.toString('base64') !== value) throw new ShapeError(`${name} must be base64`)
  return decoded
}

const about = ({ id, name, bytes: { length }, sha256 }: RelayFile) => ({ id, name, size: length, sha256 })

/** Files on their way to the relay, in chunks or all at once. */
export const uploadEndpoints: Endpoints = {
  'POST /app/im/upload/init': signedIn(
    { body: object({ name: text, size: count, mime: anyText }) },
    ({ account, body, world, say }) => {
      // Only init looks at this switch; uploads already open go on.
      if (!relayFilesOf(world).takesChunks) throw new Decline(404, 'Not found')
      if (body.size === 0) throw new ShapeError('body.size must be above 0')
      if (body.size > largestFile) throw new Decline(413, say('文件太大', 'This file is too large'))
      const uploadId = `u-${randomUUID()}`
      uploadsOf(account).set(uploadId, { ...body, chunks: [] })
      return { uploadId }
    },
  ),

  'POST /app/im/upload/chunk': signedIn(
    { body: object({ uploadId: text, seq: count, bytes: base64 }) },
    (visit) => {
      const { seq, bytes: chunk } = visit.body
      const { chunks, size } = uploadOf(visit)
      // The last chunk is the rest: with a size of 4194309, number 1 needs 5 bytes and number 2
      // would need -4194299, so it fails here and not as being early.
      const expected = Math.min(chunkBytes, size - seq * chunkBytes)
      if (chunk.length !== expected) throw new ShapeError(`body.bytes must hold ${expected} bytes`)
      if (seq > chunks.length) {
        const reason = visit.say('分块顺序不对', 'This chunk came too early')
        throw new Decline(409, reason, 'chunk_out_of_order', { nextSeq: chunks.length })
      }
      // A lower number was taken before; its bytes are left out, and the answer still names the
      // chunk due.
      if (seq === chunks.length) chunks.push(chunk)
      return { nextSeq: chunks.length }
    },
  ),

  'POST /app/im/upload/complete': signedIn({ body: object({ uploadId: text }) }, (visit) => {
    const upload = uploadOf(visit)
    const whole = Buffer.concat(upload.chunks)
    // Once the file is there the chunks are gone, so their length no longer counts.
    if (!upload.file && whole.length !== upload.size)
      throw new ShapeError(`only ${whole.length} of ${upload.size} bytes have come`)
    upload.file ??= relayFilesOf(visit.world).keep(upload.name, whole, upload.mime)
    upload.chunks = []
    return about(upload.file)
  }),

  'POST /app/im/upload': signedIn({ query: object({ name: text }), body: bytes }, ({ body, query, world }) =>
    about(relayFilesOf(world).keep(query.name, body)),
  ),
}

function uploadOf({ account, body, say }: SignedInVisit<{ uploadId: string }>) {
  const upload = uploadsOf(account).get(body.uploadId)
  if (!upload) throw new Decline(404, say('上传已失效', 'This upload has expired'), 'upload_unknown')
  return upload
}
