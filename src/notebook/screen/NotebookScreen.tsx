/*
 * Shows a notebook as a list and the notes opened from it, next to each other in a wide layout and
 * stacked otherwise. A single NotebookDesk holds what is open and how the list is filtered, and
 * the panes, sheets, keys and back handling all work through it. Effects tie the desk and the
 * notebook's conflict reports to the time that the screen is mounted.
 */
import { useEffect, useRef, useState } from 'react'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useLeaveQuestion } from '#ui/layers/leaving.ts'
import { useOpenLayer } from '#ui/layers/openLayers.ts'
import { showToast } from '#ui/layers/toast.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { NotebookSheets } from '../folders/NotebookSheets.tsx'
import { NoteListPane } from '../list/NoteListPane.tsx'
import { notebookTr, useNotebookTr } from '../notebookTr.ts'
import { isFiltered, noFilters } from '../open/ListChoice.ts'
import { NotebookDesk } from '../open/NotebookDesk.ts'
import { copyToLeave } from '../open/noteFile.ts'
import type { Notebook } from '../store/Notebook.ts'
import { NoNoteOpen } from './NoNoteOpen.tsx'
import styles from './NotebookScreen.module.css'
import { NotePane } from './NotePane.tsx'
import { useNotebookColumn } from './notebookColumn.ts'
import { useNotebookKeys } from './useNotebookKeys.ts'

const say = (text: string) => void showToast(text, 2400)

function sayConflict(isLeftOpen: boolean) {
  if (isLeftOpen) showToast(notebookTr('原笔记已加密，你写的这份没有加密'), 8000)
  else say(notebookTr('存在并发修改，已保留本地副本'))
}

export function NotebookScreen({ notebook, onBack }: { notebook: Notebook; onBack: () => void }) {
  const tr = useNotebookTr()
  // Made once per mount, so another notebook passed in later wouldn't change the desk.
  // NotebookRoom sets a key by scope to mount a new screen instead.
  const [desk] = useState(() => new NotebookDesk(notebook, { say, saveElsewhere: copyToLeave }))
  const screen = useRef<HTMLDivElement>(null)
  const isWide = useWideLayout()
  const hasNotes = useStore(notebook, ({ notes }) => notes.length > 0)
  const split = useNotebookColumn()

  // The method is itself the effect, so it must work unbound, and what it returns serves as the
  // cleanup.
  useEffect(desk.attend, [desk])
  useEffect(() => notebook.onConflict(sayConflict), [notebook])
  useEffect(() => {
    // Set before openLatest, so the desk already knows the layout when it opens a note. As
    // hasNotes is a dependency, a wide screen whose notes arrive later opens one then.
    desk.coversList = !isWide
    if (isWide && hasNotes) desk.openLatest()
  }, [desk, isWide, hasNotes])
  useOpenLayer('column')
  useWayBack(desk, isWide, onBack)
  useNotebookKeys(desk, screen)

  return (
    <div ref={screen} className={styles.screen} data-wide={isWide || undefined}>
      <PageStack
        list={<NoteListPane desk={desk} onBack={onBack} />}
        pages={desk.pages}
        render={(note, back) => <NotePane desk={desk} note={note} onBack={back} />}
        beside="list"
        column={{ split, label: tr('拖动调整目录宽度') }}
        empty={<NoNoteOpen desk={desk} />}
      />
      <NotebookSheets desk={desk} />
      <SyncTrouble notebook={notebook} />
    </div>
  )
}

/** Of all that the notebook says about storing and sending, only trouble is read out. */
function SyncTrouble({ notebook }: { notebook: Notebook }) {
  const tr = useNotebookTr()
  // The paragraph stays when there is no error, because screen readers announce changes in a live
  // region that is already there.
  const error = useStore(notebook, ({ sync }) => sync.error)
  return (
    <p role="status" className={styles.trouble}>
      {error && tr(error)}
    </p>
  )
}

/** Back first drops the list's filters. Beside the list a note isn't left by it, since it covers nothing. */
function useWayBack(desk: NotebookDesk, isWide: boolean, onBack: () => void) {
  const hasFilter = useStore(desk, ({ list }) => isFiltered(list))
  const isOpen = useStore(desk.pages, ({ open }) => open.length > 0)
  const dropFilters = () => {
    desk.choose(noFilters)
    return true
  }
  // The two handlers exclude each other by isOpen, so one press never meets both.
  useBackHandlerWhen(hasFilter && !isOpen, dropFilters)
  useBackHandlerWhen(isOpen, () => {
    // The second of two quick ones comes before the screen knows that the first has closed the note.
    const coversList = !isWide && desk.pages.snapshot().open.length > 0
    // On a narrow screen with a filter, the first press finds the note covering the list and
    // returns false below. A quick second one finds the stack empty and drops the filter.
    if (hasFilter && !coversList) return dropFilters()
    if (!isWide) return false
    onBack()
    return true
  })
  useLeaveQuestion(hasFilter || isOpen, desk.leave)
}
