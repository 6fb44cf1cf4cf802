/*
 * Draws one open note: a bar on top, then the lock screen or the paper, with the inspector beside
 * them. Whether the note has a draft decides which body is shown and whether the inspector may be
 * there at all. The editor is reached through a ref that NotePaper hands on, so undo and jumps to
 * a heading go straight to it, while its answer on whether there is something to undo comes back
 * as state.
 */
import { useEffect, useRef, useState } from 'react'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import type { EditorHandle } from '../editor/editorProps.ts'
import { useNotebookTr } from '../notebookTr.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { EditorBar } from './EditorBar.tsx'
import { InspectorPlace } from './InspectorPlace.tsx'
import { NoteLockScreen } from './NoteLockScreen.tsx'
import styles from './NotePane.module.css'
import { NotePaper } from './NotePaper.tsx'
import type { InspectorTab } from './places.ts'

interface Props {
  desk: NotebookDesk
  note: OpenNote
  onBack: () => void
}

/** The open note: its bar, the paper to write on or the way to unlock it, and what there is to know about it. */
export function NotePane({ desk, note, onBack }: Props) {
  const isLocked = useStore(note, ({ draft }) => draft === undefined)
  const editor = useRef<EditorHandle>(null)
  // State instead of a ref, since the element has to reach NotePaper: it is null in the first
  // render, and setting it renders the pane again.
  const [barPlace, setBarPlace] = useState<Element | null>(null)
  // Reported by the rich editor. In source mode the bar is given no undo, whatever this says.
  const [canUndo, setCanUndo] = useState(false)
  const [isSource, setSource] = useState(false)
  const details = useOver()
  const opening = useStore(details, ({ now }) => now)
  const [tab, setTab] = useState<InspectorTab>('menu')
  useEffect(() => {
    // Not drawing the details while the note is locked would only hide them; without this they
    // would be open again after unlocking.
    if (isLocked) details.clear()
  }, [details, isLocked])
  const pane = useRef<HTMLDivElement>(null)
  const wasLocked = useRef(isLocked)
  // What was pressed or typed in goes along with the lock, or with the paper.
  useEffect(() => {
    // Equal on the first run, so merely opening a note doesn't move the focus.
    const hasTurned = wasLocked.current !== isLocked
    wasLocked.current = isLocked
    // The browser falls back to the body when the focused element is removed. Focus that is
    // somewhere else is left there.
    if (hasTurned && document.activeElement === document.body)
      pane.current!.closest<HTMLElement>('[role="group"][tabindex]')?.focus({ preventScroll: true })
  }, [isLocked])

  function toggle(next: InspectorTab) {
    setTab(next)
    // Here tab is still the one from before setTab. With the menu open, choosing the menu again
    // closes the inspector, and choosing another tab only switches to it.
    if (!opening) details.open(true)
    else if (tab === next) opening.close()
  }

  function jumpTo(heading: number) {
    setSource(false)
    // The editor isn't mounted in source mode, so the jump waits a frame for React to bring it
    // back and fill the ref.
    requestAnimationFrame(() => editor.current?.scrollToHeading(heading))
  }

  return (
    <div ref={pane} className={styles.pane}>
      <div className={styles.note}>
        <EditorBar
          desk={desk}
          note={note}
          onBack={onBack}
          undo={isSource ? undefined : { enabled: canUndo, run: () => editor.current?.undo() }}
          onRichText={() => setSource(false)}
          tab={opening && tab}
          onTab={toggle}
        />
        <div className={styles.scroller}>
          {isLocked ? (
            <NoteLockScreen note={note} />
          ) : (
            <>
              <ErrorBanner note={note} />
              <NotePaper
                desk={desk}
                note={note}
                editor={editor}
                barPlace={barPlace}
                isSource={isSource}
                onUndoChange={setCanUndo}
              />
            </>
          )}
        </div>
        <div ref={setBarPlace} className={styles.barPlace} />
      </div>
      {!isLocked && (
        <Opened over={details}>
          {(_, close) => (
            <InspectorPlace
              desk={desk}
              note={note}
              tab={tab}
              onTab={setTab}
              onClose={close}
              onJump={(heading) => {
                close()
                jumpTo(heading)
              }}
              isSource={isSource}
              onToggleSource={() => setSource(!isSource)}
            />
          )}
        </Opened>
      )}
    </div>
  )
}

/**
 * Draws nothing while there is no error. The text appears as the note holds it, untranslated here.
 */
function ErrorBanner({ note }: { note: OpenNote }) {
  const tr = useNotebookTr()
  const error = useStore(note, ({ error }) => error)
  return (
    error && (
      <div className={styles.error}>
        <Notice tone="danger">
          <span>{error}</span>
          <IconButton icon="close" label={tr('关闭提示')} onClick={note.dismissError} />
        </Notice>
      </div>
    )
  )
}
