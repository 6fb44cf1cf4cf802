/*
 * Draws the note's title, its strip of facts, its text and its backlinks from one draft. Typing
 * sends just the changed field to note.edit, and the result comes back through the store. The
 * source box and the rich editor both work on draft.markdown, so switching between them carries
 * the text over.
 */
import { type Ref, useEffect, useRef } from 'react'
import { writeOn } from '#composer/composerText.ts'
import { useStore } from '#ui/useStore.ts'
import type { EditorHandle } from '../editor/editorProps.ts'
import { NotebookEditor } from '../editor/NotebookEditor.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { pageOf } from '../notes/note.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { loadNoteAttachment, pickNoteImage } from '../pictures/notePictures.ts'
import { addPicture } from './addPicture.ts'
import { Backlinks } from './Backlinks.tsx'
import { GrowingText } from './GrowingText.tsx'
import { MetaStrip } from './MetaStrip.tsx'
import styles from './NotePaper.module.css'

interface Props {
  desk: NotebookDesk
  note: OpenNote
  /**
   * Both a ref to pass on and an object to read, since Enter in the title calls the editor's
   * focusStart.
   */
  editor: Ref<EditorHandle> & { current: EditorHandle | null }
  barPlace: Element | null
  isSource: boolean
  onUndoChange: (canUndo: boolean) => void
}

/** What is written in a note, from its title to the notes that link to it. */
export function NotePaper({ desk, note, editor, barPlace, isSource, onUndoChange }: Props) {
  const tr = useNotebookTr()
  // Before the first save there is nothing in stored, and the backlinks go by the note's key
  // instead.
  const { draft, stored, loads, isBusy, isAddingPicture } = useStore(note)
  const title = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    // Reads the snapshot instead of the rendered value, so the effect depends on the note alone
    // and doesn't run again once a new note gets stored.
    if (!note.snapshot().stored) writeOn(title.current)
  }, [note])
  // Has to come after the hooks, which React needs in the same order at each render, with or
  // without a draft.
  if (!draft) return null

  // A function, so the titles are gathered when they are asked for and include notes that came
  // after this render. The note itself is left out, as are notes that pageOf finds no page for.
  const linkTitles = () =>
    note.notebook.snapshot().notes.flatMap((other) => {
      const page = pageOf(other)
      return page && other.id !== note.id ? { title: page.title, folder: page.folder } : []
    })

  return (
    <article className={styles.paper}>
      <GrowingText
        ref={title}
        className={styles.title}
        label={tr('标题', 'Title')}
        placeholder={tr('无标题笔记')}
        value={draft.title}
        disabled={isBusy}
        oneLine
        onChange={(title) => note.edit({ title })}
        onEnter={() => editor.current?.focusStart()}
      />
      <MetaStrip desk={desk} note={note} page={draft} />
      {isSource ? (
        <GrowingText
          className={styles.source}
          label={tr('Markdown 源码')}
          placeholder="Markdown"
          value={draft.markdown}
          disabled={isBusy}
          onChange={(markdown) => note.edit({ markdown })}
        />
      ) : (
        <NotebookEditor
          ref={editor}
          noteKey={note.key}
          externalVersion={loads}
          markdown={draft.markdown}
          disabled={isBusy}
          uploadingImage={isAddingPicture}
          barPlace={barPlace}
          linkTitles={linkTitles}
          pictures={{
            pick: pickNoteImage,
            // Not awaited: addPicture catches a failed upload or insertion itself and reports it
            // through the note or a late message.
            store: (file, place) => void addPicture(note, file, place),
            awaited: note.awaitedPictures,
            load: (id) => loadNoteAttachment(note.notebook.request, id, note.mayKeepPictures),
          }}
          onChange={(markdown) => note.edit({ markdown })}
          onVisitLink={desk.visitTitle}
          onHistoryChange={({ canUndo }) => onUndoChange(canUndo)}
        />
      )}
      <Backlinks desk={desk} id={stored?.id ?? note.key} title={draft.title} />
    </article>
  )
}
