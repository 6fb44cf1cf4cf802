/*
 * Draws the flow of an approval as a list of nodes, followed by the people copied in.
 * `approvalNodes` turns the approval into nodes with a mark each; a node then shows either one
 * entry with all its names or one entry for each approver. The wording of an entry depends on its
 * own status and on where the approval as a whole stands.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import type { OaMember } from '#shared/office/members.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { namesApart } from '../../people/memberRules.ts'
import type { ApprovalStepEntry, OaApproval } from '../approval.ts'
import { approvalStatusLabel, approvalTimeText } from '../approvalTexts.ts'
import styles from './ApprovalFlowTimeline.module.css'
import { approvalNodes, type FlowMark, isUndivided } from './approvalNodes.ts'

/**
 * `later` has no icon, and the list leaves the icon out for that mark. `satisfies` rejects keys
 * that aren't marks, while `as const` keeps the literal icon names.
 */
const icons = { done: 'check', now: 'clock', refused: 'close' } as const satisfies Partial<
  Record<FlowMark, string>
>

interface Props {
  detail: OaApproval
  members: readonly OaMember[]
}

/** Who has decided, who is to decide now and who comes after. */
export function ApprovalFlowTimeline({ detail, members }: Props) {
  const tr = useTr()
  const called = namesApart(members)
  // An approver with `agent` set gets " AI" after the name. The people copied in go through
  // `called` directly and don't.
  const nameOf = ({ approver }: ApprovalStepEntry) => called(approver) + (approver.agent ? ' AI' : '')
  // For an undivided node only the first entry is passed on, so its state, time and comment stand
  // for all the joined names. The label for how several approvers decide is likewise read from the
  // first entry's `mode`, and appears only from two entries on.
  const nodes = approvalNodes(detail)
  return (
    <>
      <h3 className={styles.head}>{tr('审批流程')}</h3>
      <ol>
        {nodes.map(({ entries, mark, stepNo }) => (
          <li key={stepNo} className={styles.node}>
            <span className={styles.mark} data-mark={mark}>
              {mark !== 'later' && <Icon name={icons[mark]} size={12} full />}
            </span>
            <span className={styles.caption}>
              {tr('审批节点')} {stepNo}
              {entries.length > 1 && ` · ${tr(entries[0]!.mode === 'any' ? '或签' : '会签')}`}
            </span>
            {isUndivided(entries) ? (
              <Entry detail={detail} entry={entries[0]!} names={entries.map(nameOf).join('、')} />
            ) : (
              entries.map((entry, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the same person can stand in a step twice.
                <Entry key={at} detail={detail} entry={entry} names={nameOf(entry)} />
              ))
            )}
          </li>
        ))}
      </ol>
      {detail.cc.length > 0 && (
        <p className={styles.copied}>
          {tr('抄送')}: {detail.cc.map(called).join('、')}
        </p>
      )}
    </>
  )
}

/**
 * An entry's own decision comes first, then the state of the whole approval, then the position.
 * With a pending approval at step 2, an undecided entry of step 2 reads 等待审批 and one of step 3
 * reads 未开始; once the approval is rejected, both read 未处理.
 */
function stateText(detail: OaApproval, { status, stepNo }: ApprovalStepEntry, tr: Translate) {
  if (status !== 'pending') return approvalStatusLabel(status, tr)
  // Has to come before the comparison of steps, or an entry of the last current step would still
  // seem to be waited for after the approval has ended.
  if (detail.status !== 'pending') return tr('未处理')
  return tr(stepNo === detail.stepNo ? '等待审批' : '未开始')
}

interface EntryProps {
  detail: OaApproval
  entry: ApprovalStepEntry
  names: string
}

function Entry({ detail, entry, names }: EntryProps) {
  const tr = useTr()
  const locale = useLocale()
  const { actedAt, comment, status, stepNo } = entry
  // The same condition under which `stateText` answers 等待审批; the highlight and the words have to
  // change together.
  const isAwaited = status === 'pending' && detail.status === 'pending' && stepNo === detail.stepNo
  return (
    <>
      <p className={styles.entry}>
        <span className={styles.names}>{names}</span>
        <small className={styles.state} data-awaited={isAwaited || undefined}>
          {stateText(detail, entry, tr)}
          {actedAt && ` · ${approvalTimeText(actedAt, locale)}`}
        </small>
      </p>
      {comment && <p className={styles.comment}>{comment}</p>}
    </>
  )
}
