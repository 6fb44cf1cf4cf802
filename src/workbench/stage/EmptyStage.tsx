/*
 * Fills the stage when it has no cards: a drawing, an explanation and a button for a new task. On
 * a wide layout the drawing is larger and two more buttons open the task and result drawers, each
 * with its count. Navigation does the opening; nothing is kept here.
 */
import { fillPlaceholders } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { resultsOf } from '../results/Results.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import styles from './EmptyStage.module.css'
import { liveTasksOf } from './liveTasks.ts'
import { OrbitArt } from './OrbitArt.tsx'

/** Nobody works on anything. */
export function EmptyStage({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const wide = useWideLayout()
  const { newTask } = navigationOf(workbench)
  return (
    <div className={styles.empty} role="status">
      <OrbitArt size={wide ? 224 : 184} />
      <h3>{tr('暂时没有执行中的任务或成果')}</h3>
      <p>
        {tr(
          '指派任务或在任务 / 成果评论区 @ AI 同事、CLI 机器人开始执行后，对应卡片会自动浮现到这里并建立实时连线。',
        )}
      </p>
      <div className={styles.actions}>
        <Button kind="primary" icon="plus" onClick={newTask}>
          {tr('记一项任务')}
        </Button>
        {wide && <Shortcuts workbench={workbench} />}
      </div>
    </div>
  )
}

/**
 * Kept apart from EmptyStage so that the two stores are subscribed to just while the buttons are
 * on screen; in a narrow layout this component isn't mounted.
 */
function Shortcuts({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const { toggleDrawer } = navigationOf(workbench)
  // Counts open tasks, not those being worked on, so it can be above zero although the stage is
  // empty.
  const tasks = useStore(liveTasksOf(workbench), (view) => view.openCount)
  const results = useStore(resultsOf(workbench), (view) => view.count)
  return (
    <>
      <Button onClick={() => toggleDrawer('tasks')}>
        {fillPlaceholders(tr('任务面板（{n}）'), { n: tasks })}
      </Button>
      <Button onClick={() => toggleDrawer('results')}>
        {fillPlaceholders(tr('成果面板（{n}）'), { n: results })}
      </Button>
    </>
  )
}
