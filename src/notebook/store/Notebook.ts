import { onPageSeen } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { network } from '#platform/network.ts'
import { randomId } from '#platform/randomId.ts'
import type { HttpAuth } from '#relay/link.ts'
import { Listeners } from '#shared/Listeners.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import type { NotebookNote, NotebookPage } from '../notes/note.ts'
import { dropLockedPictures } from '../pictures/keptPictures.ts'
import {
  changeNotePage,
  createNotebookFolder,
  deleteNote,
  mendEarlierNotes,
  type NoteEdit,
  removeNotebookFolder,
  renameNotebookFolder,
  type SavedNote,
  saveNoteContent,
} from './changes.ts'
import { type KeptDraft, KeptDrafts } from './keptDraft.ts'
import { NotebookCopy } from './NotebookCopy.ts'
import { NotebookTable } from './NotebookTable.ts'
import { isPassing, isSilence, NotebookFailure, type NotebookRequest } from './notebookRequest.ts'
import type { Push } from './pushes.ts'
import { loadNoteRevisions, type Pulled, syncNotebook } from './syncNotebook.ts'

/** "offline" means that no answer came; whatever else went wrong stands in the error alone. */
export type SyncStatus = 'idle' | 'saving' | 'pending' | 'synced' | 'offline'

export interface NotebookView {
  /** Whether the phone's notes have been read; before that, there may be no more of them than their cards show. */
  loaded: boolean
  /** All that aren't deleted. A note stays the same object until something of it changes. */
  notes: readonly NotebookNote[]
  /** Folders that the user made. */
  folders: readonly string[]
  sync: {
    status: SyncStatus
    /** What was wrong with the last run. */
    error?: string
  }
}

interface NotebookWorld {
  request: NotebookRequest
  /** Lets the relay convert pictures that this phone can't read. */
  auth?(): HttpAuth | null
  /** Calls back when the relay tells of changes. */
  onChanged(listener: () => void): () => void
  /** Calls back when the relay may be reached again. */
  onLineBack?(listener: () => void): () => void
  isSignedIn(): boolean
  /** Hears whether something waits for the relay, each time that changes. */
  noteUnsent?(isUnsent: boolean): void
  /** Notes that were written while another region was in use, and show only once that has got them. */
  isUnsentElsewhere?(): boolean
  clock?: Clock
  newId?(): string
  onSeen?(listener: () => void): () => void
}

const syncIntervalMs = 30_000
/** A single request that gets lost says little about the network. */
const secondTryMs = 2000

/**
 * The notes of one account at one relay. Every change is stored on the phone first and then sent, also when nobody looks
 * at the notebook any more. `NotebookTable` has them in the phone's database, `NotebookCopy` in memory; a `NotebookEdit` is
 * one change of both, and `syncNotebook` the way to the relay.
 */
export class Notebook extends Store<NotebookView> {
  readonly request: NotebookRequest
  readonly auth: () => HttpAuth | null
  readonly #copy: NotebookCopy
  readonly #drafts: KeptDrafts
  readonly #clock: Clock
  readonly #inTurn = oneAfterAnother()
  readonly #conflicts = new Listeners<[isLeftOpen: boolean]>()
  readonly #refused = new Map<string, unknown>()
  readonly #pulled: Pulled = { cursor: 0, unreadable: new Set() }
  #writes = 0
  #failure: unknown
  /** So many runs in a row have had no answer. */
  #silentRuns = 0
  #isSynced = false
  #isHeard = false
  #toldUnsent: boolean | undefined
  #isWanted = false
  #run: Promise<void> | undefined
  #cancelNext = () => {}

  constructor(
    readonly scope: string,
    private readonly world: NotebookWorld,
  ) {
    super({ loaded: false, notes: [], folders: [], sync: { status: 'idle' } })
    const { auth = () => null, clock = systemClock, newId = randomId, request } = world
    this.request = request
    this.auth = auth
    this.#clock = clock
    // Texts are told apart by their times, however quickly one follows the other.
    let last = 0
    const now = () => {
      last = Math.max(clock.now(), last + 1)
      return last
    }
    const table = new NotebookTable(scope, { now, newId })
    this.#copy = new NotebookCopy(table, () => this.#show())
    this.#copy.onChange(() => {
      void dropLockedPictures(this.#copy.notes.values())
      this.#tellUnsent()
      this.#show()
    })
    this.#drafts = new KeptDrafts(scope)
  }

  /**
   * Calls back when a text became a note of its own, since another device had changed the one it belonged to; with
   * whether that was locked, and the text isn't.
   */
  onConflict = this.#conflicts.add

  /** The note as it was last read from the phone, also when it is deleted but the relay doesn't know yet. */
  stored = (id: string) => this.#copy.notes.get(id)

  /**
   * Stores a text. A function is asked for it when its turn comes, and may take its time, such as for encrypting; it
   * must not wait for another change of the notebook.
   */
  save(edit: NoteEdit): Promise<SavedNote>
  save(edit: () => Promise<NoteEdit | undefined>): Promise<SavedNote | undefined>
  save(edit: NoteEdit | (() => Promise<NoteEdit | undefined>)) {
    return this.#write(async () => {
      const ready = typeof edit === 'function' ? await edit() : edit
      if (!ready) return undefined
      const { saved, isCopied } = await this.#copy.change((notebook) => {
        const before = notebook.notes().length
        const saved = saveNoteContent(notebook, ready)
        return { saved, isCopied: saved.forked && notebook.notes().length > before }
      })
      if (isCopied) this.#tellConflict({ id: ready.id, isReadable: ready.content.document !== undefined })
      return saved
    })
  }

  /**
   * Keeps at once what there may be no time to store. Wherever the app starts next, it is stored then, unless the answer
   * has dropped it.
   */
  keepDraft(draft: KeptDraft) {
    const drop = this.#drafts.keep(draft)
    this.#tellUnsent()
    return drop
  }

  /** Changes the page of a note that isn't open; answers whether that made a difference. */
  changePage = (id: string, change: (page: NotebookPage) => NotebookPage) =>
    this.#write(() => this.#copy.change((notebook) => changeNotePage(notebook, id, change)))

  /** Deletes a note as somebody has seen it; what another device wrote in it since then comes back. */
  remove = (seen: NotebookNote) =>
    this.#write(async () => {
      await this.#copy.change((notebook) => deleteNote(notebook, seen))
      this.#drafts.drop(seen.id)
    })

  createFolder = (path: string) =>
    this.#write(() => this.#copy.change((notebook) => createNotebookFolder(notebook, path)))

  renameFolder = (from: string, to: string) =>
    this.#write(() => this.#copy.change((notebook) => renameNotebookFolder(notebook, from, to)))

  removeFolder = (path: string) =>
    this.#write(() => this.#copy.change((notebook) => removeNotebookFolder(notebook, path)))

  revisions = (note: NotebookNote, before?: number) => loadNoteRevisions(this.request, note, before)

  /** Runs the sync, once more if it is running already. It never fails: what went wrong stands in the snapshot. */
  syncNow = () => {
    this.#isWanted = true
    this.#run ??= this.#syncWhileWanted()
    return this.#run
  }

  /** Runs the sync for somebody who asked: what the relay has refused is sent again too. */
  retry = () => {
    this.#refused.clear()
    return this.syncNow()
  }

  protected override whileHeard() {
    const { onChanged, onSeen = onPageSeen } = this.world
    const sync = () => void this.syncNow()
    // Whoever looks is told at once that there is no network, too.
    const stops = [onChanged(sync), onSeen(sync), network.onChange(() => network.isDown() && sync())]
    this.#isHeard = true
    void this.retry()
    return () => {
      this.#isHeard = false
      for (const stop of stops) stop()
      if (!this.#run) this.#syncLater()
    }
  }

  async #write<Result>(change: () => Promise<Result>) {
    const result = await this.#inTurn(async () => {
      this.#writes++
      this.#show()
      try {
        return await change()
      } finally {
        this.#writes--
        this.#show()
      }
    })
    void this.syncNow()
    return result
  }

  async #syncWhileWanted() {
    this.#cancelNext()
    // It may be back in the middle of a run, too late for what that has asked for.
    const stopListening = this.world.onLineBack?.(this.#syncAnew)
    while (this.#isWanted) {
      this.#isWanted = false
      await this.#sync()
    }
    stopListening?.()
    this.#run = undefined
    this.#syncLater()
  }

  /** How the line was says nothing about how it is now, nor does a run that began before. */
  #syncAnew = () => {
    this.#silentRuns = this.#run ? -1 : 0
    void this.syncNow()
  }

  #syncLater(ms = this.#silentRuns === 1 ? secondTryMs : syncIntervalMs) {
    this.#cancelNext()
    const isWaiting =
      this.#drafts.hasLeft() ||
      [...this.#copy.notes.values()].some(({ mutation }) => mutation !== null && !this.#refused.has(mutation))
    if (!this.world.isSignedIn() || !(this.#isHeard || isWaiting)) return
    const stopTimer = this.#clock.after(ms, () => {
      if (globalThis.document?.hidden && !isWaiting) this.#syncLater(syncIntervalMs)
      else void this.syncNow()
    })
    const stopListening = this.world.onLineBack?.(this.#syncAnew)
    this.#cancelNext = () => {
      stopTimer()
      stopListening?.()
    }
  }

  async #sync() {
    try {
      await this.#copy.refresh()
      if (!this.snapshot().loaded) await this.#copy.change(mendEarlierNotes).catch(() => {})
      await this.#drafts.restore(this).catch(() => {})
      this.#tellUnsent()
      this.change({ loaded: true })
      if (network.isDown()) throw new NotebookFailure('网络错误')
      await syncNotebook({
        notebook: this.#copy,
        request: this.request,
        refused: this.#refused,
        pulled: this.#pulled,
        onConflict: this.#tellConflict,
      })
      this.#failure = undefined
      this.#silentRuns = 0
      this.#isSynced = true
    } catch (failure) {
      this.#failure = failure
      this.#silentRuns = isPassing(failure) ? this.#silentRuns + 1 : 0
    }
    this.#show()
  }

  #tellConflict = ({ id, isReadable }: Pick<Push, 'id' | 'isReadable'>) =>
    this.#conflicts.tell(isReadable && this.#copy.notes.get(id)?.content.cipher !== undefined)

  #isUnsent = () => [...this.#copy.notes.values()].some(({ mutation }) => mutation !== null)

  #show() {
    const { cards, folders } = this.#copy
    const live = cards.filter((note) => !note.deleted)
    const { notes: shown, sync } = this.snapshot()
    const isSame = live.length === shown.length && live.every((note, index) => note === shown[index])
    const error = this.#failure instanceof Error ? this.#failure.message : undefined
    const next = { status: this.#status(), ...(error && { error }) }
    this.change({
      folders,
      ...(!isSame && { notes: live }),
      ...((next.status !== sync.status || next.error !== sync.error) && { sync: next }),
    })
  }

  #tellUnsent() {
    const isUnsent = this.#isUnsent() || this.#drafts.hasAny()
    if (isUnsent === this.#toldUnsent) return
    this.#toldUnsent = isUnsent
    this.world.noteUnsent?.(isUnsent)
  }

  #status(): SyncStatus {
    if (this.#writes > 0) return 'saving'
    if (isSilence(this.#failure)) return 'offline'
    if (this.#isUnsent() || this.world.isUnsentElsewhere?.()) return 'pending'
    return this.#isSynced && !this.#failure ? 'synced' : 'idle'
  }
}
