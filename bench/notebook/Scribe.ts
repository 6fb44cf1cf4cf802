import {
  boundId,
  type NotebookNote,
  type NotebookPage,
  type NoteDocument,
  newNotebookPage,
} from '#notebook/notes/note.ts'
import { encryptNoteText, openSealed } from '#notebook/store/cipher.ts'
import type { Notebook } from '#notebook/store/Notebook.ts'

const password = 'secret'
const folders = ['工作', '工作/例会', '家', '旅行']

/** Tells the other side, which outlives this page, what is about to be removed and what was stored. */
export interface Witness {
  removing(words: readonly string[]): Promise<void>
  stored(words: readonly string[]): Promise<void>
}

/** Every text that is written is one word, which stands nowhere else. */
export const wordsOf = (page: NotebookPage | undefined) => page?.markdown.match(/w\d+/g) ?? []

/** Somebody who writes, moves, locks and deletes notes as chance has it. */
export class Scribe {
  constructor(
    private readonly notebook: Notebook,
    private readonly random: () => number,
    private readonly witness: Witness,
  ) {}

  /** Does one thing; the word is written if it is about writing. */
  async act(word: string) {
    const note = this.#oneOf(this.notebook.snapshot().notes)
    const chance = this.random()
    if (!note || chance < 0.08) return this.#write(undefined, word)
    if (chance < 0.8) return this.#write(note, word)
    if (chance < 0.84) return this.#write(note, word, true)
    if (chance < 0.89) return this.#remove(note)
    if (chance < 0.94)
      return this.notebook.changePage(note.id, (page) => ({
        ...page,
        folder: this.#folder(),
        pinned: !page.pinned,
      }))
    if (chance < 0.96) return this.notebook.createFolder(this.#folder())
    if (chance < 0.98) return this.notebook.renameFolder(this.#folder(), this.#folder())
    return this.notebook.removeFolder(this.#folder())
  }

  /** All that there is to read, of locked notes too. */
  async texts() {
    const { notes } = this.notebook.snapshot()
    const rows = await Promise.all(
      notes.map(async (note) => {
        const document = await this.#read(note)
        return { id: note.id, version: note.version, page: document.page }
      }),
    )
    return rows.sort((a, b) => (a.id < b.id ? -1 : 1))
  }

  /** Writes for a while on what stood there at the beginning, storing it now and then. */
  async #write(opened: NotebookNote | undefined, word: string, locks = false) {
    let [base, id] = [opened, opened?.id ?? crypto.randomUUID()]
    let { page, history } = opened ? await this.#read(opened) : newDocument(this.#folder())
    const isLocked = locks || Boolean(opened?.content.cipher)
    const rounds = isLocked ? 1 : 1 + Math.floor(this.random() * 3)
    for (let round = 0; round < rounds; round++) {
      await new Promise((resolve) => setTimeout(resolve, this.random() * 150))
      const removed = this.random() < 0.3 ? wordsOf(page).slice(0, 1) : []
      const written = `${word}${round}`
      await this.witness.removing(removed)
      const kept = page.markdown.split('\n').filter((line) => !removed.includes(line))
      page = { ...page, markdown: [...kept, written].join('\n') }
      const document: NoteDocument = { page, history }
      const content = isLocked
        ? { cipher: await encryptNoteText(JSON.stringify(document), password, boundId(base ?? { id })) }
        : { document }
      const { note } = await this.notebook.save({ id, base, content })
      await this.witness.stored([written])
      ;[base, id] = [note, note.id]
    }
  }

  async #remove(note: NotebookNote) {
    const seen = wordsOf((await this.#read(note)).page)
    if (this.notebook.stored(note.id) !== note) return
    await this.witness.removing(seen)
    await this.notebook.remove(note.id)
  }

  async #read({ content, ...note }: NotebookNote): Promise<NoteDocument> {
    return content.document ?? (await openSealed(content.cipher, password, boundId(note)))
  }

  #oneOf = <Item>(items: readonly Item[]) => items[Math.floor(this.random() * items.length)]

  #folder = () => this.#oneOf(folders)!
}

const newDocument = (folder: string): NoteDocument => ({ page: newNotebookPage('', folder), history: [] })
