import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import { ParticipantAvatar } from '../../people/ParticipantAvatar.tsx'
import type { WorkApproval } from '../../records/comment.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import styles from './discussion.module.css'

const states = {
  awaiting: ['hourglass', '等待审批', 'Awaiting approval'],
  approved: ['check', '已同意', 'Approved'],
  denied: ['close', '已拒绝', 'Denied'],
} as const

interface Props {
  workbench: Workbench
  approval: WorkApproval
  members: readonly GroupRosterEntry[]
  busy: boolean
  onDecide: (approval: WorkApproval, approve: boolean) => void
}

/** Work that a comment has started, and whether it may go on. */
export function ApprovalRow({ workbench, approval, members, busy, onDecide }: Props) {
  const tr = useWorkbenchTr()
  const { canDecide, colleagueId, status } = approval
  const [icon, chinese, english] = states[status]
  const isAwaiting = status === 'awaiting'
  const colleague = findRosterMember(members, { kind: 'ai', id: colleagueId })
  return (
    <div className={styles.approval} data-status={status}>
      {isAwaiting && colleague && (
        <>
          <ParticipantAvatar workbench={workbench} participant={colleague} members={members} size="xs" />
          <span className={styles.worker}>{`${colleague.name} ·`}</span>
        </>
      )}
      <span className={styles.state}>
        <Icon name={icon} size={16} full />
        {tr(chinese, english)}
      </span>
      {isAwaiting && canDecide && (
        <span ref={ignoreEarlyTaps} className={styles.choice}>
          <Button ref={keepFree} size="small" disabled={busy} onClick={() => onDecide(approval, false)}>
            {tr('拒绝', 'Deny')}
          </Button>
          <Button
            ref={keepFree}
            size="small"
            kind="primary"
            disabled={busy}
            onClick={() => onDecide(approval, true)}
          >
            {tr('同意')}
          </Button>
        </span>
      )}
    </div>
  )
}
