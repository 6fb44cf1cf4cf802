import { tr } from '#i18n/locale.ts'
import { pickedFromAlbum } from '#media/picker/handles/albumPick.ts'
import {
  type Attachment,
  attachmentMime,
  attachmentSize,
  isPickedMedia,
  releaseAttachment,
} from '#media/picker/handles/attachments.ts'
import { type Clock, inTime, sleep } from '#platform/clock.ts'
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
/** Some databases never answer. */
const readWithinMs = 5000
/** So often an upload may fail although the computer is there. */
const mostFailures = 4

interface Held {
  file: Attachment
  upload?: { ref: Promise<string>; stop: AbortController; onPercent: (percent: number) => void }
}

/** Files that messages need, by their ids: a conversation that is opened anew goes on with the same. */
const heldFor = new WeakMap<Parts['kept'], Map<string, Held>>()

export const isUploading = ({ ref, error }: PendingFileEntry) => !ref && !error

interface DraftFilesView {
  files: readonly PendingFileEntry[]
  /** Those that messages on their way still wait for. */
  sent: readonly PendingFileEntry[]
}

/** The app has ended during its upload, and the phone has nothing that could be sent now. */
const lostText = '没有传完，请移除后重新添加'

/** The files in the composer of one conversation. Each is uploaded as soon as it is there, and outlives the page. */
export class DraftFiles extends Store<DraftFilesView> {
  /** Those that the phone has: once it hasn't, their message has left from another window. */
  readonly #kept = new Set<string>()
  readonly #stops = new Map<string, AbortController>()
  readonly #inTurn = oneAfterAnother()
  readonly #held: Map<string, Held>
  #isOpen = false
  /** What was there when the conversation was last open. */
  #earlier: Promise<void> | undefined

  constructor(private readonly parts: Parts) {
    super({ files: [], sent: [] })
    this.#held = heldFor.get(parts.kept) ?? new Map()
    heldFor.set(parts.kept, this.#held)
  }

  /**
   * Goes on with what was there when the conversation was last open; the answer ends that. An upload that a message
   * waits for goes on, and whoever has the conversation next takes it over.
   */
  start() {
    this.#isOpen = true
    void this.load()
    const { files, sent } = this.snapshot()
    for (const file of [...files, ...sent]) if (isUploading(file)) this.#upload(file.id)
    return () => {
      this.#isOpen = false
      for (const stop of this.#stops.values()) stop.abort()
      this.#stops.clear()
      for (const { id } of this.snapshot().files) this.#held.get(id)?.upload?.stop.abort()
      this.#wakeWaiting()
    }
  }

  /** Whoever waits for a file learns that it doesn't come now. */
  #wakeWaiting = () => this.change({ sent: [...this.snapshot().sent] })

  load = () => (this.#earlier ??= this.#load())

  /** Settles once those are there that were chosen earlier. */
  areRead = () =>
    inTime(
      this.parts.clock,
      readWithinMs,
      this.load().then(() => true),
      true,
    )

  async #load() {
    const kept = await this.parts.kept.load(this.parts.key).catch(() => [])
    const unknown = kept.filter(({ id }) => !this.#find(id))
    const sentFiles = unknown.length > 0 ? await this.parts.sent() : []
    // A message that names it as the computer does needs nothing of it here.
    const isSettled = ({ ref }: KeptFile) => ref !== undefined && sentFiles.includes(ref)
    this.letGo(unknown.filter(isSettled).map(({ id }) => id))
    const found = unknown.filter((file) => !isSettled(file))
    const isSent = ({ id }: PendingFileEntry) => sentFiles.includes(id)
    const all = found.map((file): PendingFileEntry => {
      const { id, name, size, isVideo, ref } = file
      return { id, name, size, isVideo, ref, ...(!ref && !this.#hold(file) && { error: lostText }) }
    })
    for (const { id } of found) this.#kept.add(id)
    const { files, sent } = this.snapshot()
    this.change({
      files: [...all.filter((file) => !isSent(file)), ...files],
      sent: [...all.filter(isSent), ...sent],
    })
    for (const file of all) if (isUploading(file)) this.#upload(file.id)
  }

  /** Takes a file in hand that was chosen earlier; false when the phone has nothing of it. */
  #hold({ id, name, type, bytes, album }: KeptFile) {
    if (this.#held.has(id)) return true
    const file = bytes ? new File([bytes], name, { type }) : album && pickedFromAlbum(album)
    if (file) this.#held.set(id, { file })
    return file !== undefined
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
      this.#keep({ ...file, type: attachmentMime(attachment), ...sourceOf(attachment) })
      this.#held.set(id, { file: attachment })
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
      this.#drop(id)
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
      this.#drop(id)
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
    for (let held = this.#held.get(id); held && !signal.aborted; held = this.#held.get(id)) {
      try {
        const ref = await this.#refOf(id, held, signal)
        // The user may not want it any more.
        const uploaded = this.#held.has(id) && this.#change(id, { ref, percent: undefined, error: undefined })
        if (!uploaded) return
        releaseAttachment(held.file)
        if (!(await this.#isGone(id))) this.#keep({ ...uploaded, type: '' })
        return
      } catch (error) {
        if (signal.aborted) return
        if (isInReach()) failures++
        const isFinal = error instanceof UnfitFile || isHostReplyError(error) || failures >= mostFailures
        if (!isFinal) {
          this.#wakeWaiting()
          await sleep(restMs, clock)
        } else {
          this.#change(id, { error: errorMessage(error), percent: undefined })
          this.#drop(id)
        }
      }
    }
  }

  async #isGone(id: string) {
    const { kept, key } = this.parts
    const files = this.#kept.has(id) ? await kept.load(key).catch(() => undefined) : undefined
    return files !== undefined && !files.some((file) => file.id === id)
  }

  /** The computer would keep a second copy of a file that is uploaded again. */
  async #refOf(id: string, held: Held, signal: AbortSignal) {
    const onPercent = (percent: number) => this.#change(id, { percent })
    const { file, upload: earlier } = held
    if (earlier) earlier.onPercent = onPercent
    const ref = await earlier?.ref.catch(() => undefined)
    if (ref) return ref
    signal.throwIfAborted()
    const stop = new AbortController()
    const tell = (percent: number) => held.upload?.onPercent(percent)
    const options = { id, isVideo: isVideo(file), onPercent: tell, signal: stop.signal }
    held.upload = { ref: this.parts.upload(file, options), stop, onPercent }
    return held.upload.ref
  }

  #drop(id: string) {
    const { file, upload } = this.#held.get(id) ?? {}
    this.#held.delete(id)
    upload?.stop.abort()
    if (file) releaseAttachment(file)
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
const sourceOf = (attachment: Attachment): Pick<KeptFile, 'album' | 'bytes'> =>
  isPickedMedia(attachment) ? { bytes: attachment.file, album: attachment.album } : { bytes: attachment }
