import type { Close } from '#ui/layers/Over.tsx'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNote } from '../open/OpenNote.ts'

/** `NoteListPane` in `list/`: the notebook's first page, and the left column where there is room for two. */
export interface NoteListPaneProps {
  desk: NotebookDesk
  /** Leaves the notebook. */
  onBack: () => void
}

/** `NotebookSheets` in `folders/`: draws whichever sheet of the desk is open. */
export interface NotebookSheetsProps {
  desk: NotebookDesk
}

export type InspectorTab = 'menu' | 'outline' | 'links' | 'history' | 'lock'

/**
 * `NoteInspector` in `inspector/`: the content of one of its tabs, about the open note, which has a draft as long as this
 * is shown. Title, tabs and the way back stand around it. `NoteLockSettings` is the tab "lock".
 */
export interface NoteInspectorProps {
  desk: NotebookDesk
  note: OpenNote
  tab: InspectorTab
  onTab: (tab: InspectorTab) => void
  onClose: Close
  /** Closes it and brings that heading of the text into view, counted as in the outline. */
  onJump: (heading: number) => void
  isSource: boolean
  onToggleSource: () => void
}
