/*
 * Draws the sheet over the stage, with one tab for tasks and one for results. Which of them shows
 * is kept in the Navigation store, not here: `Drawer` reads the name and draws nothing while there
 * is none. Clicks on tabs, backdrop and close button go back to that store through `toggleDrawer`,
 * and its new view redraws the sheet.
 */
import { useRef } from 'react'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { dispatchBack } from '#ui/layers/back.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useStore } from '#ui/useStore.ts'
import { resultEditingOf } from '../results/editing/ResultEditing.ts'
import { resultsOf } from '../results/Results.ts'
import { ResultsPanel } from '../results/ResultsPanel.tsx'
import { liveTasksOf } from '../stage/liveTasks.ts'
import { TaskPanel } from '../tasks/TaskPanel.tsx'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import styles from './Drawer.module.css'
import { type DrawerName, navigationOf } from './Navigation.ts'

/** The tasks or the results, over the stage. */
export function Drawer({ workbench }: { workbench: Workbench }) {
  const navigation = navigationOf(workbench)
  const drawer = useStore(navigation, (view) => view.drawer)
  // Toggling the name that is already open sets it to undefined, so this closes: with 'results'
  // open, `toggleDrawer('results')` leaves no drawer.
  const close = () => drawer && navigation.toggleDrawer(drawer)
  // Has to stay below the hook above, since React needs the same hooks on each render.
  if (!drawer) return null
  return (
    <>
      <button
        type="button"
        className={styles.backdrop}
        aria-hidden="true"
        tabIndex={-1}
        data-preserve-page-chrome
        onClick={close}
      />
      <OpenDrawer workbench={workbench} drawer={drawer} close={close} />
    </>
  )
}

/**
 * A component of its own, so that the dialog hook and the counts begin when a drawer opens and end
 * when it closes.
 */
function OpenDrawer({
  workbench,
  drawer,
  close,
}: {
  workbench: Workbench
  drawer: DrawerName
  close: () => void
}) {
  const tr = useWorkbenchTr()
  const panel = useRef<HTMLDivElement>(null)
  const navigation = navigationOf(workbench)
  const tasks = useStore(liveTasksOf(workbench), (view) => view.openCount)
  const results = useStore(resultsOf(workbench), (view) => view.results.length)
  const isSearching = useStore(resultsOf(workbench), (view) => view.isSearching)
  useDialog(panel, close, { kind: 'sheet', leavesBack: true, onEscape: dispatchBack })
  // A click on the selected tab must do nothing, because toggling its name would close the drawer.
  // Comparing `count > 0` keeps React from drawing a bare 0.
  const tab = (name: DrawerName, label: string, count: number) => (
    <button
      type="button"
      role="tab"
      aria-selected={drawer === name}
      className={styles.tab}
      onClick={() => drawer !== name && navigation.toggleDrawer(name)}
    >
      {label}
      {count > 0 && <small>{count}</small>}
    </button>
  )
  return (
    <div ref={panel} role="dialog" aria-label={tr('工作台面板切换')} tabIndex={-1} className={styles.drawer}>
      <div className={styles.grabber} />
      <header className={styles.head}>
        <div role="tablist" aria-label={tr('工作台面板切换')} className={styles.tabs}>
          {tab('tasks', tr('任务'), tasks)}
          {tab('results', tr('成果'), results)}
        </div>
        {drawer === 'results' && (
          <>
            <IconButton
              icon="search"
              label={tr('搜索成果')}
              aria-pressed={isSearching}
              onClick={resultsOf(workbench).toggleSearch}
            />
            <IconButton icon="plus" label={tr('新建成果')} onClick={resultEditingOf(workbench).create} />
          </>
        )}
        <IconButton icon="close" label={tr('关闭')} onClick={close} />
      </header>
      <div className={styles.body}>
        {drawer === 'results' ? <ResultsPanel workbench={workbench} /> : <TaskPanel workbench={workbench} />}
      </div>
    </div>
  )
}
