/*
 * Draws the task side of a workbench: the box for a new task, a line for trouble, three tabs, and
 * the list that belongs to the chosen one. It keeps no state of its own. The tab comes from
 * navigation, the rows and the error from the tasks store, and the live work from what that store
 * tells the stage, so a change in one of them draws the panel anew.
 */
import { Segments } from '#ui/kit/Segments.tsx'
import { Opened } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { Pulse } from '../people/Pulse.tsx'
import { navigationOf, type TaskTab } from '../screen/Navigation.ts'
import { liveTasksOf } from '../stage/liveTasks.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { batchHandOverOf } from './BatchHandOver.ts'
import { BatchDelegateDialog } from './dialogs/BatchDelegateDialog.tsx'
import { BatchBar } from './list/BatchBar.tsx'
import { CompletedTasks } from './list/CompletedTasks.tsx'
import { NewTaskBox } from './list/NewTaskBox.tsx'
import { RunningTasks, TodoTasks } from './list/OpenTasks.tsx'
import { taskArea } from './list/useNearEnd.ts'
import styles from './TaskPanel.module.css'
import { tasksOf } from './Tasks.ts'

/** The tasks of a space: to write them down, to hand them over, to open them. */
export function TaskPanel({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const navigation = navigationOf(workbench)
  const tab = useStore(navigation, (view) => view.tab)
  const tasks = tasksOf(workbench)
  const batch = batchHandOverOf(workbench)
  const error = useStore(tasks, (view) => view.error)
  const isChoosing = useStore(batch, (view) => view.isOn)
  const open = useStore(tasks.open, (view) => view.rows)
  const isSearching = useStore(tasks.done, (view) => view.filter !== '')
  // Read whole, since the label needs both fields: 20 rows with more to come give "20+".
  const done = useStore(tasks.done.list)
  const live = useStore(liveTasksOf(workbench), (view) => view.liveTasks)
  const running = new Set(live.map(({ task }) => task.id))
  // Counted by id, not by subtracting sizes, for live work may belong to a task that is already
  // done. With 5 open rows and 3 live tasks, one of them done, 3 are left to do, not 2.
  const todo = open.filter(({ id }) => !running.has(id)).length

  const show = (next: TaskTab) => {
    navigation.showTab(next)
    // The batch bar is drawn under whichever tab is shown, so a choice left on would follow the
    // user out of the to-do list.
    if (next !== 'todo') batch.end()
    if (next === 'done') tasks.done.open()
  }
  // Counts of zero turn into false or null, because React would draw a bare 0.
  return (
    <div className={styles.panel}>
      <div className={styles.scroller} {...taskArea}>
        <NewTaskBox workbench={workbench} />
        {error && !isChoosing && (
          <p role="alert" className={styles.trouble}>
            {error}
          </p>
        )}
        <div className={styles.tabs}>
          <Segments
            label={tr('任务状态分组')}
            value={tab}
            onChange={show}
            options={[
              {
                value: 'running',
                label: tr('进行中', 'Running'),
                note: running.size > 0 && (
                  <>
                    {running.size}
                    <Pulse />
                  </>
                ),
              },
              { value: 'todo', label: tr('待办'), note: todo || null },
              {
                value: 'done',
                label: tr('已完成', 'Completed'),
                note: !isSearching && done.rows.length > 0 && `${done.rows.length}${done.more ? '+' : ''}`,
              },
            ]}
          />
        </div>
        {tab === 'running' && <RunningTasks workbench={workbench} />}
        {tab === 'todo' && <TodoTasks workbench={workbench} />}
        {tab === 'done' && <CompletedTasks workbench={workbench} />}
      </div>
      {isChoosing && <BatchBar workbench={workbench} />}
      <Opened over={batch.asking}>
        {(_, close) => <BatchDelegateDialog workbench={workbench} close={close} />}
      </Opened>
    </div>
  )
}
