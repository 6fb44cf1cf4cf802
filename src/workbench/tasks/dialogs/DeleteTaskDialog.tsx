/*
 * Confirms the deletion of one task and then sends it through the workbench's task store. The
 * sheet shows the task's text and a warning that depends on whether work on it is still pending;
 * that check changes the wording alone, not what is sent. While the store is busy, both buttons
 * are disabled.
 */
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { taskText } from '../parts/taskText.ts'
import { tasksOf } from '../Tasks.ts'
import { hasPendingWork } from '../taskLegs.ts'
import styles from './dialogs.module.css'

interface Props {
  workbench: Workbench
  /** As it is now. */
  task: WorkbenchTask
  close: Close
}

/** Asks whether a task is to be deleted, and has it done. */
export function DeleteTaskDialog({ workbench, task, close }: Props) {
  const tr = useWorkbenchTr()
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  // The sheet goes first, so the outcome arrives after it is gone. The page of the task is left
  // after a truthy answer from writeTaskOp; if the delete is turned down, the task stays open
  // where it was. The revision sent along is that of the task as last rendered.
  const remove = async () => {
    close()
    const { id, revision } = task
    if (await tasksOf(workbench).writeTaskOp({ op: 'delete', id, revision }))
      navigationOf(workbench).closeTask(id)
  }
  return (
    <Sheet
      title={tr('删除任务')}
      close={close}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button kind="danger" size="tall" disabled={isBusy} onClick={() => void remove()}>
            {tr('确认删除', 'Delete task')}
          </Button>
        </>
      }
    >
      <div className={styles.preview}>{taskText(task, tr)}</div>
      <p className={styles.hint}>
        {tr(
          hasPendingWork(task)
            ? '删除后将同时取消进行中或等待中的协同执行，且无法恢复；已发布到成果区的卡片不受影响。'
            : '删除后该任务及讨论记录将无法恢复；已发布到成果区的卡片不受影响。',
        )}
      </p>
    </Sheet>
  )
}
