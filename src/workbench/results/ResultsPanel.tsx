/*
 * Draws the list of results as a column: the search field while a search is open, the cards, and
 * below them whatever the state of the list calls for. All three parts read the one store that
 * `resultsOf` gives for the workbench, so they share rows, status and search without passing them
 * to each other. User actions go back to that store, and its next view redraws the parts.
 */
import { Button } from '#ui/kit/Button.tsx'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { ResultCards } from './cards/ResultCards.tsx'
import { nearArea } from './cards/useNearViewport.ts'
import { resultEditingOf } from './editing/ResultEditing.ts'
import { resultsOf } from './Results.ts'
import styles from './ResultsPanel.module.css'

interface Props {
  workbench: Workbench
}

/** All results of a space, and the search among them. */
export function ResultsPanel({ workbench }: Props) {
  const isSearching = useStore(resultsOf(workbench), (view) => view.isSearching)
  return (
    <div className={styles.panel} {...nearArea(240)}>
      {isSearching && <Search workbench={workbench} />}
      <ResultCards workbench={workbench} />
      <Below workbench={workbench} />
    </div>
  )
}

function Search({ workbench }: Props) {
  const tr = useWorkbenchTr()
  const results = resultsOf(workbench)
  const search = useStore(results, (view) => view.search)
  // The field shows `search`, the text as typed and cut to 512 code points, and not `query`, which
  // follows only 200 ms after `results.search` was last called. Both handlers are arrow functions
  // kept in fields, so they can be passed without their object.
  return (
    <div className={styles.search}>
      <SearchField
        value={search}
        placeholder={tr('搜索成果')}
        onChange={results.type}
        onApply={results.search}
        // Whoever comes back to what they have found reads first.
        takesFocus={search === ''}
      />
    </div>
  )
}

/** What follows the cards: nothing more, more, or why there are none. */
function Below({ workbench }: Props) {
  // The order of the checks matters: an empty list means "no results" only once loading and
  // failure are ruled out.
  const tr = useWorkbenchTr()
  const results = resultsOf(workbench)
  const { hasMore, query, results: rows, status } = useStore(results)
  // The store picks what to repeat: after `moreError` the next page, otherwise the list itself.
  const retry = () => void results.retry()
  if (status === 'initial') {
    return (
      <p role="status" className={styles.waiting}>
        <Spinner size={16} />
        {tr('正在读取成果…')}
      </p>
    )
  }
  if (status === 'error' && rows.length === 0)
    return <ErrorState scene="profile" message={tr('读取成果失败')} onRetry={retry} />
  // Rows are still on screen here, so the failure takes one line below them instead of the whole
  // panel. It also replaces the button for more, as retrying does that work.
  if (status === 'error' || status === 'moreError') {
    return (
      <p role="alert" className={styles.trouble}>
        {tr('读取成果失败')}
        <Button kind="text" size="small" onClick={retry}>
          {tr('重试')}
        </Button>
      </p>
    )
  }
  if (rows.length === 0 && query) {
    // This also closes the search field, and then the whole list is read again.
    const action = { label: tr('清除搜索'), onClick: results.clearSearch }
    return <EmptyState scene="profile" text={tr('没有找到匹配的成果')} action={action} />
  }
  if (rows.length === 0) {
    return (
      <>
        <EmptyState scene="profile" text={tr('群里还没有成果')} />
        <div className={styles.ways}>
          <Button onClick={navigationOf(workbench).newTask}>{tr('去派任务')}</Button>
          <Button kind="primary" onClick={resultEditingOf(workbench).create}>
            {tr('新建成果')}
          </Button>
        </div>
      </>
    )
  }
  return (
    (hasMore || status === 'more') && (
      <div className={styles.more}>
        <Button busy={status === 'more'} onClick={() => void results.loadMoreResults()}>
          {status === 'more' ? tr('正在读取成果…') : tr('加载更多')}
        </Button>
      </div>
    )
  )
}
