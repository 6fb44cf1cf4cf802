import { abortError } from '#shared/aborted.ts'
import { sameJson } from '#shared/sameJson.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { isGone } from '../api/workbenchRequest.ts'
import type { WorkbenchResult } from '../records/result.ts'
import {
  type AskForResults,
  nothingListed,
  type ResultListState,
  revalidateResults,
  tagsDigest,
  withPage,
} from './revalidateResults.ts'

/** A longer list is compared with the relay's before it is read anew. */
const mostUnverified = 30
const mostAtOnce = 100

export interface ResultListView {
  results: readonly WorkbenchResult[]
  /** The relay has further ones. */
  hasMore: boolean
  /**
   * `initial` until the first answer, `more` while the next page is on its way; `moreError` when that one failed, and
   * `error` when the list itself did. Rows that are here stay.
   */
  status: 'initial' | 'ready' | 'more' | 'error' | 'moreError'
}

/** The results that answer one question. A new question, or a change made here, makes another list of it. */
export class ResultList {
  #isStale = false
  #wantsMore = false
  #isDropped = false
  #status: ResultListView['status']
  readonly #loads = new Reload(() => this.#load())

  constructor(
    private readonly ask: AskForResults,
    private readonly onChange: (view: ResultListView) => void,
    private held: ResultListState | undefined = undefined,
  ) {
    this.#status = held ? 'ready' : 'initial'
  }

  get state() {
    return this.held
  }

  view = (): ResultListView => {
    const { nextCursor, results } = this.held ?? nothingListed
    return { results, hasMore: nextCursor !== undefined, status: this.#status }
  }

  /** Nobody wants its answers any more. */
  drop() {
    this.#isDropped = true
  }

  /** Reads anew as many rows as there are. */
  loadResultList = () => {
    this.#isStale = true
    return this.#loads.refresh()
  }

  loadMoreResults = async () => {
    if (this.#status === 'more' || !this.held?.nextCursor) return
    this.#wantsMore = true
    this.#tell('more')
    await this.#loads.refresh()
  }

  async #load() {
    try {
      if (this.#isStale) {
        this.#isStale = false
        this.#take(await this.#readAgain(this.held ?? nothingListed))
      }
      if (this.#wantsMore) await this.#readMore()
      this.#tell('ready')
    } catch (error) {
      if (isGone(error)) this.held = undefined
      this.#tell(this.#wantsMore && this.held ? 'moreError' : 'error')
    }
    this.#wantsMore = false
  }

  async #readMore() {
    const { held = nothingListed } = this
    const cursor = held.nextCursor
    if (cursor) this.#take(withPage(held, await this.#ask({ cursor, withTags: true })))
  }

  async #readAgain(held: ResultListState): Promise<ResultListState> {
    const count = held.results.length
    const verifies =
      count > mostUnverified && held.tags !== undefined && globalThis.crypto.subtle !== undefined
    const first = await this.#ask({ withTags: true, ...(verifies && { verifyCount: count }) })
    let list = withPage(nothingListed, first)
    if (verifies && first.prefix) {
      const { digest, hasMore } = first.prefix
      const isSame = hasMore === (held.nextCursor !== undefined) && digest === (await tagsDigest(held.tags!))
      if (isSame) return held
      list = (await revalidateResults(held, first.prefix, this.#ask)) ?? list
    }
    while (list.results.length < count && list.nextCursor) {
      const limit = Math.min(mostAtOnce, count - list.results.length)
      const longer = withPage(list, await this.#ask({ cursor: list.nextCursor, limit, withTags: true }))
      if (longer.results.length === list.results.length) return longer
      list = longer
    }
    return list
  }

  #ask: AskForResults = async (question) => {
    if (this.#isDropped) throw abortError()
    return this.ask(question)
  }

  /** What hasn't changed stays the same object, so that nothing of it is drawn again. */
  #take(list: ResultListState) {
    const { results: before } = this.held ?? nothingListed
    const known = new Map(before.map((result) => [result.id, result]))
    const results = list.results.map((result) => {
      const old = known.get(result.id)
      return old && sameJson(old, result) ? old : result
    })
    const isSame = results.length === before.length && results.every((result, at) => result === before[at])
    this.held = { ...list, results: isSame ? before : results }
  }

  #tell(status: ResultListView['status']) {
    this.#status = status
    if (!this.#isDropped) this.onChange(this.view())
  }
}
