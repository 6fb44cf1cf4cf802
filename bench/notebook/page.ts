/*
 * Puts a `user` object on the window, through which whoever drives the page signs in, has a Scribe
 * write in the notebook and times how notes open and are saved. `signIn` has to come first,
 * because it fills the `notebook` and `scribe` that the other methods use without checking. What
 * the Scribe reports about its words is passed on to the global `witness`, which this module
 * declares but does not define.
 */
import { seededRandom } from '#im/data/send/testTroubles.ts'
import { type NoteDocument, newNotebookPage } from '#notebook/notes/note.ts'
import type { Notebook } from '#notebook/store/Notebook.ts'
import { notebookOf } from '#notebook/store/notebooks.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { Scribe } from './Scribe.ts'
import type { Witness } from './Typist.ts'

declare global {
  /** Answered by whoever watches the page. */
  const witness: (kind: keyof Witness, words: readonly string[]) => Promise<void>
}

const ctl = new MultiNodeController()
let notebook: Notebook
let scribe: Scribe

const user = {
  async signIn(username: string, password: string, seed: number) {
    const url = relayNodes[0]!.ws
    const { error, token } = await ctl.login(url, username, password, false)
    if (!token) throw new Error(error)
    await ctl.connect(url, token, username, password, 'm-bench')
    notebook = notebookOf(ctl)!
    scribe = new Scribe(notebook, seededRandom(seed), {
      typed: (words) => witness('typed', words),
      stored: (words) => witness('stored', words),
      removing: (words) => witness('removing', words),
    })
  },

  open() {
    notebook.subscribe(() => {})
  },

  act: (word: string) => scribe.act(word),
  texts: () => scribe.texts(),
  sync: () => notebook.snapshot().sync,

  // True means that `leave()` agreed and that the notebook stood at 'synced' right after it; the
  // retry is over before either is asked.
  async settled() {
    await notebook.retry()
    return scribe.leave() && notebook.snapshot().sync.status === 'synced'
  },

  /** How long it takes until the notes can be looked through, and until each can be opened. */
  async opening() {
    const begin = performance.now()
    const when = async (isSo: () => boolean) => {
      // The timeout gives the page a turn between two looks. A bare loop would keep the notes from
      // ever arriving.
      while (!isSo()) await new Promise((resolve) => setTimeout(resolve))
      return performance.now() - begin
    }
    user.open()
    const shown = await when(() => notebook.snapshot().notes.length > 0)
    // Both times count from the same `begin`, so `whole` includes `shown`.
    return { shown, whole: await when(() => notebook.snapshot().loaded) }
  },

  /** How long a note takes to be stored, and how long the page stands still for it. */
  async saving() {
    const { notes } = notebook.snapshot()
    // The middle one: of 5 notes the one at index 2.
    const note = notes[notes.length >> 1]!
    const markdown = `${note.content.document!.page.markdown}.`
    const document: NoteDocument = { page: { ...newNotebookPage('Saved'), markdown }, history: [] }
    let [longest, last] = [0, performance.now()]
    const watch = setInterval(() => {
      const now = performance.now()
      // A tick that comes late shows how long the page stood still before it.
      longest = Math.max(longest, now - last)
      last = now
    })
    const begin = performance.now()
    await notebook.save({ id: note.id, base: note, content: { document } })
    const ms = performance.now() - begin
    // Work that goes on after the save still counts towards `longest`, though no longer towards
    // `ms`.
    await new Promise((resolve) => setTimeout(resolve, 300))
    clearInterval(watch)
    return { ms, longest }
  },
}

Object.assign(window, { user })
