/*
 * Watches the send queue and uploads the files of messages that still carry local ids.
 * `#startNext` runs on changes of the queue or the relay and after each finished upload; it aborts
 * what nobody wants and starts what isn't held up. For one message, `#uploadAndSendAttachment`
 * goes through the files in order, and `#send` chooses between an app package and an attachment.
 * Each uploaded file is written into the queued message at once, so a later attempt begins with
 * the files still local. `#running` holds an entry until its upload has settled, even after an
 * abort.
 */
import { imUploadTransport, type UploadTransport } from '#files/relay/imUploadTransport.ts'
import { tr } from '#i18n/locale.ts'
import { isPickedMedia, unwrapPickedFile } from '#media/picker/handles/attachments.ts'
import { type UploadedAttachment, uploadAttachment } from '#media/upload/uploadAttachment.ts'
import type { Clock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import { Store } from '#shared/Store.ts'
import type { Notice } from '../../Notice.ts'
import { isOutdated } from '../../outbox/outdated.ts'
import {
  isWaitingForFiles,
  rowsWithLocalFiles,
  type SendQueueEntry,
  takeTurns,
  withSentFile,
} from '../../outbox/queuedMessages.ts'
import type { SendingTime } from '../../outbox/SendingTime.ts'
import type { SendQueue } from '../../outbox/SendQueue.ts'
import { isAppPackage, localFileKey, type OutgoingFile, type OutgoingFiles } from './OutgoingFiles.ts'
import type { Transfer, Transfers } from './Transfers.ts'
import { uploadSharedApp } from './uploadSharedApp.ts'

/** How far the files of a message to an assistant have got, which leaves only when all are there. */
interface ComposeProgress {
  /** From 1. */
  index: number
  total: number
  name: string
  /**
   * Set while a cancelled batch winds down; the whole record goes when its upload has settled.
   */
  isCancelling: boolean
}

interface Parts {
  queue: SendQueue
  files: OutgoingFiles
  transfers: Transfers
  notice: Notice
  auth: () => HttpAuth | null
  clock: Clock
  time: SendingTime
  onRelayKnown: (listener: () => void) => unknown
  isCurrent: () => boolean
  /** The id that a chat has by now. */
  currentId: (conv: string) => string
  transport?: UploadTransport | undefined
}

/** Its message was deleted, or has failed with another. Whoever sends it again begins anew. */
const unwanted = new Error('unwanted')

type Progress = [kind: Transfer['kind'], pct: number, phase?: string]

/** Knows whether the relay has answered the last request, if only with word of some trouble. */
class Line {
  /**
   * Stays false when the request throws, which later decides how the message is given up.
   */
  isHeard = false

  constructor(private readonly way = imUploadTransport) {}

  transport: UploadTransport = async (request) => {
    this.isHeard = false
    const reply = await this.way(request)
    this.isHeard = true
    return reply
  }
}

/** Uploads the files of waiting messages: in each conversation one after the other, and recordings at once. */
export class Uploads extends Store<{ batches: ReadonlyMap<string, ComposeProgress> }> {
  readonly #running = new Map<SendQueueEntry, AbortController>()

  constructor(private readonly parts: Parts) {
    super({ batches: new Map() })
    parts.queue.subscribe(this.#startNext)
    parts.onRelayKnown(this.#startNext)
  }

  /** Gives up the files that are on their way to an assistant; the message can be sent again. */
  cancelPrivateBatch = (conv: string) => {
    if (!this.snapshot().batches.has(conv)) return
    this.#showBatch(conv, { isCancelling: true })
    for (const [entry, cancellation] of this.#running)
      if (entry.args.privateRows && entry.convKey === conv) cancellation.abort()
  }

  #startNext = () => {
    if (!this.parts.isCurrent() || !this.parts.auth()) return
    const { find, isElsewhere, isOwn, items } = this.parts.queue
    for (const [{ clientId }, cancellation] of this.#running) {
      const entry = find(clientId)
      // The reason stays on the signal, so the old upload remains unwanted even if the message is
      // queued again under the same `clientId`.
      if (!entry || entry.error !== undefined) cancellation.abort(unwanted)
    }
    for (const entry of items()) {
      const isDue = isWaitingForFiles(entry) && isOwn(entry) && !isElsewhere(entry)
      // `#running` is filled within this loop, so later entries see earlier ones. If A and B take
      // turns in one conversation, A starts and B is passed over; when A ends, `#startNext` runs
      // again and B gets its turn.
      if (!isDue || this.#isHeldUp(entry)) continue
      const cancellation = new AbortController()
      this.#running.set(entry, cancellation)
      void this.#uploadAndSendAttachment(entry, cancellation).finally(() => {
        // Must come before `#startNext`, or the finished entry would still hold up the next of its
        // conversation.
        this.#running.delete(entry)
        if (entry.args.privateRows) this.#showBatch(entry.convKey)
        this.#startNext()
      })
    }
  }

  /** By itself on its way already, or by another file of the same conversation. */
  #isHeldUp(entry: SendQueueEntry) {
    // Chats are compared by the id they have now, since `convKey` may be an earlier one.
    const { currentId } = this.parts
    return [...this.#running.keys()].some(
      (other) =>
        other.clientId === entry.clientId ||
        (takeTurns(entry, other) && currentId(other.convKey) === currentId(entry.convKey)),
    )
  }

  async #uploadAndSendAttachment(entry: SendQueueEntry, cancellation: AbortController) {
    const { clock, files, isCurrent, notice, queue } = this.parts
    const { clientId, convKey } = entry
    // Asked again after each wait for a file or an upload, because the message may have been
    // deleted or failed by then.
    const isWanted = () => {
      const now = queue.find(clientId)
      const isDropped = cancellation.signal.reason === unwanted
      return isCurrent() && !isDropped && now !== undefined && isWaitingForFiles(now)
    }
    const rows = rowsWithLocalFiles(entry)
    for (const [at, { file, id }] of rows.entries()) {
      const key = localFileKey(file.fileId)
      const found = await files.find(key)
      if (!isWanted()) return
      if (!found) return queue.fail(clientId, tr('原文件已不在,请重新选择发送'))
      if (entry.args.privateRows)
        this.#showBatch(convKey, { index: at + 1, total: rows.length, name: file.name, isCancelling: false })
      const line = new Line(this.parts.transport)
      const sent = await this.#send(key, found, file, cancellation, line)
      if (!isWanted()) return
      if (!sent.ok) {
        // A transfer that the user cancelled comes back without an error: the message fails, but
        // no notice is shown.
        if (sent.error) notice.showImNotice(sent.notice ?? sent.error)
        const error = sent.error ?? tr('发送失败')
        if (!sent.unanswered) return queue.fail(clientId, error)
        // Unanswered uploads are told apart by the last request: `giveUpFiles` if the relay
        // replied to it at all, `giveUp` if nothing came back.
        return line.isHeard ? queue.giveUpFiles(clientId, error) : queue.giveUp(clientId, error)
      }
      if (isOutdated(entry, clock.now())) return queue.fail(clientId, tr('发送失败'))
      // The order matters. `sent` needs the address that `drop` forgets, and the message must have
      // its new id before the local file is deleted, or an app ending in between would leave it
      // pointing at nothing.
      files.sent(key, sent.body)
      await queue.edit(clientId, (entry) => withSentFile(entry, id, sent.body))
      files.drop(key)
    }
  }

  async #send(
    key: string,
    found: OutgoingFile,
    body: ImFileBody,
    cancellation: AbortController,
    { transport }: Line,
  ): Promise<UploadedAttachment> {
    const { auth, clock, files, time, transfers } = this.parts
    const { signal } = cancellation
    /** When it last got any further. */
    let heardAt = clock.now()
    let furthest = 0
    transfers.begin(body.fileId, 'prep', () => cancellation.abort())
    const common = {
      key,
      body,
      auth,
      signal,
      clock,
      mayGoOn: () => time.pause(heardAt, signal),
      onProgress(...progress: Progress) {
        const [kind, pct] = progress
        // Only a new maximum counts as getting further. After 40, a repeated attempt that reports
        // 10 and 40 leaves `heardAt` alone; 41 moves it.
        if (kind === 'up' && pct > furthest) [furthest, heardAt] = [pct, clock.now()]
        transfers.progress(body.fileId, ...progress)
      },
      transport,
    }
    try {
      if (isAppPackage(found)) return await uploadSharedApp({ ...common, app: found })
      const isPicked = isPickedMedia(unwrapPickedFile(found))
      const onRead = (file: File) => void (isPicked && files.read(key, file))
      const sent = await uploadAttachment({ ...common, attachment: found, onRead })
      // An abort wins even over an upload that succeeded.
      return signal.aborted ? { ok: false } : sent
    } catch (error) {
      return signal.aborted
        ? { ok: false }
        : { ok: false, error: `${tr('上传失败')}: ${errorMessage(error)}` }
    } finally {
      transfers.end(body.fileId)
    }
  }

  /**
   * Without `changes` the batch is removed. Otherwise they are laid over the known values:
   * `isCancelling` alone leaves file 2 of 3 at 2 of 3.
   */
  #showBatch(conv: string, changes?: Partial<ComposeProgress>) {
    const batches = new Map(this.snapshot().batches)
    const known = batches.get(conv)
    if (!known && !changes) return
    if (changes)
      batches.set(conv, { index: 1, total: 1, name: '', isCancelling: false, ...known, ...changes })
    else batches.delete(conv)
    this.change({ batches })
  }
}
