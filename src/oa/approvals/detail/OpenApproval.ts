import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { sameAccount } from '#shared/account/names.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import type { OaPerson } from '#shared/office/members.ts'
import { filledText } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import type { Organisation } from '../../Organisation.ts'
import { actOnApproval, hasArrived, type LostActions, type Outcome } from '../actOnApproval.ts'
import type { OaApproval, OaApprovalComment } from '../approval.ts'
import { canDecide, type OaApprovalAction } from '../approvalActions.ts'
import { fetchApproval } from '../fetchApproval.ts'
import { type KeptOpinion, keptOpinionsOf, type Opinion } from './keptOpinions.ts'

export const opinionLimit = 500
export const commentLimit = 1000
/** The relay tells of no more, and then of the oldest. */
export const listedComments = 200

interface OpenApprovalView extends Opinion {
  approval?: OaApproval
  /** It was read in full; until then it may be what a list tells of it. */
  isWhole: boolean
  isLoading: boolean
  /** Of the last load; what was there before stays. */
  error: string
  /** Something is being sent. */
  isActing: boolean
  /** What wasn't done when it was tried last, as far as is known. */
  failed?: { action: OaApprovalAction; error: string } | undefined
}

const blank: Opinion = { opinion: '', comment: '' }

export const hasDraft = ({ comment, opinion }: Opinion) => `${comment}${opinion}`.trim() !== ''

export const lengthOf = (text: string) => [...text].length

/** An approval that somebody has open: it follows what others do, and carries out what is decided here. */
export class OpenApproval extends Store<OpenApprovalView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  readonly #kept: KeptDrafts<KeptOpinion>
  readonly #lost: LostActions = new Map()
  /** Comments of this visit. */
  #sent: readonly OaApprovalComment[] = []
  /** It had seemed to fail, and whoever asked for it may still be trying again. */
  #arrived: OaApprovalAction | undefined

  constructor(
    private readonly organisation: Organisation,
    readonly id: string,
    /** What is known of it already. */
    approval?: OaApproval,
    private readonly clock: Pick<Clock, 'now'> = systemClock,
  ) {
    const kept = keptOpinionsOf(organisation.ctl)
    super({
      approval,
      isWhole: false,
      isLoading: false,
      error: '',
      isActing: false,
      ...blank,
    })
    this.#kept = kept
    this.#follow()
  }

  refresh = () => this.#reload.refresh()

  write = (draft: Partial<Opinion>) => {
    this.change(draft)
    this.#keep()
  }

  /** Its user wants nothing of what they have written. */
  discard = () => this.write(blank)

  /** The user has read why this wasn't done. */
  forgetFailure = (action: OaApprovalAction) => {
    if (this.snapshot().failed?.action === action) this.change({ failed: undefined })
  }

  protected override whileHeard() {
    void this.refresh()
    this.#follow()
    const stops = [this.organisation.onChanged(() => void this.refresh()), this.#kept.subscribe(this.#follow)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Another window of the app may have written on, or have sent it. */
  #follow = () => {
    const { comment, opinion } = this.#kept.get(this.id) ?? blank
    this.change({ comment, opinion })
  }

  /** Nothing comes back when it wasn't even tried, such as while something else is being done. */
  act = async (action: OaApprovalAction, wanted: AbortSignal): Promise<Outcome | undefined> => {
    const { isActing, isWhole } = this.snapshot()
    if (action === this.#arrived) return { ok: {} }
    if (wanted.aborted || !isWhole || isActing) return
    const wrong = tooLong(action)
    if (wrong) return { error: tr(wrong) }
    this.change({ isActing: true, failed: undefined })
    if (action.kind === 'comment') this.#keep(this.snapshot().approval?.comments.map(({ id }) => id))
    try {
      const outcome = await actOnApproval(this.organisation, this.id, action, {
        wanted,
        lost: this.#lost,
        complete: this.#withSent,
      })
      if (!outcome) return
      if (outcome.ok) {
        this.#remember(action, outcome.ok)
        this.organisation.changed()
      } else this.change({ failed: { action, error: outcome.error } })
      const refreshed = this.refresh()
      // What is done would be offered once more until then; why something failed is told at once.
      if (outcome.ok) await refreshed
      return outcome
    } finally {
      this.change({ isActing: false })
    }
  }

  /** `earlier` is for a comment that is just being sent. */
  #keep(earlier?: readonly string[]) {
    const { comment, opinion } = this.snapshot()
    if (hasDraft({ comment, opinion })) this.#kept.keep(this.id, { comment, opinion, earlier })
    else this.#kept.drop(this.id)
  }

  /** What was being sent when the app ended may stand there by now, and isn't offered once more. */
  #settle(approval: OaApproval) {
    const { comment, opinion } = this.snapshot()
    const isMine = ({ username }: OaPerson) => sameAccount(username, this.organisation.signIn.me)
    const { earlier } = this.#kept.get(this.id) ?? {}
    const isSent = approval.comments.some(
      ({ author, body, id }) => isMine(author) && body === comment.trim() && !earlier?.includes(id),
    )
    if (earlier && isSent) this.write({ comment: '' })
    const hasDecided = approval.steps.some(
      (entry) => isMine(entry.approver) && entry.comment === opinion.trim(),
    )
    if (hasDecided && !canDecide(approval)) this.write({ opinion: '' })
  }

  #remember(action: OaApprovalAction, { id }: Record<string, unknown>) {
    if (action.kind === 'deleteComment') this.#sent = this.#sent.filter((comment) => comment.id !== action.id)
    else this.#clear(action)
    const commentId = typeof id === 'number' ? String(id) : filledText(id)
    if (action.kind !== 'comment' || !commentId) return
    const { me } = this.organisation.signIn
    const member = this.organisation.snapshot().members.find(({ username }) => username === me)
    const author = { username: me, realName: member?.realName ?? '' }
    const { body } = action
    const createdAt = this.clock.now()
    this.#sent = [...this.#sent, { id: commentId, author, body, createdAt, canDelete: true, isSystem: false }]
  }

  /** What was typed since a try that had seemed to fail is something else. */
  #clear(action: OaApprovalAction) {
    const { comment, opinion } = this.snapshot()
    if (action.kind === 'comment' && comment.trim() === action.body) this.write({ comment: '' })
    // With the next two the user has no part in it any more.
    const isOver = action.kind === 'reassign' || action.kind === 'cancel'
    if (isOver || ('comment' in action && opinion.trim() === action.comment)) this.write({ opinion: '' })
  }

  /** What was written here stays in sight where the relay's list has no room for it. */
  #withSent = (approval: OaApproval): OaApproval => {
    const { comments } = approval
    if (comments.length < listedComments) return approval
    const unlisted = this.#sent.filter((sent) => comments.every(({ id }) => id !== sent.id))
    return { ...approval, comments: [...comments, ...unlisted] }
  }

  #hasArrived = (action: OaApprovalAction, approval: OaApproval) =>
    hasArrived(this.#lost, action, approval, this.organisation.signIn.me)

  async #load({ signal }: LoadTurn) {
    this.change({ isLoading: true })
    const fetched = await fetchApproval(this.organisation, this.id, signal)
    if (!fetched || signal.aborted) return this.change({ isLoading: false })
    const { approval, error = '' } = fetched
    this.change({
      isLoading: false,
      error,
      ...(approval && { approval: this.#withSent(approval), isWhole: true }),
    })
    if (approval) this.#settle(approval)
    const { failed } = this.snapshot()
    if (!approval || !failed || !this.#hasArrived(failed.action, approval)) return
    this.#arrived = failed.action
    this.change({ failed: undefined })
    this.#remember(failed.action, {})
    this.organisation.changed()
  }
}

function tooLong(action: OaApprovalAction) {
  const isDecision = action.kind === 'approve' || action.kind === 'reject'
  if (isDecision && lengthOf(action.comment) > opinionLimit) return '审批意见最多 500 字'
  if (action.kind !== 'comment') return
  const length = lengthOf(action.body)
  return length === 0 || length > commentLimit ? '评论须为 1–1000 字' : undefined
}
