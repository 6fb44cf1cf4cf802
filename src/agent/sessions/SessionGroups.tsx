/*
 * Sorts the sessions that match the search into project groups and hands them to the list, with a
 * menu for each group and session and the paging row below. Which groups are open comes from two
 * sources: what the book remembers, and what the search or the opened session forces open for now.
 * Menu choices change the book's stores, and their new state draws the groups again.
 */
import type { RefObject } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import type { MenuItem } from '#ui/kit/Menu.tsx'
import { useStore } from '#ui/useStore.ts'
import type { SessionBook } from './list/SessionBook.ts'
import { PagingRow } from './PagingRow.tsx'
import { forcedGroups, hiddenRowCount, type OpenedSession, openGroups } from './rows/OpenGroups.ts'
import { ProjectGroupList } from './rows/ProjectGroupList.tsx'
import { groupSessionsByProject, type ProjectGroup } from './rows/projectGroups.ts'
import type { SessionListRow } from './rows/sessionListRow.ts'
import styles from './SessionList.module.css'
import type { SessionTask } from './SessionTaskSheet.tsx'
import type { SessionSearch } from './search/useSessionHistorySearch.ts'
import { sessionMenu } from './sessionMenu.ts'

interface Props {
  host: HostRow
  book: SessionBook
  search: SessionSearch
  opened?: OpenedSession
  /** The session that is open beside them. */
  current?: string
  scroller: RefObject<HTMLElement | null>
  onOpen: (session: SessionListRow) => void
  /** Begins a conversation in the folder; not while the computer can't be asked. */
  onNew?: (cwd: string) => void
  onTask: (task: SessionTask) => void
}

/** The sessions that are shown, under their folders. */
export function SessionGroups(props: Props) {
  const { book, search, opened, current, scroller, onOpen, onNew, onTask } = props
  const tr = useTr()
  const memory = useStore(book.groups)
  const marks = useStore(book.marks, ({ marks }) => marks)
  const hasMore = useStore(book.sessions, ({ hasMore }) => hasMore)
  // Matches can be undefined, which is treated as no sessions and so gives no groups.
  const { hostHasMore, matches = [], query, scope } = search
  const groups = groupSessionsByProject(matches, { pinnedGroups: memory.pinned })
  // Worked out anew in each render and kept apart from the remembered state. The toggle gets it
  // too, because a group may be open without being remembered.
  const forced = forcedGroups({ query, groups, rows: matches, opened })
  const open = openGroups(memory, forced)
  // Only a search of the whole history asks hostHasMore; without a query, or with a narrower
  // scope, the counts are incomplete as long as the session list has more.
  const isTruncated = query && scope === 'whole' ? hostHasMore : hasMore

  // Without onNew its entry is left out, not disabled. Collapsing all is disabled when nothing is
  // remembered, even if a group is forced open.
  const groupMenu = ({ key, cwd, pinned }: ProjectGroup): MenuItem[] => [
    {
      label: tr(pinned ? '取消置顶这个项目' : '置顶这个项目'),
      icon: 'pin',
      onSelect: () => book.groups.togglePin(key),
    },
    ...(onNew
      ? [{ label: tr('在这个目录新建会话'), icon: 'plus', onSelect: () => onNew(cwd) } as const]
      : []),
    {
      label: tr('只展开这一个,其余收起'),
      icon: 'chevronDown',
      onSelect: () => book.groups.openOnly(key),
    },
    {
      label: tr('全部收起'),
      icon: 'chevronUp',
      disabled: memory.remembered.size === 0,
      onSelect: () => book.groups.collapseAll(),
    },
  ]
  // Paging is automatic only without a query and with no loaded row hidden. With collapsed groups
  // the end of the list would stay in sight, and page after page would load without showing
  // anything; with even one row hidden, older sessions wait for the button.
  return (
    <>
      <ProjectGroupList
        groups={groups}
        open={open}
        countsTruncated={isTruncated}
        marks={marks}
        current={current}
        scroller={scroller}
        groupActions={groupMenu}
        sessionActions={(session) => sessionMenu({ tr, book, session, onTask })}
        onToggle={(key) => book.groups.toggle(key, forced)}
        onOpen={onOpen}
      />
      {isTruncated && groups.length > 0 && (
        <p className={styles.note}>{tr('项目和条数只统计已加载的对话,更早的还没算进来')}</p>
      )}
      <PagingRow
        sessions={book.sessions}
        search={search}
        scroller={scroller}
        isAutomatic={!query && hasMore && hiddenRowCount(groups, open) === 0}
      />
    </>
  )
}
