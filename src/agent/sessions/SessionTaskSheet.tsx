/*
 * Shows the sheet for one task on a session: renaming, deleting or promoting it to an AI
 * colleague. The kind picks one of three small components, each of which connects a general sheet
 * or editor to the session book's actions. What a sheet can't hold itself after closing lives
 * elsewhere: a refused name in a map reached through the controller, the outcome of a deletion
 * with the session actions.
 */
import { useEffect, useRef, useState } from 'react'
import { useColleagueHosts } from '#colleagues/directory/useDirectory.ts'
import { ColleagueEditor } from '#colleagues/editor/ColleagueEditor.tsx'
import { runningSessionsFor } from '#hosts/running/RunningSessions.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { type Close, useDismissal } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { DeleteSessionSheet } from './DeleteSessionSheet.tsx'
import type { SessionBook } from './list/SessionBook.ts'
import { refusedNamesFor } from './refusedNames.ts'
import type { SessionListRow } from './rows/sessionListRow.ts'
import { SessionRenameSheet } from './SessionRenameSheet.tsx'

/** What the user is about to do with a session. */
export interface SessionTask {
  kind: 'rename' | 'delete' | 'promote'
  session: SessionListRow
}

interface Props extends SessionTask {
  ctl: MultiNodeController
  host: HostRow
  book: SessionBook
  /** The session is about to go. */
  onDelete: () => void
  /** The session is an AI colleague's from now on. */
  onPromoted: () => void
  close: Close
}

export function SessionTaskSheet({ ctl, kind, session, host, book, close, ...props }: Props) {
  if (kind === 'promote') {
    return (
      <Promotion
        ctl={ctl}
        book={book}
        session={session}
        host={host}
        onPromoted={props.onPromoted}
        close={close}
      />
    )
  }
  if (kind === 'delete') {
    return (
      <Deletion
        ctl={ctl}
        session={session}
        host={host}
        onDelete={() => {
          // The parent is told first, before the computer has agreed, so onDelete must not be read
          // as proof that the session is gone.
          props.onDelete()
          // Why it didn't happen is told already.
          book.actions.delete(session).catch(() => {})
        }}
        close={close}
      />
    )
  }
  return <Renaming ctl={ctl} book={book} session={session} host={host} close={close} />
}

type DeletionProps = Pick<Props, 'close' | 'ctl' | 'host' | 'onDelete' | 'session'>

function Deletion({ ctl, session: { id, title }, host: { device }, onDelete, close }: DeletionProps) {
  const tr = useTr()
  // Device and session id must both match, so a run with the same id on another computer doesn't
  // count as work in this session.
  const isWorking = useStore(useController(ctl, runningSessionsFor), ({ runs }) =>
    runs.some((run) => run.device === device && run.sessionId === id),
  )
  return (
    <DeleteSessionSheet
      title={title.trim() || tr('未命名对话')}
      isWorking={isWorking}
      onDelete={onDelete}
      close={close}
    />
  )
}

type RenamingProps = Pick<Props, 'book' | 'close' | 'ctl' | 'host' | 'session'>

/**
 * A name that failed after the sheet was closed is kept under this session's key, and the next
 * opening starts with it in place of the current title.
 */
function Renaming({ ctl, book, session: { id, title }, host, close }: RenamingProps) {
  const names = refusedNamesFor(ctl)
  // Reading, deleting and setting must use the same key; the device is part of it because the map
  // is shared by all computers of this controller.
  const key = `${host.device} ${id}`
  // Read once, through the initializer: the effect below deletes the entry after the first render,
  // and a later read would find nothing.
  const [refused] = useState(() => names.get(key))
  // Whoever sees it again decides anew.
  useEffect(() => void names.delete(key), [])
  return (
    <SessionRenameSheet
      title={title}
      refused={refused}
      where={host.name?.trim()}
      onSave={(name) => book.actions.rename(id, name, host)}
      onRefused={(name) => names.set(key, name)}
      onClose={close}
    />
  )
}

type PromotionProps = Pick<Props, 'book' | 'close' | 'ctl' | 'host' | 'onPromoted' | 'session'>

/** The conversation becomes that of an AI colleague, and leaves the list. Whoever waited for that is led there. */
function Promotion({ ctl, book, session, host, onPromoted, close }: PromotionProps) {
  // A ref, so that marking it doesn't render again and leave still sees the newest value when it
  // is called.
  const isPromoted = useRef(false)
  // Closes first and leads to the colleague second. Without a successful save the flag is false,
  // and leaving merely closes.
  const leave = useDismissal(() => {
    close()
    if (isPromoted.current) onPromoted()
  })
  return (
    <ColleagueEditor
      ctl={ctl}
      target={{
        kind: 'promote',
        sessionId: session.id,
        host: host.device,
        suggestedTitle: session.title.trim(),
      }}
      hosts={useColleagueHosts(ctl)}
      onSaved={() => {
        // Marks the success before the book is told. That call isn't awaited, so leaving the
        // editor doesn't depend on it.
        isPromoted.current = true
        void book.actions.promoted(session.id)
      }}
      onClose={leave}
    />
  )
}
