import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { mediaFailureText } from '../../mediaFailures.ts'
import type { PickedMedia } from '../handles/PickedMedia.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import type { LimitReason } from '../options/limits.ts'
import type { SelectionStore } from '../options/SelectionStore.ts'
import { ObservableMap } from './ObservableMap.ts'
import type { PickerDeps } from './pickerDeps.ts'
import type { ListedItem } from './preview.ts'

/** How far a picked item has got: on its way, ready, or failed. */
export type ItemPrepState =
  | { phase: string; fraction: number; ready?: undefined; fail?: undefined }
  | { ready: true; phase?: undefined; fail?: undefined }
  | { fail: string; phase?: undefined; ready?: undefined }

interface PrefetchEnd {
  id: string
  ok: boolean
  reason?: string
  detail?: string
}

interface PickedParts {
  deps: Pick<PickerDeps, 'plugin' | 'platform'>
  makeHandle: (item: LibraryItem, session: MediaLibrarySession) => PickedMedia
  /** Tells the user why something is no longer picked. */
  tell: (text: string) => void
}

/**
 * What is picked, and what has to happen to it meanwhile: it is read at once when the picker closes with it in hand,
 * else only fetched from the cloud.
 */
export class PickedItems {
  readonly states = new ObservableMap<string, ItemPrepState>()
  readonly #origins = new Map<string, MediaLibrarySession>()
  readonly #prepared = new Map<string, PickedMedia>()
  readonly #readsNow: boolean

  constructor(
    readonly selection: SelectionStore,
    private readonly parts: PickedParts,
  ) {
    this.#readsNow = selection.options.prepare === 'in-page'
  }

  /** The listings that its items come from. */
  get origins(): Iterable<MediaLibrarySession> {
    return this.#origins.values()
  }

  /** All of them, in the order in which they were picked. */
  listed({ order, meta } = this.selection.snapshot()): ListedItem[] {
    return order.map((id) => ({ item: meta.get(id)!, session: this.#origins.get(id)! }))
  }

  isReady = (id: string) => this.states.get(id)?.ready === true

  /** Picks an item or lets go of it; the answer tells why it can't be picked. */
  toggle(item: LibraryItem, session: MediaLibrarySession): LimitReason | undefined {
    const { id } = item
    if (this.drop([id])) return undefined
    const reason = this.selection.add(item)
    if (reason) return reason
    this.states.set(id)
    if (!this.#origins.has(id)) this.#origins.set(id, session)
    if (this.#readsNow) void this.#prepare(item, session)
    else this.parts.deps.plugin.prefetch({ ids: [id] }).catch(() => {})
    return undefined
  }

  /** Lets go of those of the items that are picked; tells how many. */
  drop(ids: readonly string[]) {
    const picked = ids.filter(this.selection.has)
    for (const id of picked) this.#forget(id)
    return this.selection.remove(picked)
  }

  dropAll = () => this.drop(this.selection.snapshot().order)

  /** Gives them away. */
  handOver() {
    const given = this.listed().map(({ item, session }) => ({
      session,
      handle: this.#prepared.get(item.id) ?? this.parts.makeHandle(item, session),
    }))
    this.#prepared.clear()
    this.#origins.clear()
    return given
  }

  /** How far an item has come from the cloud that nobody reads yet. */
  prefetching({ id, fraction }: { id: string; fraction: number }) {
    if (this.#isFetched(id)) this.states.set(id, { phase: 'cloud', fraction })
  }

  prefetched({ id, ok, reason = 'cloud_failed', detail }: PrefetchEnd) {
    if (!this.#isFetched(id)) return
    if (ok) this.states.set(id)
    else if (reason !== 'cancelled') this.#fail(id, reason, detail)
  }

  #isFetched = (id: string) => !this.#readsNow && this.selection.has(id)

  async #prepare(item: LibraryItem, session: MediaLibrarySession) {
    const { id } = item
    const handle = this.parts.makeHandle(item, session)
    const isWanted = () => this.#prepared.get(id) === handle
    this.#prepared.set(id, handle)
    this.states.set(id, { phase: 'wait', fraction: 0 })
    handle.onProgress(({ phase, fraction }) => {
      if (isWanted()) this.states.set(id, { phase, fraction })
    })
    const read = await handle.readFile()
    if (!isWanted()) return
    if (read.ok) return this.states.set(id, { ready: true })
    const { reason, detail } = read
    if (reason !== 'cancelled') this.#fail(id, reason, detail)
  }

  #fail(id: string, reason: string, detail?: string) {
    // First: the picker closes when nothing is left to wait for.
    this.parts.tell(mediaFailureText(reason, 1, detail) ?? '')
    this.drop([id])
    this.states.set(id, { fail: reason })
  }

  #forget(id: string) {
    const handle = this.#prepared.get(id)
    this.#prepared.delete(id)
    this.#origins.delete(id)
    this.states.set(id)
    handle?.cancel()
    handle?.release()
    const { plugin, platform } = this.parts.deps
    if (!this.#readsNow && platform === 'ios')
      plugin.cancelExport({ exportId: 'prefetch', id }).catch(() => {})
  }
}
