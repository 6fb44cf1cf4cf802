import { useStore } from '#ui/useStore.ts'
import type { NotebookSheetsProps } from '../screen/places.ts'
import { DeleteNoteDialog } from './DeleteNoteDialog.tsx'
import { FolderMenuSheet } from './FolderMenuSheet.tsx'
import { FolderPickerSheet } from './FolderPickerSheet.tsx'
import { NewFolderSheet } from './NewFolderSheet.tsx'
import { TagPickerSheet } from './TagPickerSheet.tsx'

/** Whichever sheet is open for organising notes. */
export function NotebookSheets({ desk }: NotebookSheetsProps) {
  const sheet = useStore(desk, ({ sheet }) => sheet)
  switch (sheet?.kind) {
    case 'move':
      return <FolderPickerSheet desk={desk} note={sheet.note} />
    case 'tags':
      return <TagPickerSheet desk={desk} />
    case 'newFolder':
      return <NewFolderSheet desk={desk} />
    case 'folder':
      return <FolderMenuSheet desk={desk} path={sheet.path} />
    case 'delete':
      return <DeleteNoteDialog desk={desk} note={sheet.note} />
    default:
      return null
  }
}
