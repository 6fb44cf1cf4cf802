/*
 * Turns a library item into bytes, either as a whole file or slice by slice. Both ways first go
 * through exportNow, which has the hub export the item and shares that one export among all
 * callers; the bytes are then fetched from the exported file's address. When that address answers
 * 404, the item is exported again and the reading goes on from the new file. Interrupted exports
 * and fetches wait until the app is in sight and then start over. After release every further read
 * is refused.
 */
import type { ChunkSource } from '#files/chunkSource.ts'
import { inSight } from '#platform/appLifecycle.ts'
import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import type { ExportedMedia, LibraryItem, MediaExportOptions } from '#platform/plugins/mediaLibrary.ts'
import { errorMessage } from '#relay/errors.ts'
import { Listeners } from '#shared/Listeners.ts'
import type { ExportJob, MediaExportHub } from '../library/MediaExportHub.ts'
import { isExportUrl, rangeRequest } from '../library/mediaUrls.ts'
import { checkVideoExport } from '../options/sizeChecks.ts'
import type { FileRead, ReadFailure, ReadProgress, SourceRead } from './PickedMedia.ts'
import { FinalReadError, readWithRetry, standardWaits } from './readWithRetry.ts'

export interface LibraryFileParts {
  hub: Pick<MediaExportHub, 'start'>
  exportOptions: MediaExportOptions
  waits?: readonly number[]
  fetchImpl?: typeof fetch
  clock?: Clock
  /** Settles once the system lets the app read again. */
  inSight?: () => Promise<void>
}

type Exported = { ok: true; media: ExportedMedia } | ReadFailure

const settledMs = 30_000
/**
 * Checked before each pause, so the last pause may still run past it.
 */
const longestWaitMs = 9000
/** How often something is read anew that the system has interrupted. */
const mostInterruptions = 3
const cancelled: ReadFailure = { ok: false, reason: 'cancelled' }
/**
 * Passed as the detail from #runExport to #exportInFront, which starts over on it.
 */
const interrupted = 'interrupted'
const readFailed = (detail: string): ReadFailure => ({ ok: false, reason: 'read_failed', detail })

/** The file of a library item: the phone makes it when somebody first wants its bytes. */
export class LibraryFile {
  readonly #hub
  readonly #options
  readonly #waits
  readonly #fetch
  readonly #clock
  readonly #inSight
  readonly #listeners = new Listeners<[ReadProgress]>()
  /**
   * Kept while it runs and after it succeeds; a failure clears it.
   */
  #export: Promise<Exported> | undefined
  #job: ExportJob | undefined
  /** Address of the last exported file that was gone. */
  #cleared: string | undefined
  #reading: Promise<FileRead> | undefined
  /**
   * Holds for one export only, as #runExport resets it; #released is final.
   */
  #stopped = false
  #released = false

  readonly onProgress = this.#listeners.add

  constructor(
    private readonly item: LibraryItem,
    parts: LibraryFileParts,
  ) {
    this.#hub = parts.hub
    this.#options = parts.exportOptions
    this.#waits = parts.waits ?? standardWaits
    // The browser's fetch throws when called as a method of another object, so it is wrapped in a
    // plain call.
    this.#fetch = parts.fetchImpl ?? ((...request: Parameters<typeof fetch>) => fetch(...request))
    this.#clock = parts.clock ?? systemClock
    this.#inSight = parts.inSight ?? inSight
  }

  /** All who read it at the same time share one reading, and whoever comes later its result. */
  readFile = async (): Promise<FileRead> => {
    if (this.#released) return cancelled
    const reading = this.#reading ?? this.#readNow()
    // Set before the first await, so a second caller finds this reading and joins it.
    this.#reading = reading
    const read = await reading
    // Several callers may wake from the same failed reading; the comparison keeps a late one from
    // dropping a newer reading.
    if (!read.ok && this.#reading === reading) this.#reading = undefined
    return this.#released ? cancelled : read
  }

  async #readNow(): Promise<FileRead> {
    const exported = await this.exportNow()
    if (!exported.ok) return exported
    const read = await this.#download(exported.media)
    // Only a file that is gone is worth a second export. If the new one is gone as well, that
    // answer is returned.
    if (read.ok || read.reason !== 'gone') return read
    const again = await this.#exportAgain(exported.media.url)
    return again.ok ? this.#download(again.media) : again
  }

  chunkSource = async (): Promise<SourceRead> => {
    const exported = await this.exportNow()
    if (!exported.ok) return exported
    const { name, mime, size } = exported.media
    return { ok: true, source: { name, type: mime, size, slice: this.#slicer(exported.media) } }
  }

  cancel = () => {
    this.#stopped = true
    this.#job?.cancel()
  }

  release = () => {
    if (this.#released) return
    this.#released = true
    this.#reading = undefined
    this.#job?.cancel()
    this.#job?.release()
  }

  /** Waits for a photo that the camera is still writing. */
  async exportNow(): Promise<Exported> {
    const start = this.#clock.now()
    for (let attempt = 0; ; attempt++) {
      const exported = await this.#exportOnce()
      // Only this pair of reason and detail means a photo that is still being written; all else is
      // final.
      if (exported.ok || exported.detail !== 'not_ready' || exported.reason !== 'decode_failed')
        return exported
      if (this.#isSettled()) return exported
      // Two waits allow three exports: after the third there is no wait left and the item counts
      // as not ready.
      const wait = this.#waits[attempt]
      if (wait === undefined || this.#clock.now() - start >= longestWaitMs)
        return { ok: false, reason: 'not_ready', detail: 'not_ready' }
      await sleep(wait, this.#clock)
      if (this.#released) return cancelled
    }
  }

  /** Whether the item last changed so long ago that nothing will write it any further. */
  #isSettled() {
    // Taken as seconds, hence the factor of 1000. Anything that is no number, or too small to be
    // such a time, counts as not settled.
    const changed = Number(this.item.v)
    return changed > 1e9 && this.#clock.now() - changed * 1000 > settledMs
  }

  /** All who wait for the file wait for the same one. */
  #exportOnce(): Promise<Exported> {
    if (this.#released) return Promise.resolve(cancelled)
    if (this.#export) return this.#export
    // Whatever is thrown becomes a result here, so the shared promise doesn't reject.
    const running = this.#exportInFront().catch((error: unknown) => readFailed(errorMessage(error)))
    this.#export = running
    // Attached before anyone else can wait for it, so a failed export is already forgotten when
    // the callers go on, and exportNow's next attempt starts a new one.
    void running.then(({ ok }) => {
      if (!ok) this.#forgetExport()
    })
    return running
  }

  /** The next one who wants the file has it exported anew. */
  #forgetExport() {
    if (this.#released) return
    this.#export = undefined
    this.#job?.release()
    this.#job = undefined
  }

  /** The phone has cleared the exported file away: all who were reading it wait for the same new one. */
  #exportAgain(url: string): Promise<Exported> {
    // The first reader to miss an address drops the export; the next one that misses the same
    // address joins the new export instead of dropping that too.
    if (this.#cleared !== url) this.#forgetExport()
    this.#cleared = url
    return this.exportNow()
  }

  async #exportInFront(): Promise<Exported> {
    for (let interruptions = 0; ; interruptions++) {
      const exported = await this.#runExport()
      const isInterrupted = !exported.ok && exported.detail === interrupted
      // Three interruptions are forgiven, so there are at most four exports.
      if (!isInterrupted || interruptions === mostInterruptions) return exported
      this.#job?.release()
      this.#job = undefined
      await this.#inSight()
      if (this.#released || this.#stopped) return cancelled
    }
  }

  async #runExport(): Promise<Exported> {
    this.#stopped = false
    const job = await this.#hub.start(this.item.id, this.#options)
    // While the hub was still starting, #job wasn't set and cancel couldn't reach this job, so it
    // is ended here.
    if (this.#released || this.#stopped) {
      job.cancel()
      job.release()
      return cancelled
    }
    this.#job = job
    job.onProgress(({ phase, fraction }) => this.#listeners.tell({ phase, fraction }))
    const { ok, item: media, reason = 'read_failed', detail } = await job.result
    if (this.#released) return cancelled
    if (!ok || !media) {
      // Cancelled, though nobody here called cancel: the system did it.
      const isInterrupted = reason === 'cancelled' && !this.#stopped
      return isInterrupted ? readFailed(interrupted) : { ok: false, reason, ...(detail && { detail }) }
    }
    const { video } = this.#options
    if (this.item.kind === 'video' && (video === 'standard' || video === 'original-bytes')) {
      const wrong = checkVideoExport(media, video === 'standard' ? video : 'original')
      if (wrong) return readFailed(wrong)
    }
    return isExportUrl(media.url) ? { ok: true, media } : readFailed('unexpected export url')
  }

  async #download({ url, name, mime }: ExportedMedia): Promise<FileRead> {
    // Kept outside the attempts, because readWithRetry answers only with a file and a state, not
    // with the reason.
    let status = 0
    let trouble = ''
    const fetched = async () => {
      const { bytes, ...reply } = await this.#fetchInFront([url], ({ ok }) => ok)
      status = reply.status
      if (bytes) return bytes
      const mayPass = status >= 500 || [408, 409, 429].includes(status)
      throw new (mayPass ? Error : FinalReadError)(`HTTP ${status}`)
    }
    const read = async () => {
      // Cleared for each attempt, or a failure that has passed would be blamed for the outcome of
      // a later one.
      status = 0
      trouble = ''
      try {
        const blob = await fetched()
        this.#listeners.tell({ phase: 'read', fraction: 1 })
        return blob
      } catch (error) {
        trouble = errorMessage(error)
        throw error
      }
    }
    const isSettled = this.#isSettled()
    // The empty file only lends its name and type; the content is to come from read.
    const { file, state } = await readWithRetry(new File([], name, { type: mime }), {
      read,
      waits: isSettled ? [] : this.#waits,
      clock: this.#clock,
    })
    if (state === 'ok') return { ok: true, file }
    // Has to come before the check of trouble, which a 404 sets too: readFile exports again only
    // on "gone".
    if (status === 404) return { ok: false, reason: 'gone', detail: 'http_404' }
    if (trouble) return readFailed(trouble)
    // Nothing will write a settled item any further, so missing bytes are a failure and not a
    // reason to wait.
    if (isSettled) return readFailed(state === 'partial' ? 'incomplete' : 'empty')
    return { ok: false, reason: 'not_ready', detail: state }
  }

  #slicer({ size, url }: ExportedMedia): ChunkSource['slice'] {
    // Shared by all slices of this source, so after a new export the later ones go straight to the
    // new address.
    let current = url
    return async (from, to) => {
      if (this.#released) throw new Error('cancelled')
      const start = Math.max(0, Math.floor(from))
      // Of 1000 bytes, 900 to 1200 becomes 900 to 1000; a range that begins at the end gives no
      // bytes and sends no request.
      const end = Math.min(size, Math.ceil(to))
      if (start >= end) return new Uint8Array()
      // A plain 200 carries the entire file, so it is right only when all of it was asked for.
      const isWhole = start === 0 && end === size
      const read = (url: string) =>
        this.#fetchInFront(
          rangeRequest(url, start, end),
          (reply) => reply.status === 206 || (reply.status === 200 && isWhole),
        )
      const asked = current
      let reply = await read(asked)
      const again = reply.status === 404 ? await this.#exportAgain(asked) : undefined
      // A video that came out otherwise doesn't go on where the first one ended.
      if (again?.ok && again.media.size === size) {
        current = again.media.url
        reply = await read(current)
      }
      const { bytes, status } = reply
      const range = `range ${start}-${end - 1}`
      if (!bytes) throw new Error(`${range}: HTTP ${status}`)
      // A reply of another length would shift every byte that follows in the assembled file.
      if (bytes.size !== end - start) throw new Error(`${range}: got ${bytes.size} bytes`)
      return new Uint8Array(await bytes.arrayBuffer())
    }
  }

  /** Takes the bytes only of the right answer. Behind other apps the system ends the reading: it begins anew in front. */
  async #fetchInFront(request: Parameters<typeof fetch>, isRight: (reply: Response) => boolean) {
    for (let interruptions = 0; ; interruptions++) {
      try {
        const reply = await this.#fetch(...request)
        const { status } = reply
        // The body is read inside the try, so a reply that breaks off halfway is fetched anew as
        // well.
        if (isRight(reply)) return { status, bytes: await reply.blob() }
        await reply.body?.cancel().catch(() => {})
        // Without bytes the caller judges by the status; only a thrown error leads to another
        // round.
        return { status }
      } catch (error) {
        if (this.#released || interruptions === mostInterruptions) throw error
        await this.#inSight()
      }
    }
  }
}
