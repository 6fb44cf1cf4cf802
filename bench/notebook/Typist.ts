import type { NotebookPage } from '#notebook/notes/note.ts'
import type { OpenNote } from '#notebook/open/OpenNote.ts'

/** Tells the other side, which outlives this page, what happens to the words. */
export interface Witness {
  /** On the screen; a page that ends in good order keeps them. */
  typed(words: readonly string[]): Promise<void>
  stored(words: readonly string[]): Promise<void>
  /** They are about to go, by the will of somebody who sees them. */
  removing(words: readonly string[]): Promise<void>
}

/** Every text that is written is one word, which stands nowhere else. */
export const wordsOf = (page: NotebookPage | undefined): readonly string[] =>
  page?.markdown.match(/w\d+/g) ?? []

/** Types in an open note as its editor does, which reads the text again only when it is told to. */
export class Typist {
  #text = ''
  #loads = -1
  #unstored: string[] = []

  constructor(
    readonly note: OpenNote,
    private readonly witness: Witness,
  ) {
    note.subscribe(() => {
      if (note.snapshot().isDirty || this.#unstored.length === 0) return
      void witness.stored(this.#unstored)
      this.#unstored = []
    })
  }

  /** Adds a line, and takes away the first one if asked to. */
  async type(word: string, removesFirst: boolean) {
    const removed = removesFirst ? wordsOf(this.note.snapshot().draft).slice(0, 1) : []
    await this.witness.removing(removed)
    const { draft, loads, isUnlocked } = this.note.snapshot()
    if (!draft || !this.note.isOpen) return
    if (loads !== this.#loads) this.#text = draft.markdown
    this.#loads = loads
    this.#text = [...this.#text.split('\n').filter((line) => !removed.includes(line)), word].join('\n')
    this.#unstored.push(word)
    this.note.edit({ markdown: this.#text })
    // Of a locked note nothing is kept in clear.
    if (!isUnlocked) void this.witness.typed([word])
  }
}
