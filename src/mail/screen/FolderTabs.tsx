/*
 * Shows the folders of the open account as buttons, with a count beside those that have unread
 * mail, and hands the path of a tapped one to onOpen.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { mailboxLabel } from '../reader/mailboxLabel.ts'
import styles from './FolderTabs.module.css'
import type { OpenFolder } from './OpenFolder.ts'

/** The folders of an account; with a single one there is nothing to choose. */
export function FolderTabs({ folder, onOpen }: { folder: OpenFolder; onOpen: (mailbox: string) => void }) {
  const tr = useTr()
  // MailDesk.openFolder passes the mailboxes known so far to the next OpenFolder, so it starts out
  // with them.
  const mailboxes = useStore(folder, (view) => view.mailboxes)
  // An empty list hides the bar as well.
  if (mailboxes.length <= 1) return null
  return (
    <nav className={styles.folders} aria-label={tr('文件夹')}>
      {mailboxes.map(({ path, unread }) => (
        <button
          key={path}
          type="button"
          className={styles.folder}
          aria-label={unread > 0 ? `${mailboxLabel(path, tr)} ${unread}` : undefined}
          aria-current={path === folder.mailbox || undefined}
          onClick={() => onOpen(path)}
        >
          <span>{mailboxLabel(path, tr)}</span>
          {unread > 0 && <b>{unread}</b>}
        </button>
      ))}
    </nav>
  )
}
