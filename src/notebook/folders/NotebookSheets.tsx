/*
 * Shows the sheet that the desk currently holds. A sheet is opened by giving the desk a plain
 * value with a kind, which sheetOf turns into its component along with the way to close it.
 */
import { type Close, Opened } from '#ui/layers/Over.tsx'
import type { NotebookDesk, NotebookSheet } from '../open/NotebookDesk.ts'
import type { NotebookSheetsProps } from '../screen/places.ts'
import { DeleteNoteDialog } from './DeleteNoteDialog.tsx'
import { FolderMenuSheet } from './FolderMenuSheet.tsx'
import { FolderPickerSheet } from './FolderPickerSheet.tsx'
import { NewFolderSheet } from './NewFolderSheet.tsx'
import { TagPickerSheet } from './TagPickerSheet.tsx'

/** Whichever sheet is open for organising notes. */
export const NotebookSheets = ({ desk }: NotebookSheetsProps) => (
  <Opened over={desk.sheet}>{(sheet, close) => sheetOf(desk, sheet, close)}</Opened>
)

function sheetOf(desk: NotebookDesk, sheet: NotebookSheet, close: Close) {
  switch (sheet.kind) {
    // An undefined note stands for the open one, which is how the inspector's menu asks for this
    // sheet.
    case 'move':
      return <FolderPickerSheet desk={desk} note={sheet.note} close={close} />
    // Takes no note, as it works on the open one.
    case 'tags':
      return <TagPickerSheet desk={desk} close={close} />
    case 'newFolder':
      return <NewFolderSheet desk={desk} close={close} />
    case 'folder':
      return <FolderMenuSheet desk={desk} path={sheet.path} close={close} />
    case 'delete':
      return <DeleteNoteDialog desk={desk} note={sheet.note} close={close} />
  }
}
