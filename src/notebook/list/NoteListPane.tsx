/*
 * Lays out the notes pane: a header with sync state and buttons for a new folder or note, then
 * search, inboxes, tabs and the list. These parts don't talk to each other; they share the desk,
 * so what one of them chooses reaches the list through its store. The pane itself owns only the
 * ref to its section.
 */
import { useRef } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import type { NoteListPaneProps } from '../screen/places.ts'
import { InboxStrip } from './InboxStrip.tsx'
import { ListTabs } from './ListTabs.tsx'
import { NoteList } from './NoteList.tsx'
import styles from './NoteListPane.module.css'
import { NoteSearch } from './NoteSearch.tsx'
import { SyncButton } from './SyncButton.tsx'
import { useOpenNote } from './useOpenNote.ts'

/** All notes: by folder, by date, by tag, by where they came from, or searched. */
export function NoteListPane({ desk, onBack }: NoteListPaneProps) {
  const tr = useNotebookTr()
  const scroller = useRef<HTMLElement>(null)
  // Anything but a true or false from useOpenNote counts as not busy. It disables both header
  // buttons, and NoteList does the same with the buttons of its empty states.
  const isBusy = useOpenNote(desk, ({ isBusy }) => isBusy) ?? false
  return (
    <section ref={scroller} className={styles.pane} aria-label={tr('个人笔记目录')}>
      <PageHeader
        title={tr('个人笔记')}
        onBack={onBack}
        note={<SyncButton notebook={desk.notebook} />}
        actions={
          <>
            <IconButton
              icon="folderPlus"
              label={tr('新建文件夹')}
              disabled={isBusy}
              onClick={() => desk.sheet.open({ kind: 'newFolder' })}
            />
            <Button
              kind="primary"
              size="small"
              icon="plus"
              aria-label={tr('新建笔记')}
              disabled={isBusy}
              onClick={() => desk.newNote()}
            >
              {tr('新建', 'New')}
            </Button>
          </>
        }
      />
      <div className={styles.content}>
        <div className={styles.search}>
          <NoteSearch desk={desk} />
        </div>
        <InboxStrip desk={desk} />
        <ListTabs desk={desk} />
        <NoteList desk={desk} scroller={scroller} isBusy={isBusy} />
      </div>
    </section>
  )
}
