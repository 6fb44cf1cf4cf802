import { tr } from '#i18n/locale.ts'
import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isPassing, isUncertain } from '#shared/isUncertain.ts'
import type { ChunkSource } from '../chunkSource.ts'
import { withoutPlace } from '../place/withoutPlace.ts'
import { FileParts } from './FileParts.ts'
import { imUploadTransport, type UploadReply, type UploadTransport } from './imUploadTransport.ts'
import { PartsCursor } from './PartsCursor.ts'
import { UploadSessions } from './UploadSessions.ts'

interface Failure {
  ok: false
  /** For the user. */
  error?: string
  /** The caller's signal fired. */
  aborted?: true
  /** The relay takes whole files only. */
  unsupported?: true
  /** Nobody has refused it: another try may do. */
  unanswered?: true
}

export type ImUploadResult = { ok: true; id: string; name: string; size: number; sha256?: string } | Failure

export interface ImUploadOptions {
  /** `lastingAuth(ctl)` for what takes long: a token may be renewed whenever the line comes up. */
  auth: HttpAuth | (() => HttpAuth | null)
  file: Blob | ChunkSource
  /** Nobody but the user's own assistant gets it, who may know where it was taken. */
  keepsPlace?: boolean
  name: string
  mime?: string
  signal?: AbortSignal
  onProgress?: (loadedBytes: number, totalBytes: number) => void
  /**
   * Names this very file, the same for every try: the upload then goes on where an earlier one broke off, also after
   * a restart of the app.
   */
  resumeKey?: string
  /** Asked when the relay couldn't be had: whether to go on, after whatever pause. */
  mayGoOn?: () => Promise<boolean>
  transport?: UploadTransport
  clock?: Clock
  sessions?: UploadSessions
}

const memoMs = 3_600_000
const pauseMs = 700
const shortTimeoutMs = 20_000
const partTimeoutMs = 120_000
const stepAttempts = 3

/** Whether a relay, by its base address, takes files in parts, and when that was learnt. */
export const imUploadSupport = new Map<string, { ok: boolean; at: number }>()

const storedSessions = new UploadSessions(keyValue)

/** Puts a file into the relay's store of chat files, part by part. Whatever goes wrong stands in the result. */
export async function uploadImFile(options: ImUploadOptions): Promise<ImUploadResult> {
  const { keepsPlace, signal } = options
  const file = keepsPlace ? options.file : await withoutPlace(options.file).catch(() => undefined)
  if (!file) return signal?.aborted ? { ok: false, aborted: true } : failure(tr('读取文件失败'))
  for (;;) {
    const result = await new Upload({ ...options, file }).run()
    if (result.ok || !result.unanswered || !(await options.mayGoOn?.())) return result
  }
}

/** The relay has forgotten the upload. */
const lost = Symbol('lost')

const isSuccess = (status: number) => status >= 200 && status < 300
const isRefusal = (status: number) => status >= 400 && !isUncertain({ status })
const mayPass = (status: number) => !isRefusal(status) || isPassing({ status })
const failure = (error: string, isUnanswered = false): Failure => ({
  ok: false,
  error,
  ...(isUnanswered && { unanswered: true }),
})
const refusalText = ({ body }: UploadReply, otherwise: string) =>
  typeof body.error === 'string' && body.error ? body.error : otherwise

class Upload {
  readonly #options: ImUploadOptions
  readonly #clock: Clock
  readonly #sessions: UploadSessions
  readonly #parts: FileParts
  #base = ''

  constructor(options: ImUploadOptions) {
    this.#options = options
    this.#clock = options.clock ?? systemClock
    this.#sessions = options.sessions ?? storedSessions
    this.#parts = new FileParts(options.file)
  }

  async run(): Promise<ImUploadResult> {
    const { size } = this.#parts
    if (size <= 0) return failure(tr('空文件'))
    const auth = this.#auth()
    if (!auth) return failure(tr('请先登录'))
    this.#base = auth.base
    const known = imUploadSupport.get(auth.base)
    if (known && !known.ok && this.#clock.now() - known.at < memoMs) return { ok: false, unsupported: true }

    const { resumeKey } = this.#options
    const earlier = resumeKey && this.#sessions.find(resumeKey, auth.base, size)
    let result = earlier ? await this.#send(earlier.uploadId, earlier.seq) : lost
    for (let start = 0; result === lost && start < 2; start++) {
      const begun = await this.#begin()
      result = typeof begun === 'string' ? await this.#send(begun, 0) : begun
    }
    if (result === lost) return failure(tr('上传中断,请重试'), true)
    if (resumeKey && result.ok) this.#sessions.drop(resumeKey)
    return result
  }

  async #begin(): Promise<string | Failure> {
    const { file, name, mime = file.type } = this.#options
    const begun = await this.#step('init', { name, size: this.#parts.size, mime }, ({ status, body }) => {
      const ok = isSuccess(status) && typeof body.uploadId === 'string' && body.uploadId !== ''
      if (ok || status === 404) imUploadSupport.set(this.#base, { ok, at: this.#clock.now() })
      if (status === 404) return { ok: false, unsupported: true } as const
      return ok ? (body.uploadId as string) : undefined
    })
    return begun ?? failure(tr('上传失败'), true)
  }

  async #send(uploadId: string, from: number): Promise<ImUploadResult | typeof lost> {
    const ended = await this.#sendParts(uploadId, from)
    if (ended) return ended
    const completed = await this.#step('complete', { uploadId }, ({ status, body }) => {
      if (status === 404) return lost
      const { id, name, size, sha256 } = body
      if (!isSuccess(status) || typeof id !== 'string' || !id) return undefined
      this.#report(this.#parts.size)
      return {
        ok: true as const,
        id,
        name: typeof name === 'string' ? name : this.#options.name,
        size: typeof size === 'number' ? size : this.#parts.size,
        ...(typeof sha256 === 'string' && { sha256 }),
      }
    })
    return completed ?? lost
  }

  /** A short request, sent again until `read` makes something of its reply; nothing when it never does. */
  async #step<Read>(name: string, body: object, read: (reply: UploadReply) => Read | undefined) {
    for (let attempt = 1; attempt <= stepAttempts; attempt++) {
      const reply = await this.#post(name, body, shortTimeoutMs)
      if ('ok' in reply) return reply
      if ('status' in reply) {
        const value = read(reply)
        if (value !== undefined) return value
        if (isRefusal(reply.status)) return this.#refused(reply)
      } else if (attempt === stepAttempts) return failure(`${tr('上传失败')}: ${reply.message}`, true)
      if (attempt < stepAttempts) await sleep(pauseMs * attempt, this.#clock)
    }
    return undefined
  }

  /** Nothing once the relay has all parts. */
  async #sendParts(uploadId: string, from: number): Promise<Failure | typeof lost | undefined> {
    const cursor = new PartsCursor(this.#parts.count, from)
    while (!cursor.done) {
      const { seq } = cursor
      const bytes = await this.#parts.read(seq).catch(() => undefined)
      if (bytes === undefined) return this.#aborted() ?? failure(tr('读取文件失败'))
      const [start, end] = [this.#parts.startOf(seq), this.#parts.startOf(seq + 1)]
      const body = new Blob([JSON.stringify({ uploadId, seq }).slice(0, -1), ',"bytes":"', bytes, '"}'])
      const reply = await this.#post('chunk', body, partTimeoutMs, (sent) =>
        this.#report(Math.round(start + sent * (end - start))),
      )
      if ('ok' in reply) return reply
      const trouble =
        'status' in reply ? this.#afterPart(reply, cursor) : `${tr('上传失败')}: ${reply.message}`
      if (trouble === undefined) {
        this.#remember(uploadId, cursor.seq)
        this.#report(this.#parts.startOf(cursor.seq))
        continue
      }
      if (typeof trouble !== 'string') return trouble
      const failures = cursor.failed()
      if (failures === undefined) return failure(trouble, !('status' in reply) || mayPass(reply.status))
      await sleep(pauseMs * failures, this.#clock)
    }
    return undefined
  }

  /** Moves on as the relay says. A text tells why the next try has to wait, and what to say if it was the last. */
  #afterPart(reply: UploadReply, cursor: PartsCursor): string | Failure | typeof lost | undefined {
    const { status, body } = reply
    const wanted = typeof body.nextSeq === 'number' ? Math.floor(body.nextSeq) : Number.NaN
    if (isSuccess(status)) {
      cursor.moveTo(wanted > cursor.seq ? wanted : cursor.seq + 1)
      return undefined
    }
    if (status === 409 && Number.isSafeInteger(wanted)) {
      return cursor.moveTo(wanted) ? undefined : refusalText(reply, tr('上传失败'))
    }
    if (status === 404) return lost
    if (isRefusal(status)) return this.#refused(reply)
    return refusalText(reply, `${tr('上传失败')} (HTTP ${status})`)
  }

  /** The relay's reply, the error of a request that got none, or what ends the upload. */
  async #post(step: string, body: object, timeoutMs: number, onSent?: (fraction: number) => void) {
    const { signal, transport = imUploadTransport } = this.#options
    const aborted = this.#aborted()
    if (aborted) return aborted
    const token = this.#auth()?.token
    if (token === undefined) return failure(tr('请先登录'))
    // The parts are with this relay, whatever region the app uses by now.
    const auth = { base: this.#base, token }
    const onUpload = onSent && ((loaded: number, total: number) => onSent(loaded / total))
    const path = `/app/im/upload/${step}`
    try {
      return await transport({ auth, path, body, timeoutMs, signal, ...(onUpload && { onUpload }) })
    } catch (error) {
      const isAborted = (error as { aborted?: true }).aborted === true
      return this.#aborted(isAborted) ?? (error as Error)
    }
  }

  #aborted = (isAborted = false): Failure | undefined =>
    isAborted || this.#options.signal?.aborted ? { ok: false, aborted: true } : undefined

  #auth() {
    const { auth } = this.#options
    return typeof auth === 'function' ? auth() : auth
  }

  /** What the relay has of the file is of no use any more, unless it only wants to be asked later or with a new token. */
  #refused(reply: UploadReply): Failure {
    const { resumeKey } = this.#options
    if (resumeKey && !mayPass(reply.status)) this.#sessions.drop(resumeKey)
    return failure(refusalText(reply, `HTTP ${reply.status}`), mayPass(reply.status))
  }

  #report = (bytes: number) => this.#options.onProgress?.(bytes, this.#parts.size)

  #remember(uploadId: string, seq: number) {
    const { resumeKey: key } = this.#options
    if (key) this.#sessions.keep({ key, uploadId, base: this.#base, size: this.#parts.size, seq })
  }
}
