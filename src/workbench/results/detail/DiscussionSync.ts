import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import type { CommentsQuestion, ResultsApi } from '../../api/resultsApi.ts'
import { isGone } from '../../api/workbenchRequest.ts'
import type { ResultComment, WorkApproval } from '../../records/comment.ts'
import { readProblem } from './readProblem.ts'

/** The relay tells of so many comments at once whose approvals may change. */
const mostWatched = 100

interface View {
  /** The newest comes first. */
  comments: readonly ResultComment[]
  /** There are older ones. */
  more: boolean
  /** Until the first answer, or the first failure. */
  isLoading: boolean
  /** Why the last read failed. */
  error: string
  /** The result can't be read any more. */
  isGone: boolean
}

interface Parts {
  comments: ResultsApi['comments']
  id: string
  /** Only comments with this are wanted. */
  q?: string
  /** Told with each answer which version of the result is the newest, if the relay says so. */
  sawRevision?: (revision: number | undefined) => Promise<unknown>
  isHidden: () => boolean
}

const unread: View = { comments: [], more: false, isLoading: true, error: '', isGone: false }

/** What is said about a result. After the first read only what is new is asked for. */
export class DiscussionSync extends Store<View> {
  readonly #inTurn = oneAfterAnother()
  #nextRead: Promise<void> | undefined
  #older: Promise<void> | undefined
  #cursor: string | undefined
  #watermark: string | number | undefined
  /** How many pages somebody has opened. */
  #pages = 1

  constructor(private readonly parts: Parts) {
    super(unread)
  }

  /** Reads what is new; whoever asks during a read gets one more after it. */
  read = (): Promise<void> => {
    if (this.parts.isHidden()) return Promise.resolve()
    this.#nextRead ??= this.#inTurn(() => {
      this.#nextRead = undefined
      return this.#pass(() => this.#readNew())
    })
    return this.#nextRead
  }

  /** Where the relay has no discussions: only whether the result has changed, or is gone. */
  readResult = (): Promise<void> =>
    this.#inTurn(() =>
      this.#pass(async () => {
        await this.parts.sawRevision?.(undefined)
        return { error: '', isGone: false }
      }),
    )

  readOlder = (): Promise<void> => {
    this.#older ??= this.#inTurn(() => this.#pass(() => this.#readPage())).finally(() => {
      this.#older = undefined
    })
    return this.#older
  }

  /** One's own comment stands there before the relay is asked for it. */
  add = (comment: ResultComment) => {
    const { comments } = this.snapshot()
    this.change({ comments: joined([comment], comments, comments) })
  }

  async #pass(run: () => Promise<Partial<View>>) {
    const changes = await run().catch((error: unknown) => this.#failure(error))
    this.change({ ...changes, isLoading: false })
  }

  #failure(error: unknown): Partial<View> {
    const text = readProblem(error)
    if (!isGone(error)) return { error: text }
    this.#watermark = undefined
    this.#cursor = undefined
    this.#pages = 1
    return { ...unread, error: text, isGone: true }
  }

  async #readNew(): Promise<Partial<View>> {
    const { q = '', sawRevision } = this.parts
    const after = this.#watermark
    const [watch, ...others] = this.#watched()
    const first = await this.#ask({ sync: 1, q, after, watch })
    const found = [...first.comments]
    const isIncremental = after !== undefined
    const opened = first.watermark === undefined ? this.#pages : 1
    let cursor = first.nextCursor
    for (let pages = 1; cursor && (isIncremental || pages < opened); pages++) {
      const page = await this.#ask({ q, after, cursor })
      found.push(...page.comments)
      cursor = page.nextCursor === cursor ? undefined : page.nextCursor
    }
    const updates = new Map(first.approvalUpdates)
    for (const batch of first.watermark === undefined ? [] : others) {
      const more = await this.#ask({ sync: 1, after: first.watermark, limit: 1, watch: batch })
      for (const [id, approvals] of more.approvalUpdates) updates.set(id, approvals)
    }
    await sawRevision?.(first.revision)
    this.#watermark = first.watermark
    if (!isIncremental) this.#cursor = cursor
    const known = isIncremental ? this.snapshot().comments.map((comment) => updated(comment, updates)) : []
    return {
      comments: joined(found, known, this.snapshot().comments),
      more: this.#cursor !== undefined,
      error: '',
      isGone: false,
    }
  }

  async #readPage(): Promise<Partial<View>> {
    const cursor = this.#cursor
    if (cursor === undefined) return {}
    const page = await this.#ask({ q: this.parts.q ?? '', cursor })
    this.#cursor = page.nextCursor === cursor ? undefined : page.nextCursor
    this.#pages++
    const { comments } = this.snapshot()
    return {
      comments: joined(comments, page.comments, comments),
      more: this.#cursor !== undefined,
      error: '',
    }
  }

  #ask = (question: CommentsQuestion) => this.parts.comments(this.parts.id, question)

  #watched(): string[] {
    const ids = this.snapshot().comments.flatMap(({ approvals, id }) => (approvals.length > 0 ? id : []))
    const batches = Math.ceil(ids.length / mostWatched)
    return Array.from({ length: batches }, (_, at) =>
      ids.slice(at * mostWatched, (at + 1) * mostWatched).join(','),
    )
  }
}

function updated(comment: ResultComment, updates: ReadonlyMap<string, readonly WorkApproval[]>) {
  const approvals = updates.get(comment.id)
  const isSame = !approvals || JSON.stringify(approvals) === JSON.stringify(comment.approvals)
  return isSame ? comment : { ...comment, approvals }
}

/** Each comment once; the list stays the one before when nothing in it has changed. */
function joined(
  first: readonly ResultComment[],
  second: readonly ResultComment[],
  before: readonly ResultComment[],
) {
  const ids = new Set(first.map(({ id }) => id))
  const all = [...first, ...second.filter(({ id }) => !ids.has(id))]
  return all.length === before.length && all.every((comment, at) => comment === before[at]) ? before : all
}
