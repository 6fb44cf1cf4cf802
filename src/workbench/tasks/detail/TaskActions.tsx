/*
 * Offers what can be done with a task: decide on waiting parts, assign it to one or several, take
 * it back, or delete it. The buttons follow from the task's legs, the parts given to its
 * assignees, and from whether it is done. Dialogs open through `useOver` handles and are drawn by
 * `Opened`, while decisions and assignments are written through the tasks store. Its `isBusy`
 * disables the buttons, so that one write ends before another begins.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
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
import { useFinishedQuestion } from '../parts/useFinishedQuestion.ts'
import { useTaskDisplay } from '../parts/useTask.ts'
import { tasksOf } from '../Tasks.ts'
import { hasFailed, taskLegs } from '../taskLegs.ts'
import styles from './TaskActions.module.css'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
}

/** What can be done about a task. */
export function TaskActions({ workbench, task }: Props) {
  const tr = useWorkbenchTr()
  const tasks = tasksOf(workbench)
  const isBusy = useStore(tasks, (view) => view.isBusy)
  // A view that has a source offers no deletion, and `useBatchCount` gives up its own counting
  // there.
  const isFromResult = useStore(navigationOf(workbench), (view) => view.source !== undefined)
  const hasOthers = useStore(peopleOf(workbench), ({ members }) => members.length > 1)
  const { awaitingLegs } = useTaskDisplay(workbench, task)
  const assigning = useOver()
  const assigningSeveral = useOver()
  const deleting = useOver()
  const mayLoseFinished = useFinishedQuestion(workbench)
  const { done, id, revision } = task
  const legs = taskLegs(task)
  const isTaken = legs.length > 0
  // `every` is true for an empty list, so `isTaken` has to be checked too; otherwise an unassigned
  // task would count as failed.
  const haveAllFailed = isTaken && legs.every(hasFailed)
  // With two legs of which one has failed, the task can be taken back but not assigned. Once both
  // have failed, it can be assigned anew as well, without being taken back first.
  const canAssign = !done && (!isTaken || haveAllFailed)
  // Somebody else has given it away: when they take it back, nobody is asked anew.
  useEffect(() => {
    if (!canAssign) assigning.clear()
  }, [canAssign, assigning])

  const assign = (assignee: ParticipantRef) =>
    void tasks.writeTaskOp({ op: 'assign', id, revision, assignee })
  // The question comes before the write, and a refusal leaves the assignment as it is. The
  // operation empties both the single assignee and the list, so it serves tasks with one leg or
  // several.
  const unassign = async () => {
    if (await mayLoseFinished([task], tr('取消指派')))
      await tasks.writeTaskOp({ op: 'assign', id, revision, assignee: null, assignees: [] })
  }
  // A leg in `awaitingLegs` is taken to have `work`: its id is the key here, and `LegDecision`
  // reads it without a check. A task that is done shows no decisions, even if legs still wait.
  return (
    <>
      {!done &&
        awaitingLegs.map((leg) => (
          <LegDecision key={leg.work!.id} workbench={workbench} task={task} leg={leg} isBusy={isBusy} />
        ))}
      <div className={styles.actions}>
        {canAssign && (
          <Button disabled={isBusy} onClick={() => assigning.open(true)}>
            {haveAllFailed ? tr('重新指派') : tr('指派')}
          </Button>
        )}
        {canAssign && hasOthers && (
          <Button disabled={isBusy} onClick={() => assigningSeveral.open(true)}>
            {tr('多人协同')}
          </Button>
        )}
        {!done && isTaken && (
          <Button ref={ignoreEarlyTaps} disabled={isBusy} onClick={() => void unassign()}>
            {tr('取消指派')}
          </Button>
        )}
        {!isFromResult && (
          <span className={styles.delete}>
            <Button wide disabled={isBusy} onClick={() => deleting.open(true)}>
              {tr('删除')}
            </Button>
          </span>
        )}
      </div>
      <Opened over={assigning}>
        {(_, close) => <AssigneePicker workbench={workbench} onPick={assign} close={close} />}
      </Opened>
      <Opened over={assigningSeveral}>
        {(_, close) => <ParallelAssignDialog workbench={workbench} task={task} close={close} />}
      </Opened>
      <Opened over={deleting}>
        {(_, close) => <DeleteTaskDialog workbench={workbench} task={task} close={close} />}
      </Opened>
    </>
  )
}

interface PickerProps {
  workbench: Workbench
  onPick: (assignee: ParticipantRef) => void
  close: Close
}

function AssigneePicker({ workbench, onPick, close }: PickerProps) {
  const tr = useWorkbenchTr()
  // The user is among the choices, so a task can be assigned to oneself.
  const people = usePickerPeople(workbench, { includesSelf: true })
  const [query, setQuery] = useState('')
  return (
    <MemberPicker
      workbench={workbench}
      people={people}
      title={tr('指派给')}
      query={query}
      onQueryChange={setQuery}
      onPick={(assignee) => {
        // The picker closes before the write starts, so it is not left open while the answer is
        // pending.
        close()
        onPick(assignee)
      }}
      onClose={close}
    />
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
  // Hooks have to run on each render, so this one accepts a leg without a batch and gives
  // `undefined` for it.
  const count = useBatchCount(workbench, leg.work?.batch)
  // The name is added to the buttons when the task has more than one leg, to tell their rows
  // apart. With a single leg this is `false` and the label stays plain.
  const name = taskLegs(task).length > 1 && findRosterMember(members, leg.assignee)?.name
  const { batch, id: work } = leg.work!
  const label = (text: string) => (name ? `${text} ${name}` : text)
  // Without options the decision is for this work alone; `batch: true` asks for the whole batch to
  // be decided through it.
  const decide = (approve: boolean, options?: { batch: boolean }) =>
    void tasksOf(workbench).decide(task.id, work, approve, options)
  // The batch buttons need a batch of more than one task and a count that is above one or unknown.
  // For a batch of 5 with 3 waiting, the approval shows 3; with 1 waiting, the pair is hidden, as
  // the plain buttons already cover it. An unknown count keeps the buttons but leaves out the
  // number.
  return (
    <div ref={ignoreEarlyTaps} className={`${styles.actions} ${styles.decision}`}>
      <Button ref={keepFree} disabled={isBusy} onClick={() => decide(false)}>
        {label(tr('拒绝', 'Reject'))}
      </Button>
      <Button ref={keepFree} kind="primary" disabled={isBusy} onClick={() => decide(true)}>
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
  // Both stores are read before the first return, since hooks may not be skipped between renders.
  const { more, rows } = useStore(tasksOf(workbench).open)
  const isFromResult = useStore(navigationOf(workbench), (view) => view.source !== undefined)
  // A count that comes with the batch wins over counting here, and 0 is kept as a real count
  // because the test is for `undefined`.
  if (!batch || batch.awaitingCount !== undefined) return batch?.awaitingCount
  // With further rows still to load, or in a view that has a source, the open rows may not hold
  // the whole batch, and a number from them could be too low.
  if (isFromResult || more) return undefined
  // Legs are counted, not tasks: a task with two waiting legs in this batch adds 2. A leg counts
  // if it is not done, awaits approval and can be decided by this user, so the number matches what
  // the batch button can act on.
  return rows
    .flatMap(taskLegs)
    .filter(
      ({ done, work }) =>
        !done && work?.state === 'awaiting' && work.canDecide && work.batch?.id === batch.id,
    ).length
}
