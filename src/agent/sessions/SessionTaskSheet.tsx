import { useTr } from '#i18n/locale.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { DeleteSessionSheet } from './DeleteSessionSheet.tsx'
import type { SessionBook } from './list/SessionBook.ts'
import type { SessionListRow } from './rows/sessionListRow.ts'
import { SessionRenameSheet } from './SessionRenameSheet.tsx'

/** What the user is about to do with a session. */
export interface SessionTask {
  kind: 'rename' | 'delete'
  session: SessionListRow
}

interface Props extends SessionTask {
  host: HostRow
  book: SessionBook
  /** The session is about to go. */
  onDelete: () => void
  close: () => void
}

export function SessionTaskSheet({ kind, session, host, book, onDelete, close }: Props) {
  const tr = useTr()
  const { id, title } = session
  if (kind === 'delete') {
    return (
      <DeleteSessionSheet
        title={title.trim() || tr('未命名对话')}
        onDelete={() => {
          onDelete()
          // The list tells why it didn't happen.
          book.actions.delete(id).catch(() => {})
        }}
        close={close}
      />
    )
  }
  return (
    <SessionRenameSheet
      title={title}
      where={host.name?.trim()}
      onSave={(name) => book.actions.rename(id, name, host)}
      onClose={close}
    />
  )
}
