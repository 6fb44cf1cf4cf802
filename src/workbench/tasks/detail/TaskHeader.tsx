/*
 * Draws the top of a task's page: the title with its status, the buttons for the discussion and
 * the search, and a sticky bar that sums the task up once its document has been scrolled past. It
 * holds no state of its own, since the open search lives in open.search and the rest arrives as
 * props. Toggling the search there brings in the search box and takes the sticky bar away, so the
 * two don't show together.
 */
import { Button } from '#ui/kit/Button.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { useStore } from '#ui/useStore.ts'
import { StickyContextBar } from '../../discussion/StickyContextBar.tsx'
import { Pulse } from '../../people/Pulse.tsx'
import type { WorkbenchTask } from '../../records/task.ts'
import page from '../../results/detail/ResultDetail.module.css'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { TaskDisplay } from '../taskDisplay.ts'
import type { OpenTask } from './OpenTask.ts'
import { SearchBox } from './SearchBox.tsx'
import styles from './TaskHeader.module.css'

interface Props {
  open: OpenTask
  task: WorkbenchTask
  display: TaskDisplay
  /** How much is said about it. */
  count: number
  /** The document lies above what is in sight. */
  docPassed: boolean
  onBack: () => void
  onTop: () => void
  /**
   * Reached only through the count button, which isn't drawn while count is 0.
   */
  onDiscussion: () => void
}

export function TaskHeader(props: Props) {
  const { count, display, docPassed, onBack, onDiscussion, onTop, open, task } = props
  const tr = useWorkbenchTr()
  const isSearching = useStore(open.search, ({ isOpen }) => isOpen)
  const { liveAiSavers, status } = display
  // Any entry in liveAiSavers makes the task look live, whatever its status key is. With another
  // key and one such entry, the pulse shows and data-state is 'running', yet the words are still
  // status.label.
  const isLive = status.key === 'running' || liveAiSavers.length > 0
  return (
    <PageHeader
      title={
        <span className={page.title}>
          {tr('任务详情')}
          <span className={styles.status} data-state={isLive ? 'running' : status.key}>
            {isLive && <Pulse />}
            {status.label}
          </span>
        </span>
      }
      onBack={onBack}
    >
      <div className={page.strip}>
        <Strip>
          {count > 0 && (
            <Button
              size="pill"
              icon="quote"
              aria-label={`${tr('跳到讨论')} ${count}`}
              title={tr('跳到讨论')}
              onClick={onDiscussion}
            >
              {count}
            </Button>
          )}
          <Button size="pill" icon="search" aria-expanded={isSearching} onClick={open.search.toggle}>
            {tr('搜索讨论')}
          </Button>
        </Strip>
      </div>
      {isSearching && <SearchBox open={open} task={task} />}
      <StickyContextBar
        visible={docPassed && !isSearching}
        summary={redactUrls(task.text).replace(/\s+/g, ' ').trim() || tr('图片任务')}
        badge={status.label}
        onBackToTop={onTop}
      />
    </PageHeader>
  )
}
