/*
 * Draws the bar above an open note and passes each press on to the note, the desk or the parent.
 * What it offers hangs on the draft: without one, only the way back and the status remain, under
 * the title of an encrypted note. The parent owns the choice of inspector tab, so the bar only
 * reports which one is wanted. The status text follows its stores by itself.
 */
import { useContext } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PaneHeader } from '#ui/kit/PaneHeader.tsx'
import { PageTitleContext } from '#ui/panes/PageTitleContext.ts'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteInboxTag } from '../notes/folders.ts'
import { noteTitle } from '../notes/texts.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import styles from './EditorBar.module.css'
import { NotePlace } from './NotePlace.tsx'
import type { InspectorTab } from './places.ts'
import { syncText } from './syncText.ts'

interface Props {
  desk: NotebookDesk
  note: OpenNote
  onBack: () => void
  /** Missing while the source of the text is shown. */
  undo: { enabled: boolean; run: () => void } | undefined
  /**
   * Called only from the button that takes the place of undo while undo is missing.
   */
  onRichText: () => void
  /**
   * Undefined presses neither of the two inspector buttons.
   */
  tab: InspectorTab | undefined
  onTab: (tab: InspectorTab) => void
}

export function EditorBar({ desk, note, onBack, undo, onRichText, tab, onTab }: Props) {
  const tr = useNotebookTr()
  const { draft, isUnlocked, isBusy } = useStore(note)
  // Shared by the place button and the button for notes with an inbox tag, so both open the same
  // sheet.
  const move = () => desk.sheet.open({ kind: 'move', note: undefined })
  // The heading is hidden from view, but an element that refers to this id can still take its name
  // from it.
  const titleId = useContext(PageTitleContext)
  // The menu has a button of its own, so it doesn't count as a detail. With 'links' open the
  // outline button is pressed and reports 'links' again; with 'menu' or nothing open it asks for
  // 'outline'.
  const isDetailed = tab !== undefined && tab !== 'menu'
  return (
    <PaneHeader className={styles.header}>
      <h1 id={titleId} hidden>
        {draft ? noteTitle(draft, tr('无标题笔记')) : tr('已加密笔记')}
      </h1>
      <div className={styles.bar}>
        <span className={styles.back}>
          <IconButton icon="chevronLeft" label={tr('返回笔记列表')} onClick={onBack} />
        </span>
        {draft && (
          <>
            <button type="button" className={styles.place} disabled={isBusy} onClick={move}>
              <NotePlace page={draft} />
            </button>
            {noteInboxTag(draft) && (
              <span className={styles.wide}>
                <Button size="small" disabled={isBusy} onClick={move}>
                  {tr('移入目录', 'Move to vault')}
                </Button>
              </span>
            )}
          </>
        )}
        <NoteStatus note={note} />
        {draft && (
          <>
            {undo ? (
              <IconButton
                icon="undo"
                label={tr('撤销')}
                disabled={!undo.enabled || isBusy}
                onClick={undo.run}
              />
            ) : (
              <Button size="small" onClick={onRichText}>
                {tr('返回富文本')}
              </Button>
            )}
            {isUnlocked && (
              <Button size="small" icon="lock" busy={isBusy} onClick={() => void note.lock()}>
                {tr('锁定', 'Lock')}
              </Button>
            )}
            <span className={styles.wide}>
              <IconButton
                icon={draft.pinned ? 'pinOff' : 'pin'}
                label={draft.pinned ? tr('取消置顶', 'Unpin') : tr('置顶', 'Pin')}
                disabled={isBusy}
                onClick={() => void desk.togglePin(undefined)}
              />
              <IconButton
                icon="outline"
                label={tr('目录与详情')}
                title={tr('目录 / 图谱 / 历史 / 加密')}
                aria-pressed={isDetailed}
                onClick={() => onTab(isDetailed ? tab : 'outline')}
              />
            </span>
            <IconButton
              icon="more"
              label={tr('更多操作', 'More options')}
              aria-pressed={tab === 'menu'}
              onClick={() => onTab('menu')}
            />
          </>
        )}
      </div>
    </PaneHeader>
  )
}

/**
 * One text at a time, the most pressing first: a picture on its way hides unsaved changes, and
 * these hide the state of the sync. A note with both a picture under way and a dirty draft
 * therefore shows the upload.
 */
function NoteStatus({ note }: { note: OpenNote }) {
  const tr = useNotebookTr()
  const { isAddingPicture, isDirty } = useStore(note)
  // The sync belongs to the whole notebook and not to this note, hence the second store.
  const status = useStore(note.notebook, ({ sync }) => sync.status)
  return (
    <span className={styles.status}>
      {isAddingPicture ? tr('上传图片中…') : isDirty ? tr('保存中…') : syncText(status, tr)}
    </span>
  )
}
