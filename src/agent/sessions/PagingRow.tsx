/*
 * Shows a button for the next page, and can also press on by itself when the end of the list comes
 * near. A search of the whole history pages through its own hits; otherwise older sessions are
 * loaded into the list.
 */
import { type RefObject, useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { HostSessions } from './list/HostSessions.ts'
import styles from './SessionList.module.css'
import type { SessionSearch } from './search/useSessionHistorySearch.ts'

interface Props {
  sessions: HostSessions
  search: SessionSearch
  scroller: RefObject<HTMLElement | null>
  /** The next page loads as soon as the end of the list comes near. */
  isAutomatic: boolean
}

/** Leads to older sessions, as long as there are any. */
export function PagingRow({ sessions, search, scroller, isAutomatic }: Props) {
  const tr = useTr()
  const row = useRef<HTMLDivElement>(null)
  const { rows, hasMore, isLoadingMore, error } = useStore(sessions)
  // The two sources each have their own state for more and loading, so both must be chosen by this
  // one flag.
  const isOfSearch = search.query !== '' && search.scope === 'whole'
  const isThere = isOfSearch ? search.hostHasMore : hasMore
  // One that failed isn't tried again and again.
  const isWatched = isAutomatic && isThere && !isLoadingMore && !error
  // A new observer reports the row's position straight away. Since rows is a dependency, a page
  // too short to push the row out of the 240px margin leads to the next load. The observer only
  // ever calls sessions.loadOlder, so isAutomatic has to be off during a search of the whole
  // history.
  useEffect(() => {
    if (!isWatched || !row.current) return
    const sight = new IntersectionObserver(
      (entries) => void (entries.some(({ isIntersecting }) => isIntersecting) && sessions.loadOlder()),
      { root: scroller.current, rootMargin: '240px' },
    )
    sight.observe(row.current)
    return () => sight.disconnect()
  }, [sessions, scroller, isWatched, rows])

  // Must stay below the hooks, which React needs to run in every render.
  if (!isThere) return null
  const isLoading = isOfSearch ? search.isLoadingMore : isLoadingMore
  // A search of narrower scope only sees loaded sessions, so there the button offers to load more
  // of them to search in.
  const words = isOfSearch ? '加载更早的命中' : search.query ? '加载更早的对话继续搜索' : '加载更多对话'
  return (
    <div ref={row} className={styles.more}>
      <Button
        kind="text"
        busy={isLoading}
        onClick={isOfSearch ? search.loadMore : () => void sessions.loadOlder()}
      >
        {tr(isLoading ? '加载中…' : words)}
      </Button>
    </div>
  )
}
