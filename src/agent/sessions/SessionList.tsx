/*
 * The list page of a computer's sessions: header, search, state, groups and the button for a new
 * conversation. Sessions, folder and marks live in the book, which the caller owns; the search
 * works on the loaded rows and on the book's history. Opening a session leads out through onPanel,
 * while tasks such as deleting open in a sheet over the list. One scroll container serves pulling,
 * the scroll memory and the paging row.
 */
import { useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { usePullToRefresh } from '#ui/gestures/usePullToRefresh.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { PaneActiveContext, useBackHandlerWhen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { trackBottomChrome } from '#ui/pageChrome.ts'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { useStore } from '#ui/useStore.ts'
import type { SessionBook } from './list/SessionBook.ts'
import type { OpenedSession } from './rows/OpenGroups.ts'
import type { SessionListRow } from './rows/sessionListRow.ts'
import { SessionGroups } from './SessionGroups.tsx'
import styles from './SessionList.module.css'
import { SessionListHeader } from './SessionListHeader.tsx'
import { SessionListState } from './SessionListState.tsx'
import type { SessionPanel } from './SessionPanel.ts'
import { type SessionTask, SessionTaskSheet } from './SessionTaskSheet.tsx'
import { useSessionHistorySearch } from './search/useSessionHistorySearch.ts'

interface Props {
  ctl: MultiNodeController
  host: HostRow
  book: SessionBook
  /** The conversation that is open, or was last. */
  opened?: OpenedSession
  /** The session that is open now. */
  current?: string
  /** What is open stands beside the list. */
  isBeside: boolean
  onPanel: (panel: SessionPanel) => void
  /** The session that is open now was deleted. */
  onDeleted: () => void
  /** That session has become an AI colleague's. */
  onPromoted: (session: string) => void
  onBack: () => void
}

/** The coding sessions of a computer, to be searched, looked after and opened. */
export function SessionList({ ctl, host, book, opened, current, isBeside, onPanel, ...props }: Props) {
  const { onDeleted, onPromoted, onBack } = props
  const tr = useTr()
  // Undefined rows mean that nothing has been loaded yet, an empty array that there are no
  // sessions. The search field depends on this: it shows during the first load, but not for an
  // empty list or after a failed load, unless there is a query.
  const { rows, edits, error } = useStore(book.sessions)
  const folder = useStore(book.folder, ({ path }) => path)
  const search = useSessionHistorySearch(book.history, rows, edits)
  // Holds the task whose sheet is open. After a deletion there, onDeleted is called only if that
  // session is the current one, so that deleting another leaves the open conversation alone.
  const changing = useOver<SessionTask>()
  // Both sources are tried again, but only the result of the sessions is handed to the gesture.
  const pull = usePullToRefresh(() => {
    book.history.retry()
    return book.sessions.retry()
  })
  // With a search active, the first step back clears it and the list stays; the next one leaves.
  // Beside an open panel the list doesn't handle going back at all.
  useBackHandlerWhen(!isBeside, () => {
    if (!search.clear()) onBack()
    return true
  })
  const active = useContext(PaneActiveContext)
  // The query is part of the key, so each search has its own scroll position, and account and
  // device keep computers apart. As JSON the parts can't run together: a with bc and ab with c
  // give different keys.
  const memoryKey = ['tovra.mobile.scroll', book.host.account, host.device, 'code-sessions', search.query]
  // Waits for an active pane and for rows, since a list that isn't loaded has no length to scroll
  // through.
  const { onScroll } = useScrollMemory(pull.containerRef, active && !!rows, JSON.stringify(memoryKey))

  // Only an undefined folder means that it isn't known yet. Until then, or while the computer is
  // offline, the button is disabled and the groups get no onNew.
  const isReady = host.online && folder !== undefined
  // The cwd goes along with the id, so that the session's folder is known from the panel alone.
  const open = (session: SessionListRow) => {
    book.marks.opened(session.id)
    onPanel({ kind: 'chat', id: session.id, cwd: session.cwd })
  }
  return (
    <div className={styles.page} data-beside={isBeside || undefined}>
      <div
        ref={pull.containerRef}
        className={styles.list}
        data-sessions
        data-solid-headers={isBeside || undefined}
        onScroll={onScroll}
        {...pull.handlers}
      >
        <SessionListHeader host={host} isReady={isReady} onPanel={onPanel} onBack={onBack} />
        {pull.indicator}
        {(search.query || (rows ? rows.length > 0 : !error)) && (
          <SearchField {...search.inputProps} placeholder={tr('搜索标题或文件夹')} label={tr('搜索对话')} />
        )}
        <SessionListState sessions={book.sessions} search={search} />
        {rows && (
          <SessionGroups
            host={host}
            book={book}
            search={search}
            opened={opened}
            current={current}
            scroller={pull.containerRef}
            onOpen={open}
            onNew={isReady ? (cwd) => onPanel({ kind: 'new', cwd }) : undefined}
            onTask={changing.open}
          />
        )}
      </div>
      <div className={styles.fade} />
      <div className={styles.new}>
        <Button
          ref={(button) => (button ? trackBottomChrome(button) : undefined)}
          kind="primary"
          size="tall"
          icon="plus"
          disabled={!isReady}
          title={isReady ? undefined : tr('正在读取电脑目录…')}
          onClick={() => onPanel({ kind: 'new' })}
        >
          {tr('新建对话')}
        </Button>
      </div>
      <Opened over={changing}>
        {(task, close) => (
          <SessionTaskSheet
            ctl={ctl}
            {...task}
            host={host}
            book={book}
            onDelete={() => task.session.id === current && onDeleted()}
            onPromoted={() => onPromoted(task.session.id)}
            close={close}
          />
        )}
      </Opened>
    </div>
  )
}
