import { boundId, type NotebookNote, type NoteDocument } from '#notebook/notes/note.ts'
import { NotebookDesk } from '#notebook/open/NotebookDesk.ts'
import { openSealed } from '#notebook/store/cipher.ts'
import type { Notebook } from '#notebook/store/Notebook.ts'
import { Typist, type Witness, wordsOf } from './Typist.ts'

const password = 'secret'
const folders = ['工作', '工作/例会', '家', '旅行']

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Somebody who writes, moves, locks and deletes notes as chance has it, by what the notebook's screen offers. */
export class Scribe {
  readonly #desk: NotebookDesk
  #typist: Typist | undefined

  constructor(
    private readonly notebook: Notebook,
    private readonly random: () => number,
    private readonly witness: Witness,
  ) {
    this.#desk = new NotebookDesk(notebook, { say: () => {} })
    this.#desk.coversList = true
    this.#desk.attend()
  }

  /** Does one thing; the word is written if it is about writing. */
  async act(word: string) {
    const note = this.#oneOf(this.notebook.snapshot().notes)
    const chance = this.random()
    if (!note || chance < 0.08) return this.#write(undefined, word)
    if (chance < 0.78) return this.#write(note, word)
    if (chance < 0.82) return this.#lock(note)
    if (chance < 0.87) return this.#remove(note)
    if (chance < 0.9) return this.#desk.move(note, this.#folder())
    if (chance < 0.93) return this.#desk.togglePin(note)
    if (chance < 0.95) return this.#desk.createFolder(this.#folder())
    if (chance < 0.97) return this.#desk.renameFolder(this.#folder(), this.#folder())
    if (chance < 0.98) return this.#desk.removeFolder(this.#folder())
    return this.#desk.showList()
  }

  /** Goes back to the list; answers whether nothing is being written any more. */
  leave() {
    this.#desk.showList()
    return this.#top() === undefined
  }

  /** All that there is to read, of locked notes too. */
  async texts() {
    const { notes } = this.notebook.snapshot()
    const rows = await Promise.all(
      notes.map(async (note) => {
        const { page } = await this.#read(note)
        return { id: note.id, version: note.version, page }
      }),
    )
    return rows.sort((a, b) => (a.id < b.id ? -1 : 1))
  }

  /** Writes for a while; what isn't stored by then is, once another note is opened. */
  async #write(note: NotebookNote | undefined, word: string) {
    const typist = await this.#open(note)
    if (!typist) return
    const rounds = 1 + Math.floor(this.random() * 3)
    for (let round = 0; round < rounds; round++) {
      await typist.type(`${word}${round}`, this.random() < 0.3)
      await pause(this.random() * (this.random() < 0.2 ? 1000 : 150))
    }
  }

  async #lock(note: NotebookNote) {
    const typist = await this.#open(note)
    if (typist?.note.snapshot().isUnlocked) await typist.note.lock()
    else await typist?.note.lockWith(password)
  }

  /** The one that is open, or another; not if something has come into it since it was read. */
  async #remove(note: NotebookNote) {
    const top = this.#top()
    const open = top?.id === note.id ? top : undefined
    const { draft, stored = note } = open?.snapshot() ?? {}
    const seen = wordsOf(draft ?? (await this.#read(stored)).page)
    await this.witness.removing(seen)
    const now = open?.snapshot() ?? { draft, stored }
    const isSeen = now.draft ? wordsOf(now.draft).every((word) => seen.includes(word)) : now.stored === stored
    if (isSeen) await this.#desk.remove(note)
  }

  /** Opens a note to write in; there is none when it was closed or locked at that moment. */
  async #open(note: NotebookNote | undefined) {
    const former = this.#top()
    if (note) this.#desk.openNote(note)
    else this.#desk.newNote({ folder: this.#folder() })
    while (note?.id !== former?.id && former && this.#top() === former) await pause(10)
    const open = this.#top()
    if (!open) return undefined
    if (open !== this.#typist?.note) this.#typist = new Typist(open, this.witness)
    if (!open.snapshot().draft) await open.unlock(password)
    return this.#typist
  }

  #top = () => this.#desk.pages.snapshot().open.at(-1)

  async #read({ content, ...note }: NotebookNote): Promise<NoteDocument> {
    return content.document ?? (await openSealed(content.cipher, password, boundId(note)))
  }

  #oneOf = <Item>(items: readonly Item[]) => items[Math.floor(this.random() * items.length)]

  #folder = () => this.#oneOf(folders)!
}
