/*
 * Shows how many tasks are in the batch and offers to cancel, clear or hand over. Choice and
 * selection live in the batch store, shared with the rows and the toolbar above the list, so the
 * bar holds no state itself. Its buttons are disabled while the task store is busy, and handing
 * over also needs at least one task.
 */
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { batchHandOverOf, batchOf } from '../BatchHandOver.ts'
import { tasksOf } from '../Tasks.ts'
import styles from './list.module.css'

/** Stands below the tasks while several of them are being chosen. Back ends that. */
export function BatchBar({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const tasks = tasksOf(workbench)
  const batch = batchHandOverOf(workbench)
  const { selected } = useStore(batch)
  // While the question of whom to hand over to is up, the bar keeps the error to itself, so it
  // doesn't appear behind that question.
  const isAsking = useStore(batch.asking, ({ now }) => now !== undefined)
  const { error, isBusy } = useStore(tasks)
  const open = useStore(tasks.open, (view) => view.rows)
  // Counted from the selection together with the loaded open tasks, by the same call as in the
  // toolbar, so the two can't show different numbers.
  const n = batchOf(selected, open).length
  useBackHandler(() => {
    batch.end()
    return true
  })
  return (
    <section aria-label={tr('批量委派操作栏')} className={styles.bar}>
      {error && !isAsking && (
        <p role="alert" className={styles.trouble}>
          {error}
        </p>
      )}
      <span className={styles.count}>
        {n > 0 ? fillPlaceholders(tr('已选 {n} 项'), { n }) : tr('点选任务加入批次')}
      </span>
      <Button kind="text" size="small" disabled={isBusy} onClick={batch.end}>
        {tr('取消')}
      </Button>
      {n > 0 && (
        <Button kind="text" size="small" disabled={isBusy} onClick={batch.clear}>
          {tr('清空')}
        </Button>
      )}
      <Button kind="primary" disabled={isBusy || n === 0} onClick={batch.ask}>
        {fillPlaceholders(tr('指定 AI 同事 ({n})'), { n })}
      </Button>
    </section>
  )
}
