/*
 * Shows one opened approval in full and turns what the user presses into actions on it. What it
 * draws comes from two stores, `opened` and `organisation`; the drafts live in `opened` too, so
 * they don't depend on this component staying mounted. Most actions run through `act`, which asks
 * first where there is a question and then calls `send`. The approver sheet calls `send` directly,
 * since it has a confirm button of its own and shows the error itself. Until the approval was read
 * in full, a waiting note or the load error stands in for everything else.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { bottomBar } from '#ui/KnownElements.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import type { OfficeViewProps } from '../../OfficeView.ts'
import { isAwaitingMyApproval, isPending, type OaApproval } from '../approval.ts'
import { canDecide, doneText, isKnownAdmin, type OaApprovalAction } from '../approvalActions.ts'
import { approvalFormView } from '../form/formDisplay.ts'
import { ApprovalComments } from './ApprovalComments.tsx'
import styles from './ApprovalDetail.module.css'
import { ApprovalFlowTimeline } from './ApprovalFlowTimeline.tsx'
import { ApprovalLinks } from './ApprovalLinks.tsx'
import { ApprovalOperations, type HandingOn } from './ApprovalOperations.tsx'
import { ApproverSheet } from './ApproverSheet.tsx'
import formStyles from './FormFieldValue.module.css'
import { FormFieldValue } from './FormFieldValue.tsx'
import { lengthOf, type OpenApproval, opinionLimit } from './OpenApproval.ts'

interface Props extends Pick<OfficeViewProps, 'organisation' | 'say'> {
  opened: OpenApproval
  /**
   * Gives the signal an action runs under. Once it is aborted, `opened.act` doesn't start the
   * action, and `send` doesn't announce one that was done.
   */
  whileShown: () => AbortSignal
  openApproval: (id: string) => void
  /** The user has given it to somebody else, and may not see it any more. */
  onHandedOn: () => void
  refile: (approval: OaApproval) => void
  /** It takes up more room: at first, and once all of it is there. */
  onGrown: () => void
}

/**
 * The keys are kinds of action. A kind that is missing here, such as `urge` or `comment`, is sent
 * without asking; `archive` is worded in `questionOf`, because its text depends on the direction.
 */
const questions = {
  approve: '确认同意这份申请？',
  reject: '确认拒绝这份申请？',
  cancel: '撤销这份申请？',
  deleteComment: '删除这条评论？',
}

/** What is asked before it is done; nothing for what is done at once. */
function questionOf(action: OaApprovalAction) {
  // `archived` is the state that is wanted, not the present one: `true` asks whether to archive.
  if (action.kind === 'archive') return action.archived ? '归档这张审批单？' : '取消归档这张审批单？'
  return action.kind in questions ? questions[action.kind as keyof typeof questions] : undefined
}

/** All of an approval, and every decision about it. */
export function ApprovalDetail(props: Props) {
  const { organisation, say, opened, whileShown, openApproval, refile } = props
  const tr = useTr()
  const office = useStore(organisation)
  const { approval, comment, error, failed, isActing, isLoading, isWhole, opinion } = useStore(opened)
  const operating = useOver()
  // Holds which way of handing on was picked. The operations sheet opens it with a kind, and the
  // approver sheet receives that kind.
  const handingOn = useOver<HandingOn>()
  /** What the open question is about. */
  const [asked, setAsked] = useState<OaApprovalAction>()
  const { me } = organisation.signIn
  // The effect event calls the newest `onGrown` without making it a dependency. The effect
  // therefore runs at mount and when `isWhole` changes, not whenever the parent passes a new
  // function.
  const grown = useEffectEvent(props.onGrown)
  useEffect(() => {
    grown()
  }, [isWhole])

  /** The answer is why it wasn't done. */
  const send = async (action: OaApprovalAction, wanted = whileShown()) => {
    const outcome = await opened.act(action, wanted)
    // Falsy after an error and also when nothing was tried, so both steps below are skipped then.
    const done = outcome?.ok && doneText(action)
    // Over another approval it would seem to be about that one.
    if (done && !wanted.aborted) say(tr(done))
    // After carrying out an action, `opened.act` waits for the refresh before it answers, so the
    // snapshot already tells whether the approval can still be read. An error right after a
    // reassignment is taken to mean that the user has lost sight of it.
    if (done && action.kind === 'reassign' && opened.snapshot().error) props.onHandedOn()
    return outcome?.error
  }
  const act = async (action: OaApprovalAction) => {
    const question = questionOf(action)
    // Without a question there is no dialog to show a failure, so the answer is dropped here and
    // the alert below tells of it from `failed`.
    if (!question) return void send(action)
    // Taken before the dialog opens, so that the question and the sending are bound to the same
    // showing of the approval. Asking for a signal only after the confirmation could tie the
    // action to a later one.
    const wanted = whileShown()
    // The object itself is kept, not its kind: the alert below compares by identity, and stays
    // silent while the failure belongs to the open question.
    setAsked(action)
    await confirmDialog({
      message: tr(question),
      confirmText: tr('确认'),
      danger: action.kind === 'reject' || action.kind === 'deleteComment',
      until: wanted,
      act: () => send(action, wanted),
    })
    // Both steps are needed once the dialog is done. Clearing `asked` alone would let the failure
    // the user has just read turn up again in the alert; `forgetFailure` drops it, but only if it
    // belongs to this very action.
    setAsked(undefined)
    opened.forgetFailure(action)
  }

  // Used in both returns, because a failed load leaves the earlier approval in place: the error
  // can stand alone or above the full content.
  const failure = (
    <div className={styles.trouble}>
      <OaErrorRetry error={error} loading={isLoading} retry={() => void opened.refresh()} />
    </div>
  )
  // An approval can be there without being whole, as what a list told of it. `opened.act` refuses
  // to act on it in that state as well.
  if (!approval || !isWhole) {
    return (
      <div className={styles.detail}>
        {failure}
        {!error && <p className={styles.waiting}>{tr('加载中…')}</p>}
      </div>
    )
  }
  // A failed load locks the actions too, since what is shown may be out of date. The text fields
  // go by `isActing` alone and stay writable.
  const isLocked = isActing || error !== ''
  // Governs the two decision buttons. The opinion field also stays while it holds text, so a draft
  // doesn't vanish when the user can no longer decide.
  const decides = canDecide(approval)
  const isAwaited = isAwaitingMyApproval(approval, me)
  const opinionLength = lengthOf(opinion)
  // Exactly 500 characters still pass. The untrimmed draft is counted, by code points, so an emoji
  // made of one surrogate pair counts as one.
  const isOpinionTooLong = opinionLength > opinionLimit
  // The trimmed opinion is sent. After a success `opened` compares it with the trimmed draft and
  // clears the draft only if they are equal, so different text typed in the meantime is kept.
  const decide = (kind: 'approve' | 'reject') => void act({ kind, comment: opinion.trim() })
  // Mirrors the rows of ApprovalOperations: handing on while it waits for the user, cancelling or
  // urging one's own, filing again or archiving once it isn't pending. Refreshing alone doesn't
  // bring up the button. A new row with another condition has to be added here too.
  const hasOperations = isAwaited || approval.mine || !isPending(approval)
  return (
    <div className={styles.detail}>
      {failure}
      <dl className={`${formStyles.facts} ${styles.facts}`}>
        {approvalFormView(approval, office.types).map((entry) => (
          <FormFieldValue key={entry.key} organisation={organisation} approval={approval} entry={entry} />
        ))}
      </dl>
      <ApprovalLinks approval={approval} disabled={isLocked} openApproval={openApproval} />
      <section className={styles.part}>
        <ApprovalFlowTimeline detail={approval} members={office.members} />
      </section>
      <section className={styles.part}>
        <ApprovalComments
          comments={approval.comments}
          draft={comment}
          write={(text) => opened.write({ comment: text })}
          disabled={isLocked}
          readOnly={isActing}
          act={(action) => void act(action)}
        />
      </section>
      {(decides || opinion.trim() !== '') && (
        <section className={styles.part}>
          <TextArea
            label={tr('审批意见(选填)')}
            placeholder={tr('此处意见随同意或拒绝一起提交')}
            value={opinion}
            readOnly={isActing}
            hint={
              <span className={styles.count} data-over={isOpinionTooLong || undefined}>
                {opinionLength}/{opinionLimit}
              </span>
            }
            onChange={(text) => opened.write({ opinion: text })}
          />
        </section>
      )}
      {/* Questions and sheets say so themselves, unless their user was led elsewhere before it was known. */}
      {failed && failed.action !== asked && !('to' in failed.action) && (
        <p role="alert" className={styles.refusal}>
          {failed.error}
        </p>
      )}
      {(decides || hasOperations) && (
        <div ref={bottomBar} className={styles.bar} data-decides={decides || undefined}>
          {hasOperations && (
            <Button size="tall" disabled={isLocked} onClick={() => operating.open(true)}>
              {tr('更多')}
            </Button>
          )}
          {decides && (
            <>
              <Button size="tall" disabled={isLocked || isOpinionTooLong} onClick={() => decide('reject')}>
                {tr('拒绝')}
              </Button>
              <Button
                kind="primary"
                size="tall"
                disabled={isLocked || isOpinionTooLong}
                onClick={() => decide('approve')}
              >
                {tr('同意')}
              </Button>
            </>
          )}
        </div>
      )}
      <Opened over={operating}>
        {(_, close) => (
          <ApprovalOperations
            approval={approval}
            isAwaited={isAwaited}
            isAdmin={isKnownAdmin(office)}
            close={close}
            act={(action) => void act(action)}
            handOn={handingOn.open}
            refile={() => refile(approval)}
            refresh={() => void opened.refresh()}
          />
        )}
      </Opened>
      <Opened over={handingOn}>
        {(kind, close) => (
          <ApproverSheet
            organisation={organisation}
            approval={approval}
            kind={kind}
            close={close}
            act={send}
          />
        )}
      </Opened>
    </div>
  )
}
