/*
 * Asks for the path of a new folder and hands it to the desk; the sheet closes only when the desk
 * answers that the folder is stored, so a path that couldn't be stored stays in its field for
 * another try.
 */
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { FieldWithButton } from './FieldWithButton.tsx'

export function NewFolderSheet({ desk, close }: { desk: NotebookDesk; close: Close }) {
  const tr = useNotebookTr()
  async function create(path: string) {
    const isStored = await desk.createFolder(path)
    if (isStored) close()
    return isStored
  }
  return (
    <Sheet title={tr('新建文件夹')} close={close}>
      <FieldWithButton
        isFirst
        label={tr('文件夹名称')}
        placeholder={tr('输入文件夹名（支持 多级/路径）')}
        submit={tr('创建', 'Create')}
        onSubmit={create}
      />
    </Sheet>
  )
}
