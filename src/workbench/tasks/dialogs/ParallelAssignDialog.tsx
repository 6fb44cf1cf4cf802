/*
 * Edits the set of people who work on one task side by side and writes it as a single assign
 * operation. The choice starts from the assignees of the task's legs and is then kept locally,
 * while the task itself may go on changing underneath. On each render the local choice is
 * reconciled with the present: those who left the group drop out, and those who are done are put
 * back in. The result is what the chips show, what the button counts and what is saved.
 */
import { useState } from 'react'
import { sameJson } from '#shared/sameJson.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../../people/People.ts'
import type { ParticipantRef } from '../../records/fields.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { taskText } from '../parts/taskText.ts'
import { tasksOf } from '../Tasks.ts'
import { taskLegs } from '../taskLegs.ts'
import styles from './dialogs.module.css'
import { includesMember, MemberChips, stillMembers, toggleMember } from './MemberChips.tsx'

interface Props {
  workbench: Workbench
  /** As it is now. */
  task: WorkbenchTask
  close: Close
}

/**
 * In the order of the legs, which becomes the order of the initial choice.
 */
const assigneesOf = (task: WorkbenchTask) => taskLegs(task).map(({ assignee }) => assignee)

/** Asks who is to do a task, be it one or several side by side, and has it given to them. */
export function ParallelAssignDialog({ workbench, task, close }: Props) {
  const tr = useWorkbenchTr()
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  // Keeps the task as it was when the dialog opened; useState ignores later values. Opened at
  // revision 7, with a change to the text making it 8, saving sends 8, as the assignees are still
  // the same. Had the assignees changed, it sends 7.
  const [seen] = useState(task)
  // Later changes of the task don't reach this list, so what the user has ticked isn't overwritten
  // during editing.
  const [chosen, setChosen] = useState<readonly ParticipantRef[]>(() => assigneesOf(task))
  const legs = taskLegs(task)
  // Undefined for somebody who has no part in the task yet; isDone and noteOf both allow for that.
  const legOf = (member: ParticipantRef) => legs.find(({ assignee }) => includesMember([assignee], member))
  const isDone = (member: ParticipantRef) => legOf(member)?.done === true
  // Whoever has finished their part stays with it.
  const wanted = stillMembers(chosen, members)
  // Covers those the local choice lacks: somebody who finished and then left the group, whom
  // stillMembers has just removed, or who was unticked before finishing. With A wanted and B done,
  // the selection is [A, B]. Leaving B out would take a finished part away from the task.
  const finished = assigneesOf(task).filter((member) => isDone(member) && !includesMember(wanted, member))
  const selected = [...wanted, ...finished]

  // Being done outranks any state of the work. The empty string for other states and for people
  // without a leg makes the chip show no note.
  const noteOf = (member: ParticipantRef) => {
    const leg = legOf(member)
    if (leg?.done) return tr('已完成', 'Done')
    if (leg?.work?.state === 'running') return tr('执行中', 'Running')
    return leg?.work?.state === 'failed' || leg?.work?.state === 'denied' ? tr('待重试') : ''
  }
  const save = () => {
    close()
    // What somebody else has changed in between mustn't be undone unseen: the relay then refuses it.
    const { id, revision } = sameJson(assigneesOf(seen), assigneesOf(task)) ? task : seen
    // The first of the selection doubles as the single assignee. An empty selection sends null and
    // an empty list, which is the case the button labels as clearing.
    const assignee = selected[0] ?? null
    void tasksOf(workbench).writeTaskOp({ op: 'assign', id, revision, assignee, assignees: selected })
  }
  return (
    <Sheet
      title={tr('多人协同指派')}
      close={close}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button kind="primary" size="tall" disabled={isBusy} onClick={save}>
            {selected.length > 0
              ? fillPlaceholders(tr('保存指派（{n}人）'), { n: selected.length })
              : tr('清空指派')}
          </Button>
        </>
      }
    >
      <div className={styles.preview}>{taskText(task, tr)}</div>
      <h3 className={styles.heading}>{tr('选择 1 位或多位成员并行执行')}</h3>
      <MemberChips
        workbench={workbench}
        label={tr('选择 1 位或多位成员并行执行')}
        members={members}
        isChosen={(member) => includesMember(selected, member)}
        isFixed={isDone}
        noteOf={noteOf}
        onToggle={(member) => setChosen(toggleMember(chosen, member))}
      />
      <p className={styles.hint}>{tr('新增成员只派新单，不打断正在干活的同事；取消勾选只停掉对应成员')}</p>
    </Sheet>
  )
}
