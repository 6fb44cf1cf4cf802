/*
 * Lists the notes that refer to the open one, under a heading that folds. The list is worked out
 * from the notes in the notebook's store at each render, and a click hands the chosen note to the
 * desk.
 */
import { useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { backlinksOf } from '../notes/links.ts'
import { pageOf } from '../notes/note.ts'
import { noteExcerpt, noteTitle } from '../notes/texts.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import styles from './Backlinks.module.css'
import { useBetweenKeys } from './useBetweenKeys.ts'

/** The notes that link to the open one. */
export function Backlinks({ desk, id, title }: { desk: NotebookDesk; id: string; title: string }) {
  const tr = useNotebookTr()
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  // The hooks stand before the early return because React needs the same ones in the same order at
  // every render, even when there are no links.
  const links = backlinksOf(notes, id, useBetweenKeys(title))
  const [isOpen, setOpen] = useState(true)
  if (links.length === 0) return null
  return (
    <section className={styles.links}>
      <button type="button" className={styles.head} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
        {tr('反向链接')} ({links.length})
      </button>
      {isOpen && (
        <div className={styles.list}>
          {links.map((note) => {
            // Relies on backlinksOf giving only notes that have a page.
            const page = pageOf(note)!
            return (
              <button key={note.id} type="button" className={styles.row} onClick={() => desk.openNote(note)}>
                <span>{noteTitle(page, tr('无标题'))}</span>
                <small>{noteExcerpt(page.markdown, page.title)}</small>
              </button>
            )
          })}
        </div>
      )}
    </section>
  )
}
