/*
 * Holds a continuous stretch of a report's comments and moves or widens it on request. A load
 * first works out where to begin, then reads page after page until the wanted end, and finally
 * replaces or extends the rows. Loads are numbered, so that one overtaken by another changes
 * nothing. Begin and end are offsets among all comments and have to be kept in step with the rows.
 */
import { Store } from '#shared/Store.ts'
import type { Organisation } from '../Organisation.ts'
import { fetchPapers, paperPageSize } from '../papers/fetchPapers.ts'
import { appendNewById, type OaReport, type OaReportComment, readReportComment } from './report.ts'

interface CommentsView {
  rows: readonly OaReportComment[]
  /** Where the rows begin and end among all comments. */
  start: number
  end: number
  more: boolean
  isLoading: boolean
  error: string
  total?: number | undefined
}

type CommentLoad = 'earlier' | 'latest' | 'more' | 'refresh'

/**
 * Subtracting 1 keeps a full last page from counting as a new, empty one. If a page had 20
 * comments, a total of 41 gives 40, 40 gives 20, and 0 gives 0 thanks to the lower bound.
 */
const firstOfLastPage = (total: number) =>
  Math.max(0, Math.floor((total - 1) / paperPageSize) * paperPageSize)

/** A window on the comments of a report, oldest first. */
export class ReportComments extends Store<CommentsView> {
  #turn = 0

  constructor(
    private readonly organisation: Pick<Organisation, 'ask' | 'path'>,
    private readonly report: OaReport,
  ) {
    // Starts with the comments that came with the report, so there is something to show before the
    // first request.
    const rows = report.comments.slice(0, paperPageSize)
    const total = report.commentsCount
    super({
      rows,
      start: 0,
      end: rows.length,
      more: (total ?? report.comments.length) > rows.length,
      isLoading: false,
      error: '',
      total,
    })
  }

  load = async (mode: CommentLoad) => {
    const { end, isLoading, start } = this.snapshot()
    // Asking for more during a load is ignored; the other modes begin a new turn and overtake the
    // running one.
    if (mode === 'more' && isLoading) return
    const turn = ++this.#turn
    this.change({ isLoading: true })
    try {
      const from = await this.#from(mode)
      const isNew = mode === 'more' || mode === 'latest'
      // A refresh or a step back reads up to the old end again, so rows already shown don't
      // vanish. If a page had 20 comments, refreshing 0 to 45 reads on until at least 45, not just
      // 20.
      let found = await this.#read(from, isNew ? from + paperPageSize : Math.max(from + paperPageSize, end))
      // Comments were deleted meanwhile, so that fewer are left than came before the window.
      if (found.rows.length === 0 && from > 0 && found.total !== undefined && found.total <= from) {
        const last = firstOfLastPage(found.total)
        found = await this.#read(last, last + paperPageSize)
      }
      if (turn !== this.#turn) return
      const isMore = mode === 'more'
      // Only 'more' adds to the rows, and to those shown now, as some may have been dropped during
      // the request. The other modes read their whole window anew and replace it.
      const rows = isMore ? appendNewById(this.snapshot().rows, found.rows) : found.rows
      this.change({ ...found, rows, start: isMore ? start : found.start, isLoading: false, error: '' })
    } catch (error) {
      if (turn === this.#turn) this.change({ isLoading: false, error: (error as Error).message })
    }
  }

  /** The last page, without showing it. */
  newest = async () => {
    const start = await this.#from('latest')
    return (await this.#read(start, start + paperPageSize)).rows
  }

  has = (id: string) => this.snapshot().rows.some((row) => row.id === id)

  drop(id: string) {
    const { end, rows, total } = this.snapshot()
    if (!this.has(id)) return
    // The end moves back too, since later comments shift by one on the relay; the next 'more'
    // would otherwise skip one.
    this.change({ rows: rows.filter((row) => row.id !== id), end: end - 1, total: total && total - 1 })
  }

  async #from(mode: CommentLoad) {
    const { end, start } = this.snapshot()
    if (mode === 'more') return end
    if (mode === 'earlier') return Math.max(0, start - paperPageSize)
    if (mode === 'refresh') return start
    // Asks for a single comment just to learn the total. If none is given, 1 stands in and the
    // window begins at 0.
    const { total = 1 } = await this.#page(0, 1)
    return firstOfLastPage(total)
  }

  async #read(start: number, to: number) {
    let rows: readonly OaReportComment[] = []
    let end = start
    for (;;) {
      const page = await this.#page(end)
      rows = appendNewById(rows, page.rows)
      // The relay's own next offset goes first; counting rows is the fallback for a page without
      // one.
      end = page.next ?? end + page.rows.length
      const more = page.next !== undefined
      if (!more || end >= to) return { rows, start, end, more, total: page.total }
    }
  }

  async #page(offset: number, limit = paperPageSize) {
    // Set by take while the page is fetched; stays undefined if the answer has no numeric count.
    let total: number | undefined
    const name = `reports/${encodeURIComponent(this.report.id)}/comments`
    const page = await fetchPapers(this.organisation, name, {
      offset,
      limit,
      read: readReportComment,
      trouble: '评论暂时无法加载',
      take: ({ commentsCount }) => {
        if (typeof commentsCount === 'number') total = commentsCount
      },
    })
    return { rows: page?.rows ?? [], next: page?.next, total }
  }
}
