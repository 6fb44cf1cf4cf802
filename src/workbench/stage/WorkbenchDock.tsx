/*
 * Renders two buttons that toggle the task and result drawers, each with a count and a pulse while
 * something of its type is being worked on. Counts come from the task and result stores, the pulse
 * from the live stage, and which button is pressed from navigation. The buttons change nothing but
 * navigation.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { Pulse } from '../people/Pulse.tsx'
import { resultsOf } from '../results/Results.ts'
import { type DrawerName, navigationOf } from '../screen/Navigation.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { liveStageOf } from './LiveCards.ts'
import type { LiveStageItem } from './liveStageItems.ts'
import { liveTasksOf } from './liveTasks.ts'
import styles from './WorkbenchDock.module.css'

/**
 * The count can't answer this: it takes in items nobody works on, so a button may show 5 and no
 * pulse.
 */
const has = (items: readonly LiveStageItem[], type: LiveStageItem['entityType']) =>
  items.some(({ entityType }) => entityType === type)

/** Opens the tasks and the results beside the stage. In one column it gives way to what is open. */
export function WorkbenchDock({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const wide = useWideLayout()
  const { drawer, result, task } = useStore(navigationOf(workbench))
  // In a wide layout the dock stays beside an open task or result. Otherwise it is hidden by
  // attribute, not unmounted, so its subscriptions go on.
  const isCovered = !wide && (result ?? task) !== undefined
  const tasks = useStore(liveTasksOf(workbench), (view) => view.openCount)
  const results = useStore(resultsOf(workbench), (view) => view.count)
  const { current } = useStore(liveStageOf(workbench))
  // A plain function, not a component, so it can use the hooks' values from above but must not
  // call hooks itself. The count joins the accessible name, as aria-label replaces the button's
  // content for screen readers: a label "Tasks" with 3 reads "Tasks 3", and with 0 just "Tasks".
  const toggle = (
    name: DrawerName,
    icon: IconName,
    label: string,
    hint: string,
    count: number,
    live: boolean,
  ) => (
    <button
      type="button"
      aria-label={count > 0 ? `${label} ${count}` : label}
      aria-pressed={drawer === name}
      title={hint}
      onClick={() => navigationOf(workbench).toggleDrawer(name)}
    >
      <Icon name={icon} size={wide ? 18 : 16} full />
      <span>{tr(name === 'tasks' ? '任务' : '成果')}</span>
      {count > 0 && <small>{count}</small>}
      {live && <Pulse />}
    </button>
  )
  return (
    <nav
      className={styles.dock}
      data-wide={wide || undefined}
      aria-label={tr('工作台侧边面板')}
      hidden={isCovered}
    >
      {toggle(
        'tasks',
        'todo',
        tr('任务', 'Tasks panel'),
        tr('任务（向左弹出浮层）'),
        tasks,
        has(current, 'task'),
      )}
      {toggle(
        'results',
        'file',
        tr('成果', 'Results panel'),
        tr('成果（向左弹出浮层）'),
        results,
        has(current, 'result'),
      )}
    </nav>
  )
}
