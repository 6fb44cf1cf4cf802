import { Listeners } from '#shared/Listeners.ts'
import type { RequestKeys } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import { FreshChanges } from '#shared/sync/late.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import { isGone } from '../api/workbenchRequest.ts'
import type { ResultOrder, WorkbenchResult } from '../records/result.ts'
import { type Spaces, type SpacesView, spacesOf } from '../spaces/Spaces.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { ResultList, type ResultListView } from './ResultList.ts'
import type { ResultListState } from './revalidateResults.ts'
import { forgetNewResult, writeResult } from './writeResult.ts'

const longestSearch = 512
const pauseMs = 200
const noSearch = { isSearching: false, search: '', query: '' }

interface ResultsView extends ResultListView {
  /** How many were read the last time that nobody searched among them. */
  count: number
  isSearching: boolean
  /** As it is typed. */
  search: string
  /** What the results on screen were searched for; empty for all of them. */
  query: string
}

/** The results of the space that is shown, or those of them that somebody searches for. */
export class Results extends Store<ResultsView> {
  /** Tells the id of a result that was deleted here. */
  readonly onDeleted = new Listeners<[id: string]>()
  #list: ResultList
  readonly #fresh: FreshChanges<readonly WorkbenchResult[]>
  #space: Pick<SpacesView, 'activeId' | 'isUsable'>
  #cancelSearch = () => {}
  #forgotten: Promise<void> | undefined

  constructor(
    private readonly workbench: Pick<Workbench, 'api' | 'conv' | 'news' | 'signIn' | 'surroundings'>,
    private readonly spaces: Pick<Spaces, 'snapshot' | 'subscribe'>,
    private readonly keys?: RequestKeys,
  ) {
    super({ results: [], hasMore: false, status: 'initial', count: 0, ...noSearch })
    this.#space = spaces.snapshot()
    this.#fresh = new FreshChanges(workbench.surroundings.clock, () => this.loadResultList())
    this.#list = this.#listFrom()
  }

  protected override whileHeard() {
    const unfollow = this.spaces.subscribe(this.#followSpace)
    const unhear = this.workbench.news.on(({ records }) => {
      // What couldn't be read is tried again with the next news, whatever they are about.
      const hasFailed = this.snapshot().status === 'error'
      if (records || hasFailed) void this.loadResultList()
    })
    this.#followSpace()
    void this.loadResultList()
    return () => {
      unfollow()
      unhear()
    }
  }

  loadResultList = () => this.#list.loadResultList()

  loadMoreResults = () => this.#list.loadMoreResults()

  /** Asks again for what didn't come. */
  retry = () =>
    this.snapshot().status === 'moreError' ? this.#list.loadMoreResults() : this.#list.loadResultList()

  type = (typed: string) => this.change({ search: firstCodePoints(typed, longestSearch) })

  search = (typed: string) => {
    this.type(typed)
    const query = this.snapshot().search.trim()
    this.#cancelSearch()
    this.#cancelSearch = this.workbench.surroundings.clock.after(pauseMs, () => this.#apply(query))
  }

  toggleSearch = () => (this.snapshot().isSearching ? this.clearSearch() : this.change({ isSearching: true }))

  clearSearch = () => {
    this.#cancelSearch()
    this.change({ isSearching: false, search: '' })
    this.#apply('')
  }

  find = (id: string) => this.snapshot().results.find((result) => result.id === id)

  /** A result as it is now, be it in the list or not; nothing when there is none any more. */
  readNewest = (id: string): Promise<WorkbenchResult | undefined> =>
    unlessGone(async () => (await this.workbench.api.results.versions(id, { limit: 1 })).versions[0])

  readVersion = (id: string, revision: number): Promise<WorkbenchResult | undefined> =>
    unlessGone(() => this.workbench.api.results.version(id, revision))

  /** Makes, changes or deletes one, and gives it as it is then. */
  write = async (order: ResultOrder) => {
    await this.#forgotten
    const { query, results, status } = this.snapshot()
    const isWhole = !query && status !== 'initial' && status !== 'error'
    const written = await writeResult(this.workbench, order, this.keys, isWhole ? results : undefined)
    this.#learn(order, written)
    this.workbench.news.tell({ records: true, people: false })
    return written
  }

  /** The words of a new result are given up; the next one waits for that. */
  forgetNew = () => {
    this.#forgotten = forgetNewResult(this.workbench, this.keys)
    return this.#forgotten
  }

  #learn(order: ResultOrder, written: WorkbenchResult | undefined) {
    if (order.op === 'delete') this.onDeleted.tell(order.id)
    this.#fresh.add((rows) => {
      if (order.op === 'delete') return rows.filter(({ id }) => id !== order.id)
      if (!written) return rows
      if (order.op === 'edit')
        return rows.map((row) => (row.id === written.id && row.revision < written.revision ? written : row))
      const isInSpace = written.workbenchId === this.#space.activeId || !this.#space.isUsable
      const isListed = isInSpace && !this.snapshot().query
      return isListed && rows.every(({ id }) => id !== written.id) ? [written, ...rows] : rows
    })
    this.#begin(this.#list.state)
  }

  #apply(query: string) {
    if (query === this.snapshot().query) return
    this.change({ query })
    this.#begin()
  }

  #followSpace = () => {
    const before = this.#space
    const { activeId, isUsable } = this.spaces.snapshot()
    if (activeId === before.activeId && isUsable === before.isUsable) return
    this.#space = { activeId, isUsable }
    // That the relay knows spaces makes no other list of the default one's.
    if (activeId === before.activeId) return this.#begin(this.#list.state)
    this.#cancelSearch()
    this.change({ ...noSearch, count: 0 })
    this.#begin()
  }

  /** Answers that are on their way tell of something else. */
  #begin(held?: ResultListState) {
    this.#list.drop()
    this.#list = this.#listFrom(held)
    this.#show(this.#list.view())
    void this.#list.loadResultList()
  }

  #show = (view: ResultListView) => {
    const isWhole = !this.snapshot().query && view.status !== 'initial'
    const results = view.status === 'initial' ? view.results : this.#fresh.over(view.results)
    this.change({ ...view, results, ...(isWhole && { count: results.length }) })
  }

  #listFrom(held?: ResultListState) {
    const { query: q } = this.snapshot()
    const { activeId, isUsable } = this.#space
    const space = isUsable && { workbenchId: activeId }
    return new ResultList(
      (question) => this.workbench.api.results.list({ q, ...question, ...space }),
      this.#show,
      held,
    )
  }
}

async function unlessGone<Found>(read: () => Promise<Found>) {
  try {
    return await read()
  } catch (error) {
    if (isGone(error)) return undefined
    throw error
  }
}

export const resultsOf = perWorkbench((workbench) => new Results(workbench, spacesOf(workbench)))
