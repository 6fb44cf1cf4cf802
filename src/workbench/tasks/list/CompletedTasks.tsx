/*
 * Lists the finished tasks page by page, with a search field on top. The store keeps the text
 * being typed apart from the filter: the field shows the one, while the counts, the empty text and
 * the closing line go by the other. Further pages are asked for when the marker below the rows
 * comes near, or by the button in it. Both ways call the same loadMore.
 */
import { useRef } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { tasksOf } from '../Tasks.ts'
import styles from './list.module.css'
import { TaskRows } from './OpenTasks.tsx'
import { useNearEnd } from './useNearEnd.ts'

/** What the group has done, and the search in it. More of it comes as one reads on. */
export function CompletedTasks({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const { done } = tasksOf(workbench)
  const { filter, search } = useStore(done)
  const list = useStore(done.list)
  const { error, isLoaded, isLoading, isNextMissing, more, rows } = list
  const end = useRef<HTMLDivElement>(null)
  // Switched off during a load, so that one page isn't asked for twice, and after an error, so
  // that a failing request isn't repeated for as long as the end stays in view. From there it
  // takes a retry or the button.
  useNearEnd(end, more && !isLoading && !error, () => void done.list.loadMore())

  // With 40 rows loaded and more to come this reads 40+, as the total isn't known yet; on the last
  // page it is 40.
  const n = `${rows.length}${more ? '+' : ''}`
  // Left empty until the list is loaded, since a count before that would claim there are no
  // matches.
  const found = filter && isLoaded ? fillPlaceholders(tr('匹配 {n} 条'), { n }) : ''
  // A search without a match names what was searched for and comes with an action that clears it;
  // an empty list without a filter has nothing to clear.
  const empty = filter
    ? fillPlaceholders(tr('没有找到包含「{q}」的已完成任务'), { q: filter })
    : tr('暂无已完成任务')
  // Shown once no more pages remain, so there the number of rows is the full count and needs no
  // plus sign.
  const all = filter ? '共找到 {n} 条匹配的已完成任务' : '已显示全部 {n} 条已完成任务'
  return (
    <>
      <div className={styles.search}>
        <SearchField
          value={search}
          label={tr('搜索已完成任务')}
          placeholder={tr('搜索已完成任务标题或成员…')}
          clearLabel={tr('清空筛选')}
          count={found}
          onChange={done.type}
          onApply={done.search}
        />
      </div>
      <Listed
        list={list}
        onRetry={() => void done.list.retry()}
        scene="profile"
        empty={empty}
        {...(filter && { action: { label: tr('清空筛选'), onClick: done.clearSearch } })}
      >
        <TaskRows workbench={workbench} tasks={rows} />
        <div ref={end} className={styles.more}>
          {more ? (
            !isNextMissing && (
              <Button busy={isLoading} onClick={() => void done.list.loadMore()}>
                {isLoading ? tr('加载中…') : tr('加载更多')}
              </Button>
            )
          ) : (
            <p className={styles.end}>{fillPlaceholders(tr(all), { n: rows.length })}</p>
          )}
        </div>
      </Listed>
    </>
  )
}
