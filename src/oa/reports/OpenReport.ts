/*
 * Holds one opened report and carries out what can be done with it: refreshing, commenting,
 * editing and deleting. Writes pass through one private method that admits a single write at a
 * time, then runs a follow-up and reloads the list. Relays differ in what they offer, so comments
 * come either from the paged store or from the report itself. In the latter case, comments added
 * or deleted here are laid over each copy that arrives.
 */
import { tr } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import { Store } from '#shared/Store.ts'
import type { Organisation } from '../Organisation.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { changeOnce, sendOnce, type Trouble, trimmed, type Written } from '../papers/sendOnce.ts'
import { ReportComments } from './ReportComments.ts'
import { type OaReport, type OaReportCapabilities, type OaReportComment, readReport } from './report.ts'

interface OpenView {
  report: OaReport
  /** Why what is shown may be out of date. */
  error: string
  isLoading: boolean
  /** Something is being sent; nothing else may be. */
  isWriting: boolean
}

/**
 * The abilities are asked for through a function because they can change after the report was
 * opened, when a list answer brings newer ones.
 */
interface Parts {
  organisation: Organisation
  abilities: () => OaReportCapabilities
  reloadList: () => Promise<unknown>
}

/** One report with its comments. */
export class OpenReport extends Store<OpenView> {
  readonly comments: ReportComments
  readonly id: string
  /** For relays that send only the first comments: what was added and deleted here. */
  #added: readonly OaReportComment[] = []
  /**
   * Ids stay here for as long as the report is open, so a late answer that still holds a deleted
   * comment can't bring it back.
   */
  readonly #deleted = new Set<string>()
  /**
   * Counts the refreshes; an answer counts only if no later refresh has begun.
   */
  #turn = 0

  constructor(
    report: OaReport,
    private readonly parts: Parts,
  ) {
    super({ report, error: '', isLoading: false, isWriting: false })
    this.id = report.id
    this.comments = new ReportComments(parts.organisation, report)
  }

  get me() {
    return this.parts.organisation.signIn.me
  }

  get hasPages() {
    return this.parts.abilities().commentsPagination
  }

  /**
   * Does nothing on a relay without report details; there, newer copies come through take. Callers
   * that load comments themselves pass false.
   */
  refresh = async (withComments = true) => {
    const { abilities, organisation } = this.parts
    if (!abilities().reportDetail) return
    const turn = ++this.#turn
    this.change({ isLoading: true })
    const answer = await organisation.ask(
      'GET',
      `${organisation.path}/reports/${encodeURIComponent(this.id)}`,
    )
    if (!answer || turn !== this.#turn) return
    const report = readReport(answer.ok?.report)
    // An answer without a readable report of this id counts as a failure. The report shown before
    // stays, together with the error.
    if (report?.id !== this.id) {
      const error =
        answer.status === 404
          ? tr('这篇汇报暂时无法访问，可能已删除或权限已变化。')
          : answer.error || tr('汇报暂时无法加载')
      return this.change({ isLoading: false, error })
    }
    this.change({ report: this.#withOwn(report), isLoading: false, error: '' })
    if (withComments && this.hasPages && !this.comments.snapshot().isLoading)
      await this.comments.load('refresh')
  }

  /** The list has a newer copy, which is all that an older relay gives. */
  take(report: OaReport) {
    if (!this.parts.abilities().reportDetail) this.change({ report: this.#withOwn(report) })
  }

  /** Answers with what went wrong, and so do the others below. */
  comment = (draft: PaperDraft, keep: (lost: PaperDraft['lost']) => void) => {
    const { organisation, reloadList } = this.parts
    const { me } = this
    const written = trimmed(draft)
    // Filled by send and read by the follow-up below; it stays empty if the answer holds no id.
    let id = ''
    return this.#write(
      () =>
        sendOnce(written, {
          lost: draft.lost,
          keep,
          shown: this.#shownComments(),
          // Gives the newest comments by this user only, since somebody else's comment with the
          // same text would not show that this one arrived. Without pages, both the report and the
          // list are fetched again, as either may carry the comments.
          newest: async () => {
            if (!this.hasPages) await Promise.all([this.refresh(false), reloadList()])
            const rows = this.hasPages ? await this.comments.newest() : this.#shownComments()
            return rows.flatMap(({ author, body, createdAt, id }) =>
              sameAccount(author.username, me) ? { id, body, createdAt } : [],
            )
          },
          send: async () => {
            const { body } = written
            const answer = await organisation.ask('POST', `${reportPath(this.id)}/comments`, {
              body: { body },
            })
            id = String(answer?.ok?.id ?? '')
            return answer
          },
        }),
      async () => {
        if (this.hasPages) return Promise.all([this.refresh(false), this.comments.load('latest')])
        // Without an id the comment could be neither matched with a later copy nor deleted, so it
        // isn't added by hand.
        if (!id) return
        const author = { username: me }
        this.#added = [
          ...this.#added,
          { id, author, body: written.body, createdAt: Date.now(), canDelete: true },
        ]
        this.change({ report: this.#withOwn(this.snapshot().report) })
      },
    )
  }

  /**
   * The check given to changeOnce loads the comments again and looks whether the id is gone. With
   * pages, a failed load doesn't count as gone, because the old rows would prove nothing.
   */
  deleteComment = (id: string) => {
    return this.#write(
      () =>
        changeOnce(this.parts.organisation.ask('DELETE', commentPath(id)), async () => {
          if (!this.hasPages) {
            await this.parts.reloadList()
            return !this.snapshot().report.comments.some((comment) => comment.id === id)
          }
          await this.comments.load('refresh')
          return !this.comments.snapshot().error && !this.comments.has(id)
        }),
      () => {
        this.#deleted.add(id)
        this.comments.drop(id)
        this.change({ report: this.#withOwn(this.snapshot().report) })
        return this.refresh()
      },
    )
  }

  edit = (draft: Written) => {
    const body = trimmed(draft)
    // Compares with the trimmed text, which is what was sent; spaces at the ends would otherwise
    // make a saved edit look different.
    const isSame = ({ report }: OpenView) => report.title === body.title && report.body === body.body
    return this.#write(
      () =>
        changeOnce(this.parts.organisation.ask('PATCH', reportPath(this.id), { body }), async () => {
          await this.refresh(false)
          return isSame(this.snapshot())
        }),
      () => {
        // Shows the new text at once, before the refresh has been answered.
        this.change({ report: { ...this.snapshot().report, ...body } })
        return this.refresh()
      },
    )
  }

  remove = () =>
    this.#write(() =>
      changeOnce(this.parts.organisation.ask('DELETE', reportPath(this.id)), async () => {
        const { organisation } = this.parts
        const path = `${organisation.path}/reports/${encodeURIComponent(this.id)}`
        // Here 404 is the good result: the report can't be found any more.
        return (await organisation.ask('GET', path))?.status === 404
      }),
    )

  async #write(write: () => Promise<Trouble | undefined>, done?: () => unknown) {
    // Answers with an object rather than undefined, which would mean success. Its empty text lets
    // callers stop without showing a notice.
    if (this.snapshot().isWriting) return { text: '' }
    this.change({ isWriting: true })
    const trouble = await write()
    // Cleared before the follow-up, which isn't awaited, so slow reloads don't keep the next write
    // waiting.
    this.change({ isWriting: false })
    if (trouble !== undefined) return trouble
    void done?.()
    void this.parts.reloadList()
  }

  #shownComments = () => (this.hasPages ? this.comments.snapshot().rows : this.snapshot().report.comments)

  /**
   * Adds own comments first and takes away deleted ones last, so that one both added and deleted
   * here stays gone. With comments 1 and 2 in the report, 2 and 3 added and 1 deleted, the result
   * is 2 and 3.
   */
  #withOwn(report: OaReport): OaReport {
    const known = new Set(report.comments.map(({ id }) => id))
    const comments = [...report.comments, ...this.#added.filter(({ id }) => !known.has(id))]
    return { ...report, comments: comments.filter(({ id }) => !this.#deleted.has(id)) }
  }
}

const commentPath = (id: string) => `/app/oa/comments/${encodeURIComponent(id)}`

const reportPath = (id: string) => `/app/oa/reports/${encodeURIComponent(id)}`
