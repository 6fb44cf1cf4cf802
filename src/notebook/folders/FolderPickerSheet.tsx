/*
 * Lets someone choose the folder for a note, or for the open one when none is given. The rows
 * offer the root and the existing folders, the foot takes a new path, and both ways end in the
 * desk's move. A note with an inbox tag gets its own title and a lead that names where it is now.
 */
import type { CSSProperties } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { vaultNotes } from '../list/noteLists.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { folderPaths, normalizeFolderPath, noteInboxTag, sourceTagLabel } from '../notes/folders.ts'
import type { NotebookNote } from '../notes/note.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { FieldWithButton } from './FieldWithButton.tsx'
import { folderName } from './folderTree.ts'
import styles from './sheets.module.css'
import { useCloseOnceGone } from './useCloseOnceGone.ts'
import { usePageOf } from './usePageOf.ts'

interface Props {
  desk: NotebookDesk
  note: NotebookNote | undefined
  close: Close
}

/** Puts a note, or the open one, into a folder. */
export function FolderPickerSheet({ desk, note, close }: Props) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const { notes, folders } = useStore(desk.notebook)
  const page = usePageOf(desk, note)
  useCloseOnceGone(close, page === undefined)
  const inbox = noteInboxTag(page)
  // Stays undefined for an inbox note so that no row is marked as current. A blank path would mark
  // the root, where the note isn't yet.
  const current = page && !inbox ? normalizeFolderPath(page.folder) : undefined
  // The root has a blank path. The depth of a row is the number of slashes in its path, so the
  // root and "工作" are at 0 and "工作/例会" is at 1.
  const places = [
    { path: '', name: inbox ? tr('主目录 · 根目录（不放文件夹）') : tr('根目录（不放文件夹）') },
    ...folderPaths(vaultNotes(notes), folders).map((path) => ({ path, name: folderName(path) })),
  ]
  // Closes without waiting for the outcome, unlike moveToNew, as there is no typed text to keep
  // here.
  function moveTo(path: string) {
    close()
    void desk.move(note, path)
  }
  async function moveToNew(typed: string) {
    const path = normalizeFolderPath(typed)
    // Nothing is moved for a path that is empty once tidied. True makes the field clear itself
    // while the sheet stays open.
    if (!path) return true
    // The sheet waits for the answer, and a false leaves the typed path in the field for another
    // try.
    const isMoved = await desk.move(note, path)
    if (isMoved) close()
    return isMoved
  }
  return (
    <Sheet
      title={inbox ? tr('移入个人笔记目录') : tr('移动笔记位置')}
      close={close}
      foot={
        <FieldWithButton
          label={tr('新建文件夹路径')}
          placeholder={tr('新建文件夹（支持 工作/例会）')}
          submit={tr('使用')}
          onSubmit={moveToNew}
        />
      }
    >
      {inbox && (
        <p className={styles.lead}>
          {tr('当前位于默认通道「')}
          {sourceTagLabel(inbox, isEnglish).label}
          {tr('」，选择下方位置即可搬入个人目录')}
        </p>
      )}
      <div className={styles.list}>
        {places.map(({ path, name }) => (
          <button
            key={path}
            type="button"
            className={styles.place}
            style={{ '--depth': path.split('/').length - 1 } as CSSProperties}
            aria-pressed={path === current}
            data-once
            onClick={() => moveTo(path)}
          >
            <Icon name={path ? 'folder' : 'book'} size={18} full />
            <span className={styles.name}>{name}</span>
            {path !== name && path && <small>{path}</small>}
            {path === current && <Icon name="check" size={18} />}
          </button>
        ))}
      </div>
    </Sheet>
  )
}
