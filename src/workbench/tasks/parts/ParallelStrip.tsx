/*
 * Shows who works on a shared task and the state of each part, with a button to try a failed part
 * again. Names come from the group's members and states from `useTaskDisplay`, so the strip
 * follows both stores. A retry is an ordinary `assign` order through `tasksOf`, whose `isBusy`
 * disables the buttons while something is being written.
 */
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import { ParticipantAvatar } from '../../people/ParticipantAvatar.tsx'
import { peopleOf } from '../../people/People.ts'
import { Pulse } from '../../people/Pulse.tsx'
import type { TaskLeg, WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { stillMembers } from '../dialogs/MemberChips.tsx'
import { tasksOf } from '../Tasks.ts'
import { hasFailed } from '../taskLegs.ts'
import styles from './ParallelStrip.module.css'
import { useTaskDisplay } from './useTask.ts'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
  /** Parts that failed can be given out again. */
  canRetry?: boolean
}

/** Those who do a task side by side, and how far each of them is. Nothing for a task that one does alone. */
export function ParallelStrip({ workbench, task, canRetry = false }: Props) {
  const tr = useWorkbenchTr()
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  const { isMulti, legs, legStateInfo } = useTaskDisplay(workbench, task)
  // Stands below the hooks, which have to run in the same order on each drawing, also when nothing
  // is shown.
  if (!isMulti) return null
  // Nothing can be given to whoever has left the group: the relay would refuse it all.
  const isHere = ({ assignee }: TaskLeg) => stillMembers([assignee], members).length > 0
  // The order names everybody who is to have the task, not just the one whose button was pressed.
  // With lin done, mia failed and a third who failed and has left, it sends lin and mia. Finished
  // parts stay in it whoever did them, and running ones as long as their people are here. The
  // buttons of several failed parts therefore send the same order.
  const retry = () => {
    const { id, revision } = task
    const assignees = legs.filter((leg) => leg.done || isHere(leg)).map(({ assignee }) => assignee)
    void tasksOf(workbench).writeTaskOp({
      op: 'assign',
      id,
      revision,
      assignee: assignees[0] ?? null,
      assignees,
    })
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form field stands in it
    <div role="group" aria-label={tr('并行执行成员')} className={styles.legs}>
      {legs.map((leg) => {
        const { assignee } = leg
        // Somebody who has left is no longer among the members, so a general word takes the place
        // of the name.
        const name = findRosterMember(members, assignee)?.name ?? tr('成员')
        const { key, label } = legStateInfo(leg)
        return (
          <span key={`${assignee.kind}:${assignee.id}`} className={styles.leg} data-state={key}>
            <ParticipantAvatar workbench={workbench} participant={assignee} members={members} size="xs" />
            <span className={styles.name}>{name}</span>
            <small>
              {key === 'running' && <Pulse />}
              {key === 'done' && <Icon name="check" size={14} />}
              {label}
            </small>
            {canRetry && !task.done && hasFailed(leg) && isHere(leg) && (
              <Button
                kind="text"
                size="small"
                disabled={isBusy}
                aria-label={fillPlaceholders(tr('重试 {name}'), { name })}
                onClick={retry}
              >
                {tr('重试')}
              </Button>
            )}
          </span>
        )
      })}
    </div>
  )
}
