/*
 * Renders one task as a row whose press means different things depending on the state of the batch
 * choice. Outside a choice, a press opens the task or, if it is open already, goes back to the
 * live view; during one, it toggles the task. Holding a finger on a batchable row begins a choice
 * with that task. Which task is open and which are chosen is read from shared stores, so the rows
 * stay in step without knowing of each other.
 */
import { type PointerEvent, useEffect, useState } from 'react'
import { LongPress } from '#ui/gestures/LongPress.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { batchHandOverOf } from '../BatchHandOver.ts'
import { DeliveredResults } from '../parts/DeliveredResults.tsx'
import { FoldableTaskSummary } from '../parts/FoldableTaskSummary.tsx'
import { ParallelStrip } from '../parts/ParallelStrip.tsx'
import { taskText } from '../parts/taskText.ts'
import { useTaskDisplay } from '../parts/useTask.ts'
import { isBatchable } from '../taskLegs.ts'
import { TaskFacts } from './TaskFacts.tsx'
import styles from './TaskRow.module.css'

/**
 * How long a finger has to stay, in milliseconds, and how far it may stray meanwhile, in pixels.
 */
const longPressMs = 480
const slopPx = 8

interface Props {
  workbench: Workbench
  task: WorkbenchTask
}

/** A task in a list: opens it, or chooses it while several are being chosen. The members' beams find it by its attributes. */
export function TaskRow({ workbench, task }: Props) {
  const tr = useWorkbenchTr()
  const navigation = navigationOf(workbench)
  const batch = batchHandOverOf(workbench)
  const { id } = task
  // While a result is being shown, the row of its task doesn't count as open.
  const isOpen = useStore(navigation, (view) => view.task === id && !view.result)
  // Finished tasks take no part in a choice: their rows go on opening as usual while it lasts.
  const isChoosing = useStore(batch, (view) => view.isOn && !task.done)
  // Counted from 1 in the order of the selection. A task that isn't in it has index -1 and so
  // place 0, which leaves the mark blank and the checkbox unchecked.
  const place = useStore(batch, (view) => view.selected.indexOf(id) + 1)
  const display = useTaskDisplay(workbench, task)
  // The savers are joined into one attribute value. Without any, the join gives an empty string,
  // which is turned into undefined so that the attribute is absent.
  const { liveAiSavers, status } = display
  const canChoose = isBatchable(task)
  // Disabled once a choice is on, so that holding a second row doesn't start it anew.
  const longPress = useTouchHeld(() => batch.start(id), canChoose && !isChoosing)
  // During a choice the open task looks like the others, with its strip and results visible, since
  // a press no longer folds it.
  const isShown = isOpen && !isChoosing

  const press = () => {
    if (isChoosing) batch.toggle(task)
    else if (isOpen) navigation.backToLive()
    else navigation.openTask(id)
  }
  // In a choice the button acts as a checkbox, disabled for tasks that can't be batched. Otherwise
  // it announces whether the task is unfolded.
  const role = isChoosing
    ? ({ role: 'checkbox', 'aria-checked': place > 0, disabled: !canChoose } as const)
    : { 'aria-expanded': isShown }
  return (
    <article
      className={styles.row}
      data-card-id={`task:${id}`}
      data-live-savers={liveAiSavers.join() || undefined}
      data-state={status.key}
      data-open={isShown || undefined}
    >
      <FoldableTaskSummary
        taskText={taskText(task, tr)}
        buttonProps={{ ...longPress, ...role, onClick: press }}
        leading={isChoosing && <ChoiceMark place={place} />}
        trailing={
          !isChoosing && (
            <span className={styles.chevron}>
              <Icon name="chevronRight" size={16} />
            </span>
          )
        }
        footer={<TaskFacts workbench={workbench} task={task} display={display} />}
      />
      {!isShown && (
        <>
          <ParallelStrip workbench={workbench} task={task} />
          <DeliveredResults workbench={workbench} task={task} />
        </>
      )}
    </article>
  )
}

/** The place of a task in the choice. */
const ChoiceMark = ({ place }: { place: number }) => (
  <span className={styles.mark} data-chosen={place > 0 || undefined}>
    {place || null}
  </span>
)

/** For a finger that stays; a mouse has its buttons. */
function useTouchHeld(onHeld: () => void, enabled: boolean) {
  // One instance for the life of the row, made on the first render; a new one each time would lose
  // a press under way when the row renders again.
  const [press] = useState(() => new LongPress(longPressMs, slopPx))
  // Hands cancel to React as the cleanup, so a press still being timed can't fire after the row is
  // gone.
  useEffect(() => press.cancel, [press])
  return {
    onPointerDown(event: PointerEvent) {
      // Comes before the check, so that any new pointer ends an earlier press, even one that
      // begins none itself.
      press.cancel()
      if (enabled && event.pointerType === 'touch') press.begin(event, onHeld)
    },
    onPointerMove: press.move,
    onPointerUp: press.end,
    onPointerCancel: press.cancel,
    // Holding a finger can also bring up the browser's context menu. It is held back once the long
    // press has fired, and otherwise left alone.
    onContextMenu(event: { preventDefault: () => void }) {
      if (press.hasFired) event.preventDefault()
    },
  }
}
