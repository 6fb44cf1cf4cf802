import { type Clock, sleep } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { Store } from '#shared/Store.ts'
import { lateMs } from '#shared/sync/late.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { readMiniAppCenterCache, writeMiniAppCenterCache } from '../server/centreCache.ts'
import {
  type CentreKind,
  dedupeMiniAppsById,
  fetchCentreSection,
  type ListClient,
} from './fetchCentreSection.ts'

type Apps = readonly MiniAppListing[]
type Edit = (apps: Apps) => Apps

export interface CentreSectionView {
  apps: Apps
  /** Nothing is known yet, and an answer is on its way. */
  isLoading: boolean
  /** What the last load has failed with; the rows from before stay. */
  error: unknown
  /** How many pages stand here, */
  pages: number
  /** and where the next one begins; none after the last. */
  cursor: string | undefined
  isPaging: boolean
}

export interface SectionParts {
  client: ListClient
  /** Whose lists are kept on the phone. */
  scope: string
  clock: Clock
  store: KeyValueStore
}

/** So long somebody may think between two letters of a search. */
const searchDelayMs = 180

const matching = (query: string) => {
  const wanted = query.toLowerCase()
  return ({ name, description = '' }: MiniAppListing) =>
    `${name} ${description}`.toLowerCase().includes(wanted)
}

/**
 * One list of the centre. It shows at once what is kept of it on the phone, then what the relay says; each time it is
 * read again, that is done as far as it was read, and its rows stay until then.
 */
export class CentreSection extends Store<CentreSectionView> {
  /** What is looked for in the list, everything if that is empty; nothing while no view shows the list. */
  #query: string | undefined
  #isLive = false
  /** The relay has answered this question, now or at an earlier visit. */
  #isAnswered = false
  #wantedPages = 1
  #load: AbortController | undefined
  /** Those that the relay's answers may not know yet. */
  #edits: readonly Edit[] = []

  constructor(
    private readonly kind: CentreKind,
    private readonly parts: SectionParts,
  ) {
    super({ apps: [], isLoading: false, error: undefined, pages: 1, cursor: undefined, isPaging: false })
  }

  /** Only a live list asks the relay; any other makes do with what is known. */
  ask(query: string | undefined, isLive: boolean) {
    if (query === this.#query && isLive === this.#isLive) return
    const isOther = query !== this.#query
    this.#query = query
    this.#isLive = isLive
    this.#end()
    if (isOther) this.#recall()
    void this.reload(query ? searchDelayMs : 0)
  }

  reload = async (delayMs = 0) => {
    const query = this.#query
    if (query === undefined || !this.#isLive) return
    const { apps, pages } = this.snapshot()
    const waiting = {
      isLoading: !this.#isAnswered && apps.length === 0,
      isPaging: this.#wantedPages > pages,
    }
    await this.#run(waiting, async (signal) => {
      await sleep(delayMs, this.parts.clock)
      signal.throwIfAborted()
      const first = await this.#fetch(signal)
      let [all, cursor, read] = [first.apps, first.nextCursor, 1]
      for (; cursor !== undefined && read < this.#wantedPages; read++) {
        const next = await this.#fetch(signal, cursor)
        all = [...all, ...next.apps]
        cursor = next.nextCursor
      }
      signal.throwIfAborted()
      this.#isAnswered = true
      if (!query) this.#keep(this.#edited(first.apps))
      return { apps: all, cursor, pages: read }
    })
  }

  /** After a failed load: reads the list anew as soon as the relay answers again. Until then its notice stands still. */
  recover = async () => {
    const query = this.#query
    if (this.snapshot().error === undefined || !this.#isLive || this.#load) return
    await this.#fetch(new AbortController().signal)
    if (this.snapshot().error !== undefined && query === this.#query) await this.reload()
  }

  /** Reads the next page. If the list is being read again, that goes on as far. */
  more = async () => {
    const { cursor, isPaging, pages } = this.snapshot()
    if (cursor === undefined || isPaging || !this.#isLive) return
    this.#wantedPages = pages + 1
    if (this.#load) return this.change({ isPaging: true })
    await this.#run({ isPaging: true }, async (signal) => {
      const next = await this.#fetch(signal, cursor)
      return { apps: [...this.snapshot().apps, ...next.apps], cursor: next.nextCursor, pages: pages + 1 }
    })
  }

  /** Changes rows before the relay tells of it: those in sight, those on the phone, and those that come soon. */
  edit(change: Edit) {
    this.#edits = [...this.#edits, change]
    this.parts.clock.after(lateMs, () => {
      this.#edits = this.#edits.filter((other) => other !== change)
    })
    this.change({ apps: change(this.snapshot().apps) })
    const kept = this.#kept()
    if (kept) this.#keep(change(kept.apps), kept.at)
  }

  #edited(apps: Apps) {
    const told = new Set(apps.map(({ id }) => id))
    const isFound = matching(this.#query ?? '')
    const edited = this.#edits.reduce((rows, edit) => edit(rows), apps)
    return edited.filter((app) => told.has(app.id) || isFound(app))
  }

  #fetch = (signal: AbortSignal, cursor?: string) =>
    fetchCentreSection(this.parts.client, this.kind, this.#query ?? '', signal, cursor)

  async #run(
    waiting: Partial<CentreSectionView>,
    read: (signal: AbortSignal) => Promise<Pick<CentreSectionView, 'apps' | 'cursor' | 'pages'>>,
  ) {
    this.#load?.abort()
    const load = new AbortController()
    const { signal } = load
    this.#load = load
    this.change({ error: undefined, ...waiting })
    const over = { isLoading: false, isPaging: false }
    try {
      const { apps, ...place } = await read(signal)
      if (!signal.aborted) this.change({ ...over, ...place, apps: dedupeMiniAppsById(this.#edited(apps)) })
    } catch (error) {
      if (!signal.aborted) this.change({ ...over, error })
    }
    if (this.#load === load) this.#load = undefined
  }

  #end() {
    this.#load?.abort()
    this.#load = undefined
    this.change({ isLoading: false, isPaging: false })
  }

  /** Shows what the phone knows of a new question. */
  #recall() {
    const query = this.#query
    const known = query === undefined ? undefined : this.#known()
    this.#isAnswered = known !== undefined && !query
    this.#wantedPages = 1
    const apps = (known ?? []).filter(matching(query ?? ''))
    this.change({ apps, error: undefined, pages: 1, cursor: undefined })
  }

  #known(): Apps | undefined {
    const kept = this.#kept()
    if (kept || this.kind !== 'recent') return kept?.apps
    const { scope, store } = this.parts
    const recent = readMiniAppCenterCache(scope, 'favorites', false, store)?.recent
    return recent?.length ? recent : undefined
  }

  #kept = () => readMiniAppCenterCache(this.parts.scope, this.kind, true, this.parts.store)

  #keep(apps: Apps, at = this.parts.clock.now()) {
    const { scope, store } = this.parts
    const { recent = [], suggested = [] } = readMiniAppCenterCache(scope, this.kind, false, store) ?? {}
    writeMiniAppCenterCache(scope, this.kind, { apps: [...apps], recent, suggested }, at, store)
  }
}
