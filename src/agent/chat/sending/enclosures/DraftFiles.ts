import { tr } from '#i18n/locale.ts'
import {
  type Attachment,
  attachmentMime,
  attachmentSize,
  isPickedMedia,
  releaseAttachment,
} from '#media/picker/handles/attachments.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import { errorMessage, isHostReplyError, RelayLinkError } from '#relay/errors.ts'
import { videoMimeTypeOf } from '#shared/media/videoTypes.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import type { KeptFile, KeptFiles } from './KeptFiles.ts'

/** A file or a video that goes along with the next message. Without a reference or an error it is on its way. */
export interface PendingFileEntry {
  id: string
  name: string
  size: number
  isVideo: boolean
  /** How the message names it. */
  ref?: string
  percent?: number
  error?: string
}

export interface FileUpload {
  id: string
  isVideo: boolean
  onPercent: (percent: number) => void
  signal: AbortSignal
}

interface Parts {
  kept: Pick<KeptFiles, 'load' | 'put' | 'remove'>
  /** The conversation, for the account. */
  key: string
  clock: Clock
  newId: () => string
  /** Brings a file to where the assistant finds it; the answer is how the message names it. */
  upload: (file: Attachment, upload: FileUpload) => Promise<string>
  /** Whether the computer can be asked now. */
  isInReach: () => boolean
  /** The files of messages that have left the composer: their ids, or their names on the computer. */
  sent: () => Promise<readonly string[]>
}

/** Nothing is wrong with the way: this file can't be sent. Its message is for the user. */
export class UnfitFile extends Error {}

const restMs = 3000
/** So often an upload may fail although the computer is there. */
const mostFailures = 4

/** Uploads under way, by the ids of their files: one whose conversation was left may arrive all the same. */
const uploadsOf = new WeakMap<Parts['kept'], Map<string, Promise<string>>>()

export const isUploading = ({ ref, error }: PendingFileEntry) => !ref && !error

interface DraftFilesView {
  files: readonly PendingFileEntry[]
  /** Those that messages on their way still wait for. */
  sent: readonly PendingFileEntry[]
}

/** The conversation was left during its upload, and the phone has no copy that could be sent now. */
const lostText = '没有传完，请移除后重新添加'

/** The files in the composer of one conversation. Each is uploaded as soon as it is there, and outlives the page. */
export class DraftFiles extends Store<DraftFilesView> {
  /** What is still to be uploaded. */
  readonly #waiting = new Map<string, Attachment>()
  /** Those that the phone has: once it hasn't, their message has left from another window. */
  readonly #kept = new Set<string>()
  readonly #stops = new Map<string, AbortController>()
  readonly #inTurn = oneAfterAnother()
  readonly #uploads: Map<string, Promise<string>>
  #isOpen = false
  /** What was there when the conversation was last open. */
  #earlier: Promise<void> | undefined

  constructor(private readonly parts: Parts) {
    super({ files: [], sent: [] })
    this.#uploads = uploadsOf.get(parts.kept) ?? new Map()
    uploadsOf.set(parts.kept, this.#uploads)
  }

  /** Goes on with what was there when the conversation was last open; the answer ends that. */
  start() {
    this.#isOpen = true
    void this.load()
    for (const id of this.#waiting.keys()) this.#upload(id)
    return () => {
      this.#isOpen = false
      for (const stop of this.#stops.values()) stop.abort()
      this.#stops.clear()
      for (const [id, file] of this.#waiting) if (isPickedMedia(file) && !file.file) this.#lose(id)
      this.#wakeWaiting()
    }
  }

  /** Whoever waits for a file learns that it doesn't come now. */
  #wakeWaiting = () => this.change({ sent: [...this.snapshot().sent] })

  /** What the phone's library handed out lasts no longer than the screen. */
  #lose(id: string) {
    this.#change(id, { error: lostText, percent: undefined })
    this.#done(id)
  }

  load = () => (this.#earlier ??= this.#load())

  async #load() {
    const kept = await this.parts.kept.load(this.parts.key).catch(() => [])
    const unknown = kept.filter(({ id }) => !this.#find(id))
    const sentFiles = unknown.length > 0 ? await this.parts.sent() : []
    // A message that names it as the computer does needs nothing of it here.
    const isSettled = ({ ref }: KeptFile) => ref !== undefined && sentFiles.includes(ref)
    this.letGo(unknown.filter(isSettled).map(({ id }) => id))
    const found = unknown.filter((file) => !isSettled(file))
    const isSent = ({ id }: PendingFileEntry) => sentFiles.includes(id)
    const all = found.map(({ id, name, size, isVideo, ref, bytes }): PendingFileEntry => {
      const isLost = !ref && !bytes
      return { id, name, size, isVideo, ref, ...(isLost && { error: lostText }) }
    })
    for (const { id } of found) this.#kept.add(id)
    const { files, sent } = this.snapshot()
    this.change({
      files: [...all.filter((file) => !isSent(file)), ...files],
      sent: [...all.filter(isSent), ...sent],
    })
    for (const { id, name, type, bytes, ref } of found) {
      if (!bytes || ref) continue
      this.#waiting.set(id, new File([bytes], name, { type }))
      this.#upload(id)
    }
  }

  attachFilesForHost(attachments: readonly Attachment[]) {
    for (const attachment of attachments) {
      // It was chosen for a conversation that was left meanwhile.
      if (!this.#isOpen) {
        releaseAttachment(attachment)
        continue
      }
      const id = this.parts.newId()
      const { name } = attachment
      const file = { id, name, size: attachmentSize(attachment), isVideo: isVideo(attachment) }
      this.change({ files: [...this.snapshot().files, file] })
      this.#keep({ ...file, type: attachmentMime(attachment), bytes: bytesOf(attachment) })
      this.#waiting.set(id, attachment)
      this.#upload(id)
    }
  }

  /** How a message names a file of it, once that is uploaded; fails when it can't be. */
  async arrive(id: string) {
    await this.load()
    // Another window that is closed by now may have kept it.
    if (!this.#find(id)) await this.#load()
    for (;;) {
      const { ref, error } = this.#find(id) ?? { error: lostText }
      if (ref) return ref
      if (!this.#isOpen || !this.parts.isInReach()) throw new RelayLinkError('连接已断开')
      if (error) throw new UnfitFile(tr(error))
      await this.#nextChange()
    }
  }

  #nextChange = () =>
    new Promise<void>((resolve) => {
      const stop = this.subscribe(() => {
        stop()
        resolve()
      })
    })

  remove(ids: readonly string[]) {
    this.othersTook(ids)
    this.letGo(ids)
  }

  /** Another window has sent or removed them. */
  othersTook(ids: readonly string[]) {
    for (const id of ids) {
      this.#stops.get(id)?.abort()
      this.#done(id)
    }
    this.change({ files: this.snapshot().files.filter(({ id }) => !ids.includes(id)) })
  }

  /** Hands out those of the next message. They stay stored until it is safe, and their uploads go on. */
  take(): readonly PendingFileEntry[] {
    const { files, sent } = this.snapshot()
    const taken = files.filter(({ error }) => !error)
    this.change({ files: files.filter(({ error }) => error), sent: [...sent, ...taken.filter(isUploading)] })
    return taken
  }

  letGo(ids: readonly string[]) {
    for (const id of ids) {
      this.#uploads.delete(id)
      void this.parts.kept.remove(this.parts.key, id).catch(() => {})
    }
    this.change({ sent: this.snapshot().sent.filter(({ id }) => !ids.includes(id)) })
  }

  /** Puts back what wasn't sent, as it stands by now. */
  restore(files: readonly PendingFileEntry[]) {
    const { sent } = this.snapshot()
    const restored = files.map((file) => sent.find(({ id }) => id === file.id) ?? file)
    for (const file of restored) if (file.ref) this.#keep({ ...file, type: '' })
    this.change({
      files: [...restored, ...this.snapshot().files],
      sent: sent.filter((file) => !restored.includes(file)),
    })
  }

  #keep(file: KeptFile) {
    const { kept, key, clock } = this.parts
    const noted = kept.put(key, file, clock.now()).then(() => this.#kept.add(file.id))
    noted.catch(() => {})
  }

  #upload(id: string) {
    if (!this.#isOpen) return
    const stop = new AbortController()
    this.#stops.set(id, stop)
    void this.#inTurn(() => this.#bring(id, stop.signal))
  }

  async #bring(id: string, signal: AbortSignal) {
    const { isInReach, clock } = this.parts
    let failures = 0
    for (let file = this.#waiting.get(id); file && !signal.aborted; file = this.#waiting.get(id)) {
      try {
        const ref = await this.#refOf(id, file, signal)
        const uploaded = ref && this.#change(id, { ref, percent: undefined, error: undefined })
        if (!uploaded) return
        if (!(await this.#isGone(id))) this.#keep({ ...uploaded, type: '' })
        this.#done(id)
      } catch (error) {
        if (signal.aborted) return
        if (isInReach()) failures++
        const isFinal = error instanceof UnfitFile || isHostReplyError(error) || failures >= mostFailures
        if (!isFinal) {
          this.#wakeWaiting()
          await sleep(restMs, clock)
        } else {
          this.#change(id, { error: errorMessage(error), percent: undefined })
          this.#done(id)
        }
      }
    }
  }

  async #isGone(id: string) {
    const { kept, key } = this.parts
    const files = this.#kept.has(id) ? await kept.load(key).catch(() => undefined) : undefined
    return files !== undefined && !files.some((file) => file.id === id)
  }

  /** The computer would keep a second copy of a file that is uploaded again. Nothing for one that was let go of meanwhile. */
  async #refOf(id: string, file: Attachment, signal: AbortSignal) {
    const earlier = await this.#uploads.get(id)?.catch(() => undefined)
    if (earlier) return earlier
    signal.throwIfAborted()
    const onPercent = (percent: number) => this.#change(id, { percent })
    const upload = this.parts.upload(file, { id, isVideo: isVideo(file), onPercent, signal })
    this.#uploads.set(id, upload)
    try {
      const ref = await upload
      return this.#uploads.has(id) ? ref : undefined
    } finally {
      this.#uploads.delete(id)
    }
  }

  #done(id: string) {
    const file = this.#waiting.get(id)
    if (file) releaseAttachment(file)
    this.#waiting.delete(id)
    this.#stops.delete(id)
  }

  #change(id: string, changes: Partial<PendingFileEntry>) {
    const changed = (files: readonly PendingFileEntry[]) =>
      files.some((file) => file.id === id)
        ? files.map((file) => (file.id === id ? { ...file, ...changes } : file))
        : files
    const { files, sent } = this.snapshot()
    this.change({ files: changed(files), sent: changed(sent) })
    return this.#find(id)
  }

  /** A file that a message on its way still waits for. */
  findSent = (id: string) => this.snapshot().sent.find((file) => file.id === id)

  #find(id: string) {
    const { files, sent } = this.snapshot()
    return [...files, ...sent].find((file) => file.id === id)
  }
}

const isVideo = (attachment: Attachment) =>
  isPickedMedia(attachment) && attachment.source === 'library'
    ? attachment.kind === 'video'
    : attachmentMime(attachment).startsWith('video/') || videoMimeTypeOf(attachment.name) !== undefined

/** What a phone's library holds is read only when it is needed. */
const bytesOf = (attachment: Attachment) => (isPickedMedia(attachment) ? attachment.file : attachment)
