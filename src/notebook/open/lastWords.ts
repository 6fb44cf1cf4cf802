import type { onAppActiveChange } from '#platform/appLifecycle.ts'
import { randomId } from '#platform/randomId.ts'
import { notebookTr } from '../notebookTr.ts'
import type { OpenNote } from './OpenNote.ts'

/** What isn't stored yet of an open note, kept where it outlives a page that ends when the app goes out of sight. */
export class LastWords {
  #drop: (() => void) | undefined

  constructor(private readonly note: OpenNote) {}

  /** Keeps them whenever the app is left, and has them stored; the answer ends that. */
  watch(onActive: typeof onAppActiveChange) {
    const leave = () => {
      const { isDirty, isAddingPicture } = this.note.snapshot()
      if (!isDirty && !isAddingPicture) return
      this.#keep()
      void this.note.store()
    }
    const stop = onActive((isActive) => !isActive && leave())
    const ended = new AbortController()
    window.addEventListener('pagehide', leave, { signal: ended.signal })
    return () => {
      stop()
      ended.abort()
    }
  }

  /** What was kept goes along with its note, and goes away with whatever has made it needless. */
  renew = () => this.#drop && this.#keep()

  /** Of a locked note nothing lies on the phone in clear. A picture that is still on its way ends with the app. */
  #keep() {
    const { id, notebook } = this.note
    const { draft, stored, isAddingPicture, isDirty, isUnlocked } = this.note.snapshot()
    this.#drop?.()
    this.#drop = undefined
    if (!draft || isUnlocked || !(isDirty || isAddingPicture)) return
    const missing = isAddingPicture ? notebookTr('图片没有插入，请重新选择') : ''
    const markdown = [draft.markdown, missing].filter(Boolean).join('\n\n')
    const now = stored && notebook.stored(id)
    // Another device has deleted or locked their note: they become one of their own, as they do when they are stored.
    const isTaken = stored !== undefined && (!now || now.deleted || now.content.cipher !== undefined)
    const belongsTo = isTaken ? { id: randomId(), updated: undefined } : { id, updated: stored?.updated }
    this.#drop = notebook.keepDraft({ ...belongsTo, page: { ...draft, markdown } })
  }
}
