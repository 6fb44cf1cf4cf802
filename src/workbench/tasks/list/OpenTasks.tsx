/*
 * Splits the unfinished work of the group into tasks somebody is working on and tasks still
 * waiting, and lets several waiting ones be chosen at once. The two lists come from different
 * stores: the running ones from the live tasks, the waiting ones from the paged open list minus
 * whatever is live. A task therefore moves from one to the other as soon as the live tasks change,
 * without reloading the pages. The toolbar reads and drives the shared batch store, which the rows
 * and the bar below them follow.
 */
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { useStore } from '#ui/useStore.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { liveTasksOf } from '../../stage/liveTasks.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { batchHandOverOf, batchOf, mostChosen } from '../BatchHandOver.ts'
import { tasksOf } from '../Tasks.ts'
import { isBatchable } from '../taskLegs.ts'
import styles from './list.module.css'
import { TaskRow } from './TaskRow.tsx'

interface Props {
  workbench: Workbench
}

interface RowsProps extends Props {
  tasks: readonly WorkbenchTask[]
}

/**
 * Also used for the finished tasks, so a row has to cope with both kinds.
 */
export const TaskRows = ({ workbench, tasks }: RowsProps) =>
  tasks.map((task) => <TaskRow key={task.id} workbench={workbench} task={task} />)

/** The tasks on which somebody works; one that is done may be among them. */
export function RunningTasks({ workbench }: Props) {
  const tr = useWorkbenchTr()
  const live = useStore(liveTasksOf(workbench), (view) => view.liveTasks)
  if (live.length > 0) return <TaskRows workbench={workbench} tasks={live.map(({ task }) => task)} />
  return (
    <EmptyState
      scene="profile"
      text={`${tr('当前没有进行中的任务')}\n${tr('指派任务或在评论区 @ 成员后，任务会出现在这里并同步展示到主执行区。')}`}
    />
  )
}

/** The open tasks on which nobody works. */
export function TodoTasks({ workbench }: Props) {
  const tr = useWorkbenchTr()
  const { open } = tasksOf(workbench)
  const list = useStore(open)
  const live = useStore(liveTasksOf(workbench), (view) => view.liveTasks)
  // Compared by id, as the two stores needn't hold the same object. With 5 open tasks loaded and 2
  // of them live, 3 rows remain, and 3 is the count in the toolbar.
  const rows = list.rows.filter(({ id }) => !live.some(({ task }) => task.id === id))
  // While more pages are to come, Listed is given the unfiltered rows. Otherwise a first page of
  // nothing but live tasks would look like an empty list, though waiting tasks may follow on the
  // next page.
  const { isLoading, isNextMissing, more } = list
  return (
    <>
      {list.rows.length > 0 && <Toolbar workbench={workbench} open={list.rows} count={rows.length} />}
      <Listed
        list={{ ...list, rows: more ? list.rows : rows }}
        onRetry={() => void open.retry()}
        scene="profile"
        empty={
          <>
            {tr('暂无待办任务')}
            <br />
            {tr('在上方输入新任务即可立即委派给 AI 同事或 CLI 机器人。')}
          </>
        }
      >
        <TaskRows workbench={workbench} tasks={rows} />
        {more && !isNextMissing && (
          <div className={styles.more}>
            <Button busy={isLoading} onClick={() => void open.loadMore()}>
              {isLoading ? tr('加载中…') : tr('加载更多')}
            </Button>
          </div>
        )}
      </Listed>
    </>
  )
}

/**
 * Open holds all loaded rows, live ones included; count is the number left after taking those out.
 */
interface ToolbarProps extends Props {
  open: readonly WorkbenchTask[]
  count: number
}

/** Begins and ends the choice of several tasks. */
function Toolbar({ workbench, open, count }: ToolbarProps) {
  const tr = useWorkbenchTr()
  const batch = batchHandOverOf(workbench)
  const { isOn, selected } = useStore(batch)
  const isBusy = useStore(tasksOf(workbench), (view) => view.isBusy)
  if (!isOn) {
    // One batchable task is enough to begin. If there is none, the button is disabled and its
    // title says why.
    const canChoose = open.some(isBatchable)
    const hint = canChoose ? '多选任务一次性委派给一位 AI 同事' : '当前待办任务都在执行中'
    return (
      <div className={styles.toolbar}>
        <span>{fillPlaceholders(tr('{n} 项待办'), { n: count })}</span>
        <Button
          kind="text"
          size="small"
          title={tr(hint)}
          disabled={isBusy || !canChoose}
          onClick={() => batch.start()}
        >
          {tr('批量委派')}
        </Button>
      </div>
    )
  }
  // The same reckoning as in the bar below the list, over the same rows.
  const n = batchOf(selected, open).length
  // The upper bound of a choice from these rows. At 3 of 3 the button offers to clear, at 2 of 3
  // to choose all. The check for m above 0 keeps 0 of 0 from counting as everything chosen.
  const m = mostChosen(open)
  return (
    <div className={styles.toolbar}>
      <span role="status">{fillPlaceholders(tr('已选 {n}/{m} 项'), { n, m })}</span>
      <Button kind="text" size="small" disabled={isBusy} onClick={batch.toggleAll}>
        {m > 0 && n >= m ? tr('清空', 'Clear all') : tr('全选')}
      </Button>
      <Button kind="text" size="small" disabled={isBusy} onClick={batch.end}>
        {tr('取消')}
      </Button>
    </div>
  )
}
