import type { Asker } from '#im/data/SignIn.ts'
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
    let { tick } = this.news.snapshot()
    void this.load()
    return this.news.subscribe(() => {
      if (this.news.snapshot().tick === tick) return
      tick = this.news.snapshot().tick
      void this.load()
    })
  }

  load = async () => {
    const items = await this.#fetch()
    if (!items) return
    this.change({ items })
    if (items.some(({ seen }) => !seen)) this.news.noticesSeen()
  }

  loadEarlier = async () => {
    const { isLoading, items } = this.snapshot()
    const earlier = isLoading ? undefined : await this.#fetch(items.at(-1)?.createdAt)
    const known = new Set(items.map(({ id }) => id))
    if (earlier) this.change({ items: [...items, ...earlier.filter(({ id }) => !known.has(id))] })
  }

  async #fetch(before?: number) {
    this.change({ isLoading: true })
    const { error = '', items } = await fetchMomentNotices(this.signIn, pageSize, before)
    this.change({
      isLoading: false,
      isLoaded: true,
      error,
      ...(items && { more: items.length === pageSize }),
    })
    return items
  }
}
