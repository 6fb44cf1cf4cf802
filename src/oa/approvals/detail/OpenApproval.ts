import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { filledText } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import type { Organisation } from '../../Organisation.ts'
import { actOnApproval } from '../actOnApproval.ts'
import type { OaApproval, OaApprovalComment } from '../approval.ts'
import type { OaApprovalAction } from '../approvalActions.ts'
import { fetchApproval } from '../fetchApproval.ts'

export const opinionLimit = 500
export const commentLimit = 1000
/** The relay tells of no more, and then of the oldest. */
export const listedComments = 200

export interface OpenApprovalView {
  approval?: OaApproval
  isLoading: boolean
  /** Of the last load; what was there before stays. */
  error: string
  /** Something is being sent. */
  isActing: boolean
  /** What is written and not yet sent: with a decision, and beside it. */
  opinion: string
  comment: string
}

export const hasDraft = ({ comment, opinion }: OpenApprovalView) => `${comment}${opinion}`.trim() !== ''

export const lengthOf = (text: string) => [...text].length

/** An approval that somebody has open: it follows what others do, and carries out what is decided here. */
export class OpenApproval extends Store<OpenApprovalView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  /** Comments of this visit. */
  #sent: readonly OaApprovalComment[] = []

  constructor(
    private readonly organisation: Organisation,
    readonly id: string,
    /** What is known of it already. */
    approval?: OaApproval,
    private readonly clock: Pick<Clock, 'now'> = systemClock,
  ) {
    super({ approval, isLoading: false, error: '', isActing: false, opinion: '', comment: '' })
  }

  refresh = () => this.#reload.refresh()

  write = (draft: Partial<Pick<OpenApprovalView, 'comment' | 'opinion'>>) => this.change(draft)

  protected override whileHeard() {
    void this.refresh()
    return this.organisation.onChanged(() => void this.refresh())
  }

  /** The answer is why it wasn't done. */
  act = async (action: OaApprovalAction, wanted: AbortSignal): Promise<string | undefined> => {
    const { approval, error, isActing } = this.snapshot()
    if (wanted.aborted || !approval || isActing || error) return
    const wrong = tooLong(action)
    if (wrong) return tr(wrong)
    this.change({ isActing: true })
    try {
      const outcome = await actOnApproval(this.organisation, this.id, action, {
        wanted,
        complete: this.#withSent,
      })
      if (!outcome) return
      if (outcome.error !== undefined) {
        await this.refresh()
        return outcome.error
      }
      this.#remember(action, outcome.ok)
      this.organisation.changed()
      await this.refresh()
    } finally {
      this.change({ isActing: false })
    }
  }

  #remember(action: OaApprovalAction, { id }: Record<string, unknown>) {
    if (action.kind === 'deleteComment') this.#sent = this.#sent.filter((comment) => comment.id !== action.id)
    else this.change(action.kind === 'comment' ? { comment: '' } : { opinion: '' })
    const commentId = typeof id === 'number' ? String(id) : filledText(id)
    if (action.kind !== 'comment' || !commentId) return
    const { me } = this.organisation.signIn
    const member = this.organisation.snapshot().members.find(({ username }) => username === me)
    const author = { username: me, realName: member?.realName ?? '' }
    const { body } = action
    const createdAt = this.clock.now()
    this.#sent = [...this.#sent, { id: commentId, author, body, createdAt, canDelete: true, isSystem: false }]
  }

  /** What was written here stays in sight where the relay's list has no room for it. */
  #withSent = (approval: OaApproval): OaApproval => {
    const { comments } = approval
    if (comments.length < listedComments) return approval
    const unlisted = this.#sent.filter((sent) => comments.every(({ id }) => id !== sent.id))
    return { ...approval, comments: [...comments, ...unlisted] }
  }

  async #load({ signal }: LoadTurn) {
    this.change({ isLoading: true })
    const fetched = await fetchApproval(this.organisation, this.id, signal)
    if (!fetched || signal.aborted) return this.change({ isLoading: false })
    const { approval, error = '' } = fetched
    this.change({ isLoading: false, error, ...(approval && { approval: this.#withSent(approval) }) })
  }
}

function tooLong(action: OaApprovalAction) {
  const isDecision = action.kind === 'approve' || action.kind === 'reject'
  if (isDecision && lengthOf(action.comment) > opinionLimit) return '审批意见最多 500 字'
  if (action.kind !== 'comment') return
  const length = lengthOf(action.body)
  return length === 0 || length > commentLimit ? '评论须为 1–1000 字' : undefined
}
