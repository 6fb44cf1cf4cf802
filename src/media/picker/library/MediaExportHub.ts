/*
 * Runs exports of library items and brings the phone's events to the job they belong to. start
 * asks the plugin for an export and registers an ExportJob under its id; events then find the job
 * through that id, progress goes to its listeners, and the first end settles its result. Callers
 * get one hub for each plugin from exportHubFor, and a job stays registered until it is released.
 */
import {
  type ExportEnd,
  type ExportProgress,
  type MediaExportOptions,
  type MediaLibraryPlugin,
  onLibraryEvent,
} from '#platform/plugins/mediaLibrary.ts'
import { Listeners } from '#shared/Listeners.ts'

export type ExportPlugin = Pick<
  MediaLibraryPlugin,
  'export' | 'cancelExport' | 'releaseExport' | 'addListener'
>
type ExportEvent = ExportProgress | ExportEnd

const mostEarlyEvents = 400

/** One item on its way out of the library. */
export class ExportJob {
  readonly result: Promise<ExportEnd>
  #settle!: (end: ExportEnd) => void
  #last: ExportProgress | undefined
  readonly #listeners = new Listeners<[ExportProgress]>()

  constructor(
    private readonly plugin: ExportPlugin,
    readonly exportId: string,
    private readonly id: string,
    private readonly forget: () => void,
  ) {
    this.result = new Promise((resolve) => {
      this.#settle = resolve
    })
  }

  /** Hears of each step, the last one before it at once. */
  onProgress(listener: (progress: ExportProgress) => void) {
    if (this.#last) listener(this.#last)
    return this.#listeners.add(listener)
  }

  take(event: ExportEvent) {
    if (event.id !== this.id) return
    // Only an end carries ok. A promise settles once, so an end that comes after cancel changes
    // nothing.
    if ('ok' in event) return this.#settle(event)
    this.#last = event
    this.#listeners.tell(event)
  }

  cancel = () => {
    const { exportId, id } = this
    // The waiting reader is answered at once, whatever the phone does with the request.
    this.#settle({ exportId, id, ok: false, reason: 'cancelled' })
    this.plugin.cancelExport({ exportId, id }).catch(() => {})
  }

  /** The phone may delete the file. */
  release = () => {
    this.forget()
    this.plugin.releaseExport({ exportId: this.exportId }).catch(() => {})
  }
}

/** Hands the phone's events of all exports to those who wait for them. */
export class MediaExportHub {
  readonly #jobs = new Map<string, ExportJob>()
  /** Events may come before the id of their export does. */
  #early: readonly ExportEvent[] = []
  #listening = false

  constructor(private readonly plugin: ExportPlugin) {}

  async start(id: string, options: MediaExportOptions): Promise<ExportJob> {
    // Listening starts before the export, or its first events could be missed.
    this.#listen()
    const { exportId } = await this.plugin.export({ ids: [id], ...options })
    const job = new ExportJob(this.plugin, exportId, id, () => this.#jobs.delete(exportId))
    this.#jobs.set(exportId, job)
    // Events that came while the export call was pending are replayed in their order and dropped
    // from the list.
    const own = this.#early.filter((event) => event.exportId === exportId)
    this.#early = this.#early.filter((event) => event.exportId !== exportId)
    for (const event of own) job.take(event)
    return job
  }

  #listen() {
    if (this.#listening) return
    this.#listening = true
    onLibraryEvent(this.plugin, 'exportItem', this.#take)
    onLibraryEvent(this.plugin, 'exportProgress', this.#take)
  }

  /**
   * Events of released jobs end up in the early list too, which keeps only the newest 400.
   */
  #take = (event: ExportEvent) => {
    const job = this.#jobs.get(event.exportId)
    if (job) job.take(event)
    else this.#early = [...this.#early, event].slice(-mostEarlyEvents)
  }
}

const hubs = new WeakMap<ExportPlugin, MediaExportHub>()

export function exportHubFor(plugin: ExportPlugin): MediaExportHub {
  const hub = hubs.get(plugin) ?? new MediaExportHub(plugin)
  hubs.set(plugin, hub)
  return hub
}
