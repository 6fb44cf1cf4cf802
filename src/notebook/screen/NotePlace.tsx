import { useLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteInboxTag, sourceTagLabel } from '../notes/folders.ts'
import type { NotebookPage } from '../notes/note.ts'
import styles from './NotePlace.module.css'

/** How an inbox is drawn, wherever it is named. */
export const inboxIcons = { ai: 'sparkles', chat: 'quote', web: 'globe' } as const satisfies Record<
  string,
  IconName
>

/** Where a note lies: in an inbox, in a folder, or in none. */
export function NotePlace({ page }: { page: NotebookPage }) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const inbox = noteInboxTag(page)
  const { label, tone } = inbox ? sourceTagLabel(inbox, isEnglish) : { label: undefined, tone: undefined }
  return (
    <>
      <Icon name={tone ? inboxIcons[tone] : 'folder'} size={16} full />
      <span className={styles.name}>{label ?? (page.folder || tr('根目录', 'Root'))}</span>
    </>
  )
}
