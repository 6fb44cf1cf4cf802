/*
 * Shows one piece of work that an AI colleague does for a task, as a card with avatar, state and
 * buttons. The approval supplies two separate facts: `workState` drives the look and whether the
 * work can be stopped, while `status` with `canDecide` opens the choice to approve or reject. Both
 * kinds of button go through the tasks store, whose `isBusy` disables them while it is set.
 */
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { ParticipantAvatar } from '../../people/ParticipantAvatar.tsx'
import { peopleOf } from '../../people/People.ts'
import { Pulse } from '../../people/Pulse.tsx'
import type { WorkApproval } from '../../records/comment.ts'
import { type TaskWorkState, taskWorkStates, type WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { tasksOf } from '../Tasks.ts'
import { taskWorkStateLabels } from '../taskDisplay.ts'
import styles from './FollowupCard.module.css'
import { displayName } from './searchMatches.ts'

/**
 * A state without an entry gets no icon; `running` shows a pulse in its place.
 */
const icons: Partial<Record<TaskWorkState, IconName>> = {
  done: 'check',
  awaiting: 'hourglass',
  pending: 'hourglass',
  denied: 'close',
  failed: 'close',
}

const canBeStopped = (state: TaskWorkState) =>
  state === 'pending' || state === 'running' || state === 'awaiting'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
  approval: WorkApproval
}

/** Work that a note has started: how it stands, and what can be decided about it. */
export function FollowupCard({ workbench, task, approval }: Props) {
  const tr = useWorkbenchTr()
  const tasks = tasksOf(workbench)
  const isBusy = useStore(tasks, (view) => view.isBusy)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const { canDecide, colleagueId, status, taskId: workId, waitingForReply, workState } = approval
  // `workState` is checked against the known list, and a value outside it renders no card, since
  // there would be no label for it. The return has to stay below the hooks, which React needs to
  // run in the same order on each render.
  const known = taskWorkStates.find((state) => state === workState)
  if (!known) return null
  const colleague = { kind: 'ai', id: colleagueId } as const
  // Waiting for a reply overrides the look alone. Work that is `running` with `waitingForReply`
  // shows the hourglass and no pulse, yet `canBeStopped` still gets `running`, so it can be
  // cancelled.
  const state = waitingForReply ? 'awaiting' : known
  const label = waitingForReply
    ? tr('待回复', 'Awaiting reply')
    : state === 'done'
      ? tr('已完成', 'Completed')
      : tr(...taskWorkStateLabels[state])
  const icon = icons[state]
  const { id, revision } = task
  const decide = (approve: boolean) => void tasks.decide(id, workId, approve)
  // Cancelling is a write on the task and so carries its revision; a decision names just the task
  // and the work.
  const stop = () => void tasks.writeTaskOp({ op: 'cancel_work', id, revision, workId })
  // The two keys make React build a new span when the choice changes from deciding to stopping, so
  // `ignoreEarlyTaps` is attached afresh to the new buttons.
  return (
    <div className={styles.card} data-state={state}>
      <ParticipantAvatar workbench={workbench} participant={colleague} members={members} size="xs" />
      <span className={styles.state}>
        {state === 'running' && <Pulse />}
        {icon && <Icon name={icon} size={14} full />}
        <span>{`${displayName(members, colleague) ?? tr('原同事')} · ${label}`}</span>
      </span>
      {status === 'awaiting' && canDecide ? (
        <span key="decide" ref={ignoreEarlyTaps} className={styles.choice}>
          <Button ref={keepFree} size="small" disabled={isBusy} onClick={() => decide(false)}>
            {tr('拒绝', 'Reject')}
          </Button>
          <Button ref={keepFree} size="small" kind="primary" disabled={isBusy} onClick={() => decide(true)}>
            {tr('批准')}
          </Button>
        </span>
      ) : (
        canBeStopped(known) && (
          <span key="stop" ref={ignoreEarlyTaps} className={styles.choice}>
            <Button size="small" disabled={isBusy} onClick={stop}>
              {tr('取消协同')}
            </Button>
          </span>
        )
      )}
    </div>
  )
}
