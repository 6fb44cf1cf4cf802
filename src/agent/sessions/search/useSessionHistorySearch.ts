import { useDeferredValue } from 'react'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useStore } from '#ui/useStore.ts'
import type { RowEdit } from '../list/HostSessions.ts'
import { pinnedFirst, type SessionListRow } from '../rows/sessionListRow.ts'
import type { HistorySearch } from './HistorySearch.ts'
import { matchingSessions, mergeSearchRows, normalizeSessionQuery } from './matching.ts'
import type { SearchScope } from './searchTexts.ts'

/** The search field, and the sessions that it leaves: at once those of the phone, then those of the computer too. */
export function useSessionHistorySearch(
  history: HistorySearch,
  rows: readonly SessionListRow[] | undefined,
  edits: ReadonlyMap<string, RowEdit>,
) {
  const box = useSearchBox()
  // What is typed shows before thousands of sessions have been looked through.
  const query = useDeferredValue(normalizeSessionQuery(box.applied))
  const { search, isLoadingMore, error } = useDeferredValue(useStore(history))
  const found = search?.query === query ? search : undefined
  const edited = (some: readonly SessionListRow[]) =>
    edits.size > 0 ? some.map((row) => (edits.has(row.id) ? { ...row, ...edits.get(row.id) } : row)) : some

  const local = rows && matchingSessions(edited(rows), query)
  const matches =
    local && (found?.state === 'done' ? mergeSearchRows(local, edited(found.rows)) : pinnedFirst(local))
  const scope: SearchScope = !found ? 'pending' : found.state === 'done' ? 'whole' : found.state
  return {
    inputProps: {
      ...box.inputProps,
      onApply(text: string) {
        box.inputProps.onApply(text)
        history.begin(normalizeSessionQuery(text))
      },
    },
    query,
    scope,
    matches,
    hostHasMore: found?.hasMore === true,
    isLoadingMore,
    error,
    /** Older ones than all that are shown. */
    loadMore() {
      const times = [...(matches ?? []), ...(found?.rows ?? [])].flatMap(({ updatedAt }) => updatedAt || [])
      if (times.length > 0) void history.loadMore(times.reduce((a, b) => Math.min(a, b)))
    },
    /** Whether there was anything to clear. */
    clear() {
      if (!box.inputProps.value) return false
      box.clear()
      history.begin('')
      return true
    },
  }
}

export type SessionSearch = ReturnType<typeof useSessionHistorySearch>
