import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { PartsCursor } from '#files/relay/PartsCursor.ts'
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { blobToBase64 } from '#shared/text/base64.ts'
import type { Senders } from './Senders.ts'

const usualPieceBytes = 4 << 20
const base64PieceBytes = 3 << 20
const timeoutMs = 120_000
const mostTries = 3
const pauseMs = 800
const sendersForOne = 3

/** Where a file goes: to a folder or the root of the user's own drive, or of a group's files. */
export interface DrivePlace {
  conv?: string
  folder?: string
}

type UploadSignIn = Pick<SignedIn, 'ask' | 'ctl' | 'isCurrent'>

interface UploadParts {
  signIn: UploadSignIn
  senders: Senders
  transport: UploadTransport
  clock: Clock
}

interface Offer extends DrivePlace {
  file: File
  sha256: string
  onProgress: (fraction: number) => void
}

/** A POST with a body, else a GET. Nothing comes back once the sign-in has ended. */
const driveUploadRequest = (signIn: UploadSignIn, path: string, body?: object) =>
  signIn.ask(body ? 'POST' : 'GET', `/app/drive/upload/${path}`, { body, timeoutMs })

/**
 * Offers a file to the relay and sends the pieces that it lacks; "instant" in the answer says that it had them all. An
 * answer without a status tells of a network that failed. It throws when the file itself can't be read any more.
 */
export async function uploadDriveFile(
  { file, sha256, conv, folder, onProgress }: Offer,
  parts: UploadParts,
): Promise<Answer | undefined> {
  const offer = { name: file.name, size: file.size, sha256, folder, conv }
  const reply = await driveUploadRequest(parts.signIn, 'init', offer)
  if (!reply?.ok || reply.ok.instant === true) return reply
  const { bin, binChunk, uploadId } = reply.ok
  if (typeof uploadId !== 'string' && typeof uploadId !== 'number') return failed(tr('上传失败'))
  const sending = new Sending(file, String(uploadId), onProgress, parts)
  const sent = await (bin === true ? sending.pieces(pieceBytesOf(binChunk)) : sending.inOrder())
  return sent?.ok ? driveUploadRequest(parts.signIn, 'complete', { uploadId: String(uploadId) }) : sent
}

const pieceBytesOf = (binChunk: unknown) => Math.floor(Number(binChunk)) || usualPieceBytes

const done: Answer = { ok: {} }
const failed = (error: string): Answer => ({ error, status: 200 })

/** One file on its way, to an upload that the relay has opened. */
class Sending {
  readonly #ended = new AbortController()

  constructor(
    private readonly file: File,
    private readonly uploadId: string,
    private readonly onProgress: (fraction: number) => void,
    private readonly parts: UploadParts,
  ) {}

  /** Raw pieces in any order, only those that the relay doesn't have yet. */
  async pieces(pieceBytes: number): Promise<Answer | undefined> {
    const count = Math.ceil(this.file.size / pieceBytes)
    const status = await driveUploadRequest(this.parts.signIn, `bin-status?uploadId=${this.uploadId}`)
    if (!status || (status.error !== undefined && status.status === undefined)) return status
    const all = Array.from({ length: count }, (_, seq) => seq)
    const missing = status.ok?.missing
    const queue = Array.isArray(missing) ? all.filter((seq) => missing.includes(seq)) : all
    let stored = count - queue.length
    this.onProgress(stored / Math.max(1, count))

    let outcome: Answer | undefined = done
    const work = async () => {
      while (queue.length > 0 && !this.#ended.signal.aborted) {
        const left = queue.length * pieceBytes
        const seq = queue.shift()!
        const answer = await this.#piece(seq, pieceBytes, left)
        if (this.#ended.signal.aborted) return
        if (!answer?.ok) {
          outcome = answer
          return this.#ended.abort()
        }
        this.onProgress(++stored / count)
      }
    }
    try {
      await Promise.all(Array.from({ length: sendersForOne }, work))
    } finally {
      this.#ended.abort()
    }
    return outcome
  }

  async #piece(seq: number, pieceBytes: number, left: number): Promise<Answer | undefined> {
    const path = `bin?uploadId=${this.uploadId}&seq=${seq}`
    const post = async () => {
      const bytes = await this.file.slice(seq * pieceBytes, (seq + 1) * pieceBytes).arrayBuffer()
      return this.#post(path, new Blob([bytes]), 'application/octet-stream')
    }
    for (let tries = 1; ; tries++) {
      const answer = await this.parts.senders.run(left, post)
      if (!answer || answer.ok || this.#ended.signal.aborted) return answer
      if (tries === mostTries) return answer.body ? { ...answer, error: refusalOf(seq, answer) } : answer
      await sleep(pauseMs * tries, this.parts.clock)
    }
  }

  /** Base64 from the start; the relay says where it stands when it has some of it. */
  async inOrder(): Promise<Answer | undefined> {
    const { size } = this.file
    const cursor = new PartsCursor(Number.POSITIVE_INFINITY, 0)
    let offset = 0
    this.onProgress(0)
    while (offset < size) {
      const piece = this.file.slice(offset, offset + base64PieceBytes)
      const chunk = { uploadId: this.uploadId, seq: cursor.seq, bytes: await blobToBase64(piece) }
      const answer = await this.parts.senders.run(size - offset, () => this.#post('chunk', chunk))
      if (answer?.ok) {
        cursor.moveTo(cursor.seq + 1)
        offset += piece.size
        this.onProgress(offset / size)
        continue
      }
      const place = answer && gapIn(answer, size)
      if (!place) return answer
      if (!cursor.moveTo(place.seq) && cursor.failed() === undefined) return answer
      offset = place.offset
    }
    return done
  }

  async #post(path: string, body: object | Blob, contentType?: string): Promise<Answer | undefined> {
    const { clock, senders, signIn, transport } = this.parts
    if (!signIn.isCurrent()) return undefined
    const auth = signIn.ctl.httpAuth()
    if (!auth) return failed(tr('请先登录'))
    const request = { auth, path: `/app/drive/upload/${path}`, body, ...(contentType && { contentType }) }
    const { signal } = this.#ended
    const onUpload = () => signIn.isCurrent() || this.#ended.abort()
    const begunAt = clock.now()
    try {
      const reply = await transport({ ...request, timeoutMs, signal, onUpload })
      if (!signIn.isCurrent()) return undefined
      if (reply.status === 200) {
        senders.succeeded()
        return { ok: reply.body }
      }
      const { error } = reply.body
      return { ...reply, error: typeof error === 'string' && error ? error : `HTTP ${reply.status}` }
    } catch (error) {
      if (clock.now() - begunAt >= timeoutMs) senders.reduce()
      return signIn.isCurrent() ? { error: errorMessage(error) } : undefined
    }
  }
}

const refusalOf = (seq: number, { status = 0 }: { status?: number }) =>
  fillPlaceholders(tr('块 {seq} HTTP {status}'), { seq, status })

/** Where the relay wants to go on; nothing when it doesn't say so clearly, for the file would be torn. */
function gapIn({ body, status }: { body?: Record<string, unknown>; status?: number }, size: number) {
  const { code, nextSeq, received } = body ?? {}
  const isPlace = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0
  if (status !== 409 || code !== 'gap' || !isPlace(nextSeq) || !isPlace(received)) return undefined
  return received <= size ? { seq: nextSeq, offset: received } : undefined
}
