import { useRef, useState } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { MemberPicker } from '../../discussion/MemberPicker.tsx'
import { usePickerPeople } from '../../discussion/usePickerPeople.ts'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import { peopleOf } from '../../people/People.ts'
import type { ParticipantRef } from '../../records/fields.ts'
import type { TaskBatch, TaskLeg, WorkbenchTask } from '../../records/task.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { DeleteTaskDialog } from '../dialogs/DeleteTaskDialog.tsx'
import { ParallelAssignDialog } from '../dialogs/ParallelAssignDialog.tsx'
import { useTaskDisplay } from '../parts/useTask.ts'
import { tasksOf } from '../Tasks.ts'
import { taskLegs } from '../taskLegs.ts'
import styles from './TaskActions.module.css'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
}

type Dialog = 'assign' | 'several' | 'delete'

const hasFailed = ({ done, work }: TaskLeg) => !done && (work?.state === 'failed' || work?.state === 'denied')

/** What can be done about a task. */
export function TaskActions({ workbench, task }: Props) {
  const tr = useWorkbenchTr()
  const tasks = tasksOf(workbench)
  const isBusy = useStore(tasks, (view) => view.isBusy)
  const isFromResult = useStore(navigationOf(workbench), (view) => view.source !== undefined)
  const people = usePickerPeople(workbench, { includesSelf: true })
  const { awaitingLegs } = useTaskDisplay(workbench, task)
  const [dialog, setDialog] = useState<Dialog>()
  const [query, setQuery] = useState('')
  const assignButton = useRef<HTMLButtonElement>(null)
  const { done, id, revision } = task
  const legs = taskLegs(task)
  const isTaken = legs.length > 0
  const haveAllFailed = isTaken && legs.every(hasFailed)
  const canAssign = !done && (!isTaken || haveAllFailed)

  const close = () => {
    setDialog(undefined)
    requestAnimationFrame(() => assignButton.current?.focus({ preventScroll: true }))
  }
  const assign = (assignee: ParticipantRef) => {
    close()
    void tasks.writeTaskOp({ op: 'assign', id, revision, assignee })
  }
  const unassign = () => void tasks.writeTaskOp({ op: 'assign', id, revision, assignee: null, assignees: [] })
  return (
    <>
      {!done &&
        awaitingLegs.map((leg) => (
          <LegDecision key={leg.work!.id} workbench={workbench} task={task} leg={leg} isBusy={isBusy} />
        ))}
      <div className={styles.actions}>
        {canAssign && (
          <Button
            ref={assignButton}
            disabled={isBusy}
            onClick={() => {
              setQuery('')
              setDialog('assign')
            }}
          >
            {haveAllFailed ? tr('重新指派') : tr('指派')}
          </Button>
        )}
        {canAssign && people.members.length > 1 && (
          <Button disabled={isBusy} onClick={() => setDialog('several')}>
            {tr('多人协同')}
          </Button>
        )}
        {!done && isTaken && (
          <Button ref={ignoreEarlyTaps} disabled={isBusy} onClick={unassign}>
            {tr('取消指派')}
          </Button>
        )}
        {!isFromResult && (
          <span className={styles.delete}>
            <Button wide disabled={isBusy} onClick={() => setDialog('delete')}>
              {tr('删除')}
            </Button>
          </span>
        )}
      </div>
      {dialog === 'assign' && (
        <MemberPicker
          workbench={workbench}
          people={people}
          title={tr('指派给')}
          query={query}
          onQueryChange={setQuery}
          onPick={assign}
          onClose={close}
        />
      )}
      {dialog === 'several' && <ParallelAssignDialog workbench={workbench} task={task} onClose={close} />}
      {dialog === 'delete' && <DeleteTaskDialog workbench={workbench} task={task} onClose={close} />}
    </>
  )
}

interface DecisionProps extends Props {
  leg: TaskLeg
  isBusy: boolean
}

/** Whether somebody may begin with their part, and with all that was handed over with it. */
function LegDecision({ workbench, task, leg, isBusy }: DecisionProps) {
  const tr = useWorkbenchTr()
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const count = useBatchCount(workbench, leg.work?.batch)
  const name = taskLegs(task).length > 1 && findRosterMember(members, leg.assignee)?.name
  const { batch, id: work } = leg.work!
  const label = (text: string) => (name ? `${text} ${name}` : text)
  const decide = (approve: boolean, options?: { batch: boolean }) =>
    void tasksOf(workbench).decide(task.id, work, approve, options)
  return (
    <div ref={ignoreEarlyTaps} className={`${styles.actions} ${styles.decision}`}>
      <Button disabled={isBusy} onClick={() => decide(false)}>
        {label(tr('拒绝', 'Reject'))}
      </Button>
      <Button kind="primary" disabled={isBusy} onClick={() => decide(true)}>
        {label(tr('批准'))}
      </Button>
      {batch && batch.total > 1 && (count === undefined || count > 1) && (
        <>
          <Button disabled={isBusy} onClick={() => decide(false, { batch: true })}>
            {tr('拒绝整批')}
          </Button>
          <Button disabled={isBusy} onClick={() => decide(true, { batch: true })}>
            {count === undefined ? tr('批准整批') : fillPlaceholders(tr('批准整批 ({c})'), { c: count })}
          </Button>
        </>
      )}
    </div>
  )
}

/** How many tasks of a batch wait for approval; nothing while not all of them are known. */
function useBatchCount(workbench: Workbench, batch: TaskBatch | undefined) {
  const { more, rows } = useStore(tasksOf(workbench).open)
  const isFromResult = useStore(navigationOf(workbench), (view) => view.source !== undefined)
  if (!batch || batch.awaitingCount !== undefined) return batch?.awaitingCount
  if (isFromResult || more) return undefined
  return rows
    .flatMap(taskLegs)
    .filter(
      ({ done, work }) =>
        !done && work?.state === 'awaiting' && work.canDecide && work.batch?.id === batch.id,
    ).length
}
