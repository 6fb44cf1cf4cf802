/*
 * Turns the state of the session store and of the search into one message area. Without rows there
 * is either a skeleton or a full error with a retry, and nothing else; once there are rows, a
 * failure shrinks to a notice above them. A query then brings a count or a "nothing found" text.
 */
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import type { HostSessions } from './list/HostSessions.ts'
import styles from './SessionList.module.css'
import { searchEmptyHint, searchEmptyTitle, searchScopeNote } from './search/searchTexts.ts'
import type { SessionSearch } from './search/useSessionHistorySearch.ts'

interface Props {
  sessions: HostSessions
  search: SessionSearch
}

/** What is to be said above the sessions, or in their place. */
export function SessionListState({ sessions, search }: Props) {
  const tr = useTr()
  const { rows, hasMore, error } = useStore(sessions)
  const { hostHasMore, matches = [], query, scope } = search
  // Retrying by itself is for a failed load with nothing to show. A failed deletion, or a failed
  // load over rows already there, doesn't start it.
  useRetries(!rows && error?.task === 'load', sessions.reload)
  // An error of the list hides one of the search. A search error alone gets the loading words, as
  // only the delete task has others.
  const reason = error?.reason ?? search.error
  const failed = error?.task === 'delete' ? tr('删除失败:') : tr('加载失败：')
  const failure = reason && failed + tr(reason)
  // Undefined rows are not yet known; an empty array is a known, empty list and goes on to the
  // hints below.
  if (!rows) {
    if (!failure) return <ConversationSkeleton />
    return <ErrorState scene="code" message={failure} onRetry={() => void sessions.retry()} />
  }
  return (
    <>
      {failure && (
        <div className={styles.failure}>
          <Notice tone="danger">{failure}</Notice>
        </div>
      )}
      <div role="status">
        {query && matches.length > 0 && (
          <p className={styles.found}>
            {tr('找到')} {counted(matches.length, tr('个对话'))}
            {searchScopeNote(tr, scope, hostHasMore)}
          </p>
        )}
        {query && matches.length === 0 && (
          <EmptyState
            scene="code"
            text={`${searchEmptyTitle(tr, scope)}\n${searchEmptyHint(tr, scope, hasMore)}`}
          />
        )}
      </div>
      {!query && rows.length === 0 && !failure && (
        <EmptyState scene="code" text={tr('还没有对话，点下方「新建对话」开始。')} />
      )}
    </>
  )
}
