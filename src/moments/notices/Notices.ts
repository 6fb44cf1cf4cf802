/*
 * Keeps notices in one view state, fetched from the relay by the page. Both load, which renews the
 * top, and loadEarlier, which extends the end, go through the same private fetch, which sets the
 * loading flags and the error, and then merge the page into what is held by id.
 */
import type { Asker } from '#relay/http/SignedIn.ts'
import { readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { MomentsNews } from '../MomentsNews.ts'
import { type MomentNotice, readNotice } from '../records/moment.ts'

const pageSize = 50

interface View {
  items: readonly MomentNotice[]
  more: boolean
  isLoading: boolean
  isLoaded: boolean
  error: string
}

/** Likes and comments that are for me, newest first; or what went wrong. */
export async function fetchMomentNotices({ ask }: Asker, limit = pageSize, before?: number) {
  const older = before === undefined ? '' : `&before=${before}`
  const reply = await ask('GET', `/app/im/moments/notices?limit=${limit}${older}`)
  return reply?.ok ? { items: readRows(reply.ok.items, readNotice) } : { error: reply?.error ?? '' }
}

/** The list of them. What it shows has been seen. */
export class Notices extends Store<View> {
  constructor(
    private readonly signIn: Asker,
    private readonly news: Pick<MomentsNews, 'noticesSeen' | 'subscribe' | 'snapshot'>,
  ) {
    super({ items: [], more: false, isLoading: false, isLoaded: false, error: '' })
  }

  protected override whileHeard() {
    // Remembered so that news which leaves the tick as it was doesn't load the notices again.
    let { tick } = this.news.snapshot()
    void this.load()
    return this.news.subscribe(() => {
      if (this.news.snapshot().tick === tick) return
      tick = this.news.snapshot().tick
      void this.load()
    })
  }

  load = async () => {
    const page = await this.#fetch()
    if (!page) return
    const { items, more } = this.snapshot()
    // Those from before follow if nothing can be missing between.
    const isNext = page.length === pageSize && items.some(({ id }) => page.some((one) => one.id === id))
    // The 0 stands in for an empty page only, where isNext is false and it goes unused.
    const last = page.at(-1)?.createdAt ?? 0
    // With 120 to 21 held and a page of 121 to 72, the overlap keeps 71 to 21, 101 rows in all. A
    // held notice within the page's span but absent from it is dropped.
    const earlier = isNext ? newTo(page, items).filter(({ createdAt }) => createdAt <= last) : []
    this.change({
      items: [...page, ...earlier],
      more: earlier.length > 0 ? more : page.length === pageSize,
    })
    if (page.some(({ seen }) => !seen)) this.news.noticesSeen()
  }

  loadEarlier = async () => {
    const { isLoading, items: before } = this.snapshot()
    // With nothing held the cursor is undefined, which asks for the newest page.
    const page = isLoading ? undefined : await this.#fetch(before.at(-1)?.createdAt)
    if (!page) return
    // Newer ones may have come meanwhile.
    const { items } = this.snapshot()
    this.change({ items: [...items, ...newTo(items, page)], more: page.length === pageSize })
  }

  /**
   * Failure returns undefined, so callers stop and the items held stay; success clears the error.
   */
  async #fetch(before?: number) {
    this.change({ isLoading: true })
    const { error = '', items } = await fetchMomentNotices(this.signIn, pageSize, before)
    this.change({ isLoading: false, isLoaded: true, error })
    return items
  }
}

const newTo = (list: readonly MomentNotice[], others: readonly MomentNotice[]) =>
  others.filter(({ id }) => !list.some((one) => one.id === id))
