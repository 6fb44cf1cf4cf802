/** What a user wrote, with where it lies. What only newer apps know of it stays in it as it came. */
export interface NotebookPage {
  /** May be blank; `noteTitle` tells what is shown then. */
  readonly title: string
  readonly folder: string
  readonly tags: readonly string[]
  readonly markdown: string
  readonly pinned: boolean
}

export interface EarlierPage {
  readonly at: number
  readonly page: NotebookPage
}

export interface NoteDocument {
  readonly page: NotebookPage
  /** Newest first. */
  readonly history: readonly EarlierPage[]
}

/** Each in base64. */
export interface NotebookCipher {
  readonly salt: string
  readonly iv: string
  readonly data: string
}

export type NoteContent =
  | { readonly document: NoteDocument; readonly cipher?: undefined }
  | { readonly cipher: NotebookCipher; readonly document?: undefined }

/** A note as the relay is told of it. */
export interface ServerContent {
  readonly title: string
  readonly body: string
  readonly attachments: readonly string[]
}

/**
 * A note as the phone has it. Without a `mutation` the relay has the same, and `deleted`, `moved`, `sent` and `unanswered`
 * are missing. With one, `sent` is about this newest change and `unanswered` about those before it: each stands alone or
 * beside the other. `moved` goes as soon as the text changes too; once the note is `deleted`, it says nothing.
 */
export interface NotebookNote {
  readonly id: string
  /** The relay's revision that this copy is based on; 0 when the relay never had it. */
  readonly version: number
  /** Rises with every change. */
  readonly updated: number
  /** The change that the relay hasn't confirmed yet. */
  readonly mutation: string | null
  readonly deleted?: true
  /** The note that this one was split off from, or the id that its cipher is bound to. */
  readonly sourceId?: string
  readonly attachments?: readonly string[]
  readonly content: NoteContent
  /** The pending change has left the text as the relay knows it, such as a move to another folder: where it was before. */
  readonly moved?: Pick<NotebookPage, 'folder' | 'pinned' | 'tags'>
  /** The pending change was sent, and its answer hasn't come. */
  readonly sent?: true
  /**
   * What was sent without an answer before newer changes took its place, so that it is known again if the relay has it.
   * These are digests: the note may have been locked or deleted since.
   */
  readonly unanswered?: readonly string[]
}

export interface NotebookAccountState {
  readonly notes: readonly NotebookNote[]
  /** How far the relay's changes were read. */
  readonly cursor: number
  /** Folders that the user made, with notes or without. */
  readonly folders: readonly string[]
}

/** Nothing for a locked note. */
export const pageOf = ({ content }: Pick<NotebookNote, 'content'>): NotebookPage | undefined =>
  content.document?.page

/** The id that a note's cipher is bound to; it stays when the note is split off from another. */
export const boundId = ({ id, sourceId }: Pick<NotebookNote, 'id' | 'sourceId'>) => sourceId ?? id

export const newNotebookPage = (title = '', folder = '', tags: readonly string[] = []): NotebookPage => ({
  title,
  folder,
  tags,
  markdown: '',
  pinned: false,
})
