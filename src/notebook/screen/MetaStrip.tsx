/*
 * Shows the place, tags and facts of a note as a row of pills. The page comes from the parent,
 * while the busy state and the time of storing are read from the note's store. Changes go through
 * the desk, either directly or by way of a sheet, and every pill is disabled while the note is
 * busy.
 */
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { NoteDate } from '../list/NoteDate.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { noteInboxTag, userTags } from '../notes/folders.ts'
import type { NotebookPage } from '../notes/note.ts'
import { noteWordCount } from '../notes/texts.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import styles from './MetaStrip.module.css'
import { NotePlace } from './NotePlace.tsx'
import { useBetweenKeys } from './useBetweenKeys.ts'

interface Props {
  desk: NotebookDesk
  note: OpenNote
  page: NotebookPage
}

/** Where a note lies, its tags, when it was written and how long it is. */
export function MetaStrip({ desk, note, page }: Props) {
  const tr = useNotebookTr()
  const isBusy = useStore(note, ({ isBusy }) => isBusy)
  // Used by two pills: the place itself and, for a note with an inbox tag, the offer to move it.
  const move = () => desk.sheet.open({ kind: 'move', note: undefined })
  return (
    <div className={styles.strip}>
      <button type="button" className={styles.pill} disabled={isBusy} onClick={move}>
        <NotePlace page={page} />
      </button>
      {noteInboxTag(page) && (
        <button type="button" className={styles.pill} disabled={isBusy} onClick={move}>
          {tr('移入主目录', 'Move to vault')}
        </button>
      )}
      {userTags(page.tags).map((tag) => (
        <button
          key={tag}
          type="button"
          className={styles.pill}
          aria-label={`${tr('移除标签 ')}${tag}`}
          disabled={isBusy}
          data-once
          onClick={() => void desk.removeTag(tag)}
        >
          <span className={styles.tag}>#{tag}</span>
          <Icon name="close" size={16} />
        </button>
      ))}
      <button
        type="button"
        className={styles.pill}
        data-bare
        disabled={isBusy}
        onClick={() => desk.sheet.open({ kind: 'tags' })}
      >
        <Icon name="plus" size={14} full />
        {tr('添加标签')}
      </button>
      <Facts note={note} markdown={page.markdown} />
    </div>
  )
}

function Facts({ note, markdown }: { note: OpenNote; markdown: string }) {
  const tr = useNotebookTr()
  // This is the time of the stored version, not of the draft being typed. A note without a stored
  // version has none and is shown as new.
  const updated = useStore(note, ({ stored }) => stored?.updated)
  // The count is made from what useBetweenKeys returns, not straight from the markdown passed in.
  const words = noteWordCount(useBetweenKeys(markdown))
  return (
    <span className={styles.facts}>
      {updated === undefined ? tr('新建', 'New') : <NoteDate at={updated} />} ·{' '}
      {counted(words, tr('字', 'words'))}
    </span>
  )
}
