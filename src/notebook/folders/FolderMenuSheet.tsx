/*
 * Shows what can be done with a folder, in a sheet that switches from a list of actions to a line
 * for typing a path. Creating a subfolder and renaming share one submit function, which tidies the
 * path and closes the sheet only if the desk stored it. A new note or a removal closes the sheet
 * before the desk is called.
 */
import { useState } from 'react'
import { fillPlaceholders } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { folderPaths, isWithin, normalizeFolderPath, parentOf } from '../notes/folders.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { FieldWithButton } from './FieldWithButton.tsx'
import { folderName } from './folderTree.ts'
import styles from './sheets.module.css'

interface Props {
  desk: NotebookDesk
  path: string
  close: Close
}

/** What can be done with a folder. */
export function FolderMenuSheet({ desk, path, close }: Props) {
  const tr = useNotebookTr()
  // Neither of the other two modes leads back to the menu; they end with the sheet.
  const [mode, setMode] = useState<'menu' | 'subfolder' | 'rename'>('menu')
  const name = folderName(path)
  const confirm = useConfirm()
  const titles = { menu: name, subfolder: tr('新建子文件夹'), rename: tr('重命名文件夹') }

  /** The folders within go with it, on all devices, and nothing brings them back. */
  async function remove() {
    const { folders, notes } = desk.notebook.snapshot()
    // The folder itself is left out of the count: removing "a" where "a/b" and "a/b/c" exist gives
    // 2.
    const within = folderPaths(notes, folders).filter((other) => other !== path && isWithin(other, path))
    const message = tr('其中 {n} 个子文件夹会一并从所有同步设备中移除，无法撤销。所有笔记将移至「{place}」。')
    const question = {
      title: fillPlaceholders(tr('移除文件夹「{name}」？'), { name }),
      message: fillPlaceholders(message, { n: within.length, place: parentOf(path) || tr('根目录') }),
      confirmText: tr('移除文件夹'),
      danger: true,
    }
    // A folder with no others inside is removed without a question. After a no the sheet stays
    // open, because close comes later.
    if (within.length > 0 && !(await confirm(question))) return
    close()
    await desk.removeFolder(path)
  }

  // The caller decides what the typed path means. In folder "a", typing "b/c" creates "a/b/c",
  // while for a rename it is the whole new path, so leaving out the parent moves the folder to the
  // root.
  async function submit(typed: string, store: (folder: string) => Promise<boolean>) {
    const folder = normalizeFolderPath(typed)
    // A path that is empty once tidied stores nothing and counts as done, so the sheet just
    // closes. A false goes back to FieldWithButton, which then keeps what was typed.
    const isStored = !folder || (await store(folder))
    if (isStored) close()
    return isStored
  }

  return (
    <Sheet title={titles[mode]} close={close}>
      {mode === 'menu' && (
        <div className={styles.list}>
          <Row
            icon="squarePencil"
            title={tr('在此文件夹新建笔记', 'New note in folder')}
            leads="nowhere"
            onClick={() => {
              close()
              desk.newNote({ folder: path })
            }}
          />
          <Row
            icon="folderPlus"
            title={titles.subfolder}
            leads="nowhere"
            onClick={() => setMode('subfolder')}
          />
          <Row
            icon="pencil"
            title={tr('重命名 / 调整路径')}
            leads="nowhere"
            onClick={() => setMode('rename')}
          />
          <Row
            icon="folderIn"
            title={tr('移除文件夹（笔记移回上一级）')}
            leads="nowhere"
            onClick={() => void remove()}
          />
        </div>
      )}
      {mode === 'subfolder' && (
        <FieldWithButton
          isFirst
          label={titles.subfolder}
          placeholder={fillPlaceholders(tr('在「{name}」下新建…'), { name })}
          submit={tr('创建', 'Create')}
          onSubmit={(typed) => submit(typed, (folder) => desk.createFolder(`${path}/${folder}`))}
        />
      )}
      {mode === 'rename' && (
        <FieldWithButton
          isFirst
          label={titles.rename}
          placeholder={tr('文件夹路径，如 产品/设计')}
          text={path}
          submit={tr('保存', 'Save')}
          onSubmit={(typed) => submit(typed, (folder) => desk.renameFolder(path, folder))}
        />
      )}
    </Sheet>
  )
}
