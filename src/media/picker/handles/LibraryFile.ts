import type { ChunkSource } from '#files/chunkSource.ts'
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
}

type Exported = { ok: true; media: ExportedMedia } | ReadFailure

const settledMs = 30_000
const longestWaitMs = 9000
const cancelled: ReadFailure = { ok: false, reason: 'cancelled' }
const readFailed = (detail: string): ReadFailure => ({ ok: false, reason: 'read_failed', detail })

/** The file of a library item: the phone makes it when somebody first wants its bytes. */
export class LibraryFile {
  readonly #hub
  readonly #options
  readonly #waits
  readonly #fetch
  readonly #clock
  readonly #listeners = new Listeners<[ReadProgress]>()
  #export: Promise<Exported> | undefined
  #job: ExportJob | undefined
  #read: FileRead | undefined
  #stopped = false
  #released = false

  readonly onProgress = this.#listeners.add

  constructor(
    private readonly item: LibraryItem,
    { hub, exportOptions, waits, fetchImpl, clock }: LibraryFileParts,
  ) {
    this.#hub = hub
    this.#options = exportOptions
    this.#waits = waits ?? standardWaits
    this.#fetch = fetchImpl ?? ((...request: Parameters<typeof fetch>) => fetch(...request))
    this.#clock = clock ?? systemClock
  }

  readFile = async (): Promise<FileRead> => {
    if (this.#released) return cancelled
    if (this.#read) return this.#read
    const exported = await this.exportNow()
    if (!exported.ok) return exported
    const read = await this.#download(exported.media)
    if (this.#released) return cancelled
    if (read.ok) this.#read = read
    return read
  }

  chunkSource = async (): Promise<SourceRead> => {
    const exported = await this.exportNow()
    if (!exported.ok) return exported
    const { name, mime, size, url } = exported.media
    return { ok: true, source: { name, type: mime, size, slice: this.#slicer(url, size) } }
  }

  cancel = () => {
    this.#stopped = true
    this.#job?.cancel()
  }

  release = () => {
    if (this.#released) return
    this.#released = true
    this.#read = undefined
    this.#job?.cancel()
    this.#job?.release()
  }

  /** Waits for a photo that the camera is still writing. */
  async exportNow(): Promise<Exported> {
    const start = this.#clock.now()
    for (let attempt = 0; ; attempt++) {
      const exported = await this.#exportOnce()
      if (exported.ok || exported.detail !== 'not_ready' || exported.reason !== 'decode_failed')
        return exported
      if (this.#isSettled()) return exported
      const wait = this.#waits[attempt]
      if (wait === undefined || this.#clock.now() - start >= longestWaitMs)
        return { ok: false, reason: 'not_ready', detail: 'not_ready' }
      await sleep(wait, this.#clock)
      if (this.#released) return cancelled
    }
  }

  /** Whether the item last changed so long ago that nothing will write it any further. */
  #isSettled() {
    const changed = Number(this.item.v)
    return changed > 1e9 && this.#clock.now() - changed * 1000 > settledMs
  }

  /** All who wait for the file wait for the same one. */
  #exportOnce(): Promise<Exported> {
    if (this.#released) return Promise.resolve(cancelled)
    if (this.#export) return this.#export
    const running = this.#runExport().catch((error: unknown) => readFailed(errorMessage(error)))
    this.#export = running
    void running.then(({ ok }) => {
      if (ok || this.#released) return
      this.#export = undefined
      this.#job?.release()
      this.#job = undefined
    })
    return running
  }

  async #runExport(): Promise<Exported> {
    this.#stopped = false
    const job = await this.#hub.start(this.item.id, this.#options)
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
      const isInterrupted = reason === 'cancelled' && !this.#stopped
      return isInterrupted ? readFailed('interrupted') : { ok: false, reason, ...(detail && { detail }) }
    }
    const { video } = this.#options
    if (this.item.kind === 'video' && (video === 'standard' || video === 'original-bytes')) {
      const wrong = checkVideoExport(media, video === 'standard' ? video : 'original')
      if (wrong) return readFailed(wrong)
    }
    return isExportUrl(media.url) ? { ok: true, media } : readFailed('unexpected export url')
  }

  async #download({ url, name, mime }: ExportedMedia): Promise<FileRead> {
    let status = 0
    let trouble = ''
    const fetched = async () => {
      const reply = await this.#fetch(url)
      status = reply.status
      if (reply.ok) return reply.blob()
      const mayPass = status >= 500 || [408, 409, 429].includes(status)
      throw new (mayPass ? Error : FinalReadError)(`HTTP ${status}`)
    }
    const read = async () => {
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
    const { file, state } = await readWithRetry(new File([], name, { type: mime }), {
      read,
      waits: isSettled ? [] : this.#waits,
      clock: this.#clock,
    })
    if (state === 'ok') return { ok: true, file }
    if (status === 404) return { ok: false, reason: 'gone', detail: 'http_404' }
    if (trouble) return readFailed(trouble)
    if (isSettled) return readFailed(state === 'partial' ? 'incomplete' : 'empty')
    return { ok: false, reason: 'not_ready', detail: state }
  }

  #slicer =
    (url: string, size: number): ChunkSource['slice'] =>
    async (from, to) => {
      if (this.#released) throw new Error('cancelled')
      const start = Math.max(0, Math.floor(from))
      const end = Math.min(size, Math.ceil(to))
      if (start >= end) return new Uint8Array()
      const reply = await this.#fetch(...rangeRequest(url, start, end))
      const range = `range ${start}-${end - 1}`
      const isWhole = reply.status === 200 && start === 0 && end === size
      if (reply.status !== 206 && !isWhole) {
        await reply.body?.cancel().catch(() => {})
        throw new Error(`${range}: HTTP ${reply.status}`)
      }
      const bytes = new Uint8Array(await reply.arrayBuffer())
      if (bytes.length !== end - start) throw new Error(`${range}: got ${bytes.length} bytes`)
      return bytes
    }
}
