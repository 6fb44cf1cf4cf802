/*
 * Draws folders and notes as one flat list of rows, where nesting is only a depth passed to the
 * stylesheet. folderTree works out the rows from the props, LongCards renders them, and
 * useNoteDrag watches the element around them for notes dropped on a folder. Taps and drops go to
 * the desk, and the tree changes when new props come back.
 */
import { type CSSProperties, type RefObject, useRef } from 'react'
import { fillPlaceholders } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { LongCards } from '../list/LongCards.tsx'
import { NoteCard } from '../list/NoteCard.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import type { NotebookNote } from '../notes/note.ts'
import type { ListChoice } from '../open/ListChoice.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { folderName, folderTree, type TreeRow } from './folderTree.ts'
import styles from './NotebookFolderTree.module.css'
import { useNoteDrag } from './useNoteDrag.ts'

interface Props {
  desk: NotebookDesk
  /** Those in no inbox. */
  notes: readonly NotebookNote[]
  folders: readonly string[]
  sort: ListChoice['sort']
  /**
   * Holds the paths of shut folders. A folder that isn't in it is open, so a new one starts open.
   */
  collapsed: ListChoice['collapsed']
  scroller: RefObject<HTMLElement | null>
}

/**
 * Heights that LongCards gets by kind of row. A new kind of TreeRow needs an entry here, or its
 * lookup gives undefined.
 */
const heights = { folder: 48, note: 60, nothing: 44 }
const heightOf = ({ kind }: TreeRow) => heights[kind]

/** The folders with their notes, above them those that are pinned. */
export function NotebookFolderTree({ desk, notes, folders, sort, collapsed, scroller }: Props) {
  const tr = useNotebookTr()
  const tree = useRef<HTMLDivElement>(null)
  // The note is looked up again at the drop, as it may have gone while it was dragged; then
  // nothing is moved. A drop on the bare ground passes '' and so takes the note out of its folder.
  const target = useNoteDrag(tree, (id, folder) => {
    const note = desk.notebook.stored(id)
    if (note) void desk.move(note, folder)
  })
  const { pinned, rows } = folderTree(notes, folders, { sort, collapsed })
  const hasPinned = pinned.length > 0
  // A part without rows is left out. The second one has a title only to set it apart from pinned
  // notes above it; otherwise the spread of false adds nothing.
  const parts = [
    ...(hasPinned ? [{ key: 'pinned', title: tr('置顶', 'Pinned'), rows: pinned }] : []),
    ...(rows.length > 0 ? [{ key: 'all', ...(hasPinned && { title: tr('全部笔记') }), rows }] : []),
  ]
  // Only '' marks the whole tree, not undefined, which means that nothing is dragged over it.
  // React would write false as a value of data-target, so undefined is what takes the attribute
  // away.
  return (
    <div ref={tree} className={styles.tree} data-target={target === '' || undefined}>
      <LongCards
        parts={parts}
        keyOf={({ key }) => key}
        scroller={scroller}
        usualHeight={heightOf}
        render={(row) => (
          <div
            className={styles.level}
            style={{ '--depth': row.depth } as CSSProperties}
            data-kind={row.kind}
          >
            {row.kind === 'note' && <NoteCard desk={desk} note={row.note} compact />}
            {row.kind === 'folder' && <FolderRow desk={desk} {...row} isTarget={row.path === target} />}
            {row.kind === 'nothing' && (
              <button
                type="button"
                className={styles.nothing}
                onClick={() => desk.newNote({ folder: row.path })}
              >
                {tr('空文件夹 · 点击新建笔记')}
              </button>
            )}
          </div>
        )}
      />
    </div>
  )
}

interface FolderRowProps {
  desk: NotebookDesk
  path: string
  count: number
  isOpen: boolean
  isTarget: boolean
}

function FolderRow({ desk, path, count, isOpen, isTarget }: FolderRowProps) {
  const tr = useNotebookTr()
  const name = folderName(path)
  function toggle() {
    // Changes a copy, so that the snapshot's own set stays as it was. delete tells whether the
    // path was in there: from {a}, toggling a leaves an empty set and opens a, while toggling b
    // gives {a, b} and shuts b.
    const collapsed = new Set(desk.snapshot().list.collapsed)
    if (!collapsed.delete(path)) collapsed.add(path)
    desk.choose({ collapsed })
  }
  // A drag finds its folder by data-folder, which needs the whole path because two folders may
  // share a name.
  return (
    <div className={styles.folder} data-folder={path} data-target={isTarget || undefined}>
      <button type="button" className={styles.toggle} aria-expanded={isOpen} onClick={toggle}>
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
        <Icon name={isOpen ? 'folderOpen' : 'folder'} size={18} full />
        <span className={styles.name}>{name}</span>
        <small>{count}</small>
      </button>
      <IconButton
        icon="plus"
        tone="faint"
        label={fillPlaceholders(tr('在 {name} 中新建笔记'), { name })}
        title={tr('在此文件夹新建笔记')}
        onClick={() => desk.newNote({ folder: path })}
      />
      <IconButton
        icon="dots"
        tone="faint"
        label={`${tr('管理文件夹 ')}${name}`}
        title={tr('文件夹操作')}
        onClick={() => desk.sheet.open({ kind: 'folder', path })}
      />
    </div>
  )
}
