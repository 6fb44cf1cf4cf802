import type { Ref } from 'react'
import type { PicturePlace } from './document/PicturePlace.ts'

/** What the screen can ask of the open editor. */
export interface EditorHandle {
  focusStart: () => void
  undo: () => void
  /** Brings a heading into the middle of the view, counted as in the outline of the note. */
  scrollToHeading: (index: number) => void
}

/** A note that can be linked to. */
export interface LinkTitle {
  title: string
  folder: string
}

export interface StoredPicture {
  id: string
  /** Read aloud in place of the picture. */
  name: string
}

/** Where the pictures of a note come from and go to. */
interface EditorPictures {
  /** Lets the user choose one. */
  pick: () => Promise<File | undefined>
  /** Stores a picture and then puts it in its place, though the text may have been closed, or opened again, by then. */
  store: (file: File, place: PicturePlace) => void
  /** The places of those that are on their way to this note. */
  awaited: Set<PicturePlace>
  /** An address that shows a stored picture; it fails when the picture can't be had. */
  load: (id: string) => Promise<string>
}

export interface NotebookEditorProps {
  ref?: Ref<EditorHandle>
  /** Tells open notes apart. It stays while a note is open, even if that is stored as another one meanwhile. */
  noteKey: string
  /** Raised whenever `markdown` was replaced from outside: only then, and for another note, is it read again. */
  externalVersion: number
  markdown: string
  disabled?: boolean
  uploadingImage?: boolean
  /**
   * Where the format bar is drawn: an element with the size of the note's pane that scrolls with nothing and lets taps
   * through. The bar lies over the last 68 px of it, which the text that scrolls below has to leave free at its end.
   */
  barPlace: Element | null
  /** All notes but the open one, in the order in which they are suggested. Asked when somebody begins a link. */
  linkTitles: () => readonly LinkTitle[]
  pictures: EditorPictures
  onChange: (markdown: string) => void
  onVisitLink: (title: string) => void
  onHistoryChange: (history: { canUndo: boolean; canRedo: boolean }) => void
}
