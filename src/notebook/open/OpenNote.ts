import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { errorMessage } from '#relay/errors.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import type { PicturePlace } from '../editor/document/PicturePlace.ts'
import { notebookTr } from '../notebookTr.ts'
import { noteAttachmentIds } from '../notes/links.ts'
import {
  boundId,
  type EarlierPage,
  type NotebookNote,
  type NotebookPage,
  type NoteContent,
  type NoteDocument,
  pageOf,
} from '../notes/note.ts'
import { isWritten, normalPage, samePage } from '../notes/pages.ts'
import { longestHistory } from '../notes/serverNote.ts'
import { isCopyOf } from '../store/changes.ts'
import { NoteSeal, openSealed } from '../store/cipher.ts'
import type { Notebook } from '../store/Notebook.ts'
import { draftAfterMove } from './draftAfterMove.ts'
import { LastWords } from './lastWords.ts'

export const noteSnapshotIntervalMs = 45_000
const autosaveMs = 650
const retryMs = 5000

export interface OpenNoteView {
  /** As it was last stored or read; nothing for a new note that wasn't stored yet. */
  stored: NotebookNote | undefined
  /** What is being written; nothing while the note is locked. */
  draft: NotebookPage | undefined
  /** Earlier pages, newest first. */
  history: readonly EarlierPage[]
  /** Something of the draft isn't stored yet. */
  isDirty: boolean
  /** It was opened with its password, and is stored under that. */
  isUnlocked: boolean
  /** Counts how often the text was replaced by something other than its editor. */
  loads: number
  /** Something that the user has asked for is under way; nothing can be written meanwhile. */
  isBusy: boolean
  isAddingPicture: boolean
  error: string | undefined
}

interface SaveOptions {
  /** Keeps the page that was there before in the history, however short it stood. */
  keepsFormer?: boolean
  /** Has the text go out of sight once it is stored. */
  locks?: boolean
  /** Stores it although nothing has changed. */
  always?: boolean
  /** Locks a plain note. */
  password?: string
}

export interface OpenNoteWorld {
  clock?: Clock
  newId?: () => string
  onAppActiveChange?: typeof onAppActiveChange
}

/**
 * A note from opening it to leaving it. All that is written in it goes to this one note, whichever is open by then, and
 * only over the text that it began with: what another device wrote meanwhile stays.
 */
export class OpenNote extends Store<OpenNoteView> {
  /** Names this opening of the note, whose text may have to become another note meanwhile. */
  readonly key: string
  /** Where pictures will stand that are on their way. */
  readonly awaitedPictures = new Set<PicturePlace>()
  /** Its page is there; what is on its way goes on without that. */
  isOpen = false
  readonly #clock: Clock
  readonly #world: OpenNoteWorld
  readonly #inTurn = oneAfterAnother()
  readonly #lastWords = new LastWords(this)
  /** The page that was last stored or opened, or that a new note has begun with; nothing while the note is locked. */
  #page: NotebookPage | undefined
  #password = ''
  #seal: NoteSeal | undefined
  #formerKeptAt = Number.NEGATIVE_INFINITY
  #pictures = 0
  #isStoring = false
  /** Whoever left it had all of it stored, and nothing was written since. */
  #isLeft = false
  #saveError: string | undefined
  #cancelAutosave = () => {}
  #stopFollowing = () => {}
  #stopWatching = () => {}
  #onGone = () => {}

  constructor(
    readonly notebook: Notebook,
    begin: NotebookNote | NotebookPage,
    world: OpenNoteWorld = {},
  ) {
    const stored = 'content' in begin ? (notebook.stored(begin.id) ?? begin) : undefined
    const page = stored ? pageOf(stored) : (begin as NotebookPage)
    super({
      stored,
      draft: page,
      history: stored?.content.document?.history ?? [],
      isDirty: !stored && page !== undefined && isWritten(page, page),
      isUnlocked: false,
      loads: 0,
      isBusy: false,
      isAddingPicture: false,
      error: undefined,
    })
    this.#page = page
    this.#world = world
    this.#clock = world.clock ?? systemClock
    this.key = (world.newId ?? randomId)()
  }

  get id() {
    return this.snapshot().stored?.id ?? this.key
  }

  /** The pictures of a locked note don't stay on the phone. */
  mayKeepPictures = () => this.snapshot().stored?.content.cipher === undefined

  /** Begins to keep step with the notebook; `onGone` hears when the note was deleted in another window of the app. */
  open(onGone: () => void) {
    this.isOpen = true
    this.#onGone = onGone
    this.#stopFollowing()
    this.#stopFollowing = this.notebook.subscribe(this.#follow)
    this.#stopWatching()
    this.#stopWatching = this.#lastWords.watch(this.#world.onAppActiveChange ?? onAppActiveChange)
    this.#follow()
    if (this.snapshot().isDirty) this.#autosaveIn(autosaveMs)
  }

  /**
   * The note is gone from the screen, whatever took it away: what isn't stored yet goes on being stored, and a picture
   * still comes.
   */
  close() {
    this.isOpen = false
    const isAwaiting = this.#pictures > 0
    if (!isAwaiting) this.#stopFollowing()
    const stopWatching = this.#stopWatching
    void this.leave().then((isStored) => isStored && !isAwaiting && stopWatching())
  }

  /** For whoever returns to it: a locked one asks for its password again. Answers whether it can do that. */
  comeBack() {
    if (!this.snapshot().isUnlocked) return true
    if (this.#hasToBeStored()) return false
    this.#hide()
    return true
  }

  /** Stores what there is for somebody who goes elsewhere; answers whether that worked. */
  leave = async () => {
    try {
      while (this.#hasToBeStored()) {
        await this.#save({ keepsFormer: true, always: true })
        this.#isLeft = true
      }
      return true
    } catch {
      return !this.snapshot().isDirty
    }
  }

  edit = (changes: Partial<NotebookPage>) => {
    const { draft } = this.snapshot()
    if (!draft) return
    this.#isLeft = false
    this.#takeDraft({ ...draft, ...changes })
  }

  /** Changes more than letters, such as the folder or a tag: that is stored at once. */
  apply = async (change: (page: NotebookPage) => NotebookPage) => {
    const { draft } = this.snapshot()
    if (!draft) return false
    this.edit(change(draft))
    return this.store()
  }

  /** Brings back an earlier page; the one that it replaces stays in the history. */
  restore = (page: NotebookPage) => {
    this.edit(page)
    this.#reload()
    return this.store({ keepsFormer: true })
  }

  /** Puts something into the text that comes when no editor has it open. A locked text takes nothing. */
  addLate = async (change: (markdown: string) => string) => {
    const { draft, stored } = this.snapshot()
    const isGone = stored ? !isThere(this.notebook.stored(stored.id)) : !draft
    if (isGone || !draft) return isGone
    this.edit({ markdown: change(draft.markdown) })
    this.#reload()
    await this.leave()
    return true
  }

  /** Stores the draft. Answers whether that worked: else the view says why, and it is tried again by itself. */
  store = ({ keepsFormer = false } = {}) =>
    this.#save({ keepsFormer }).then(
      () => true,
      () => false,
    )

  fail = (error: unknown) => this.change({ error: failureText(error) })

  dismissError = () => this.change({ error: undefined })

  unlock = (password: string) => this.unlockBy(async () => password)

  /** Unlocks the note with a password that has to be found out first, such as from a passkey. */
  unlockBy = (find: () => Promise<string>) => this.work(async () => this.#unlock(await find()))

  /** Has whoever wants to read on enter the password. */
  lock = () => this.work(() => this.#save({ keepsFormer: true, locks: true, always: true }))

  /** Locks a plain note, for good. */
  lockWith = (password: string) =>
    this.work(() => this.#save({ keepsFormer: true, locks: true, always: true, password }))

  /** Does what the user has asked for while nothing can be written; answers whether it worked. */
  work = async (action: () => Promise<unknown>) => {
    if (this.snapshot().isBusy) return false
    this.change({ isBusy: true, error: undefined })
    try {
      await action()
      return true
    } catch (error) {
      this.fail(error)
      return false
    } finally {
      this.change({ isBusy: false })
      this.#follow()
    }
  }

  /** Deletes the note; nothing that is on its way to be stored brings it back. */
  remove = () =>
    this.#inTurn(async () => {
      const { stored } = this.snapshot()
      if (stored) await this.notebook.remove(stored)
      this.#cancelAutosave()
      this.#isLeft = true
      this.#hide()
    })

  /** Gives the password to something that keeps it safe, such as a passkey. */
  withPassword = <Result>(use: (password: string) => Promise<Result>) => use(this.#password)

  /** The page of an earlier version at the relay, which may be locked with the same password. */
  pageOfRevision = async (revision: NotebookNote) => {
    const { cipher, document } = revision.content
    return cipher ? (await openSealed(cipher, this.#password, boundId(revision))).page : document.page
  }

  whileAddingPicture = async (add: () => Promise<void>) => {
    this.#pictures++
    this.change({ isAddingPicture: true, error: undefined })
    await add()
    this.#pictures--
    this.change({ isAddingPicture: this.#pictures > 0 })
    this.#lastWords.renew()
    if (!this.isOpen) this.close()
  }

  #hasToBeStored() {
    const { isDirty, isUnlocked } = this.snapshot()
    return isDirty || (isUnlocked && !this.#isLeft)
  }

  #autosaveIn(ms: number) {
    this.#cancelAutosave()
    this.#cancelAutosave = this.#clock.after(ms, () => void this.store())
  }

  #takeDraft(draft: NotebookPage) {
    const { stored } = this.snapshot()
    const isDirty = stored ? !isSame(draft, this.#page) : isWritten(draft, this.#page)
    this.change({ draft, isDirty })
    if (isDirty) return this.#autosaveIn(autosaveMs)
    this.#cancelAutosave()
    this.#lastWords.renew()
  }

  /** Has the editor read the text again, which something else has written. */
  #reload = () => this.change({ loads: this.snapshot().loads + 1 })

  async #save(options: SaveOptions) {
    this.#cancelAutosave()
    try {
      await this.#inTurn(() => this.#store(options))
      if (this.snapshot().error === this.#saveError) this.dismissError()
    } catch (error) {
      this.#saveError = failureText(error)
      this.change({ error: this.#saveError })
      if (this.snapshot().isDirty) this.#autosaveIn(retryMs)
      throw error
    }
  }

  async #store({ keepsFormer, locks, always, password }: SaveOptions): Promise<void> {
    this.#follow()
    const { draft, stored, isDirty } = this.snapshot()
    const isNothing = !stored && !password && !isDirty
    if (!draft || isNothing || !(isDirty || always)) return
    const seal = password ? new NoteSeal(password) : this.#seal
    const now = this.#clock.now()
    const isKept = isDirty && (keepsFormer || now - this.#formerKeptAt >= noteSnapshotIntervalMs)
    let document: NoteDocument | undefined
    this.#isStoring = true
    try {
      const saved = await this.notebook.save(async () => {
        this.#takeMove()
        const { stored: base, isDirty: isWritten } = this.snapshot()
        // Whoever has only read it leaves it as it is, whatever other devices have made of it.
        if (base && !isWritten && !password) return undefined
        document = this.#document(isKept)
        const boundTo = boundId(base ?? { id: this.key })
        const content: NoteContent = seal ? { cipher: await seal.seal(document, boundTo) } : { document }
        const attachments = noteAttachmentIds(document.page.markdown)
        return { id: this.id, base, content, ...(attachments.length > 0 && { attachments }) }
      })
      if (saved && isKept && stored) this.#formerKeptAt = now
      if (password) this.#takePassword(password, seal)
      if (saved) this.#takeStored(saved.note, document!)
    } finally {
      this.#isStoring = false
    }
    // Somebody went on writing.
    if (locks && this.snapshot().isDirty) return this.#store({ locks, always })
    if (locks && seal) this.#hide()
    this.#follow()
  }

  /** What is to be stored: the draft, with the page that it replaces if that is worth keeping. */
  #document(isKept: boolean): NoteDocument {
    const { draft, history, stored } = this.snapshot()
    const former = isKept && stored && this.#page ? [{ at: stored.updated, page: this.#page }] : []
    return { page: normalPage(draft!), history: [...former, ...history].slice(0, longestHistory) }
  }

  /** What was typed stays as it is, also where it is stored in another form. */
  #takeStored(stored: NotebookNote, { page, history }: NoteDocument) {
    this.#page = page
    this.change({ stored, history })
    this.#takeDraft(this.snapshot().draft!)
    this.#lastWords.renew()
  }

  async #unlock(password: string) {
    const { stored } = this.snapshot()
    const cipher = stored?.content.cipher
    if (!cipher) return
    const { page, history } = await openSealed(cipher, password, boundId(stored)).catch(() => {
      throw new Error(notebookTr('密码不正确，或内容已损坏'))
    })
    this.#page = page
    this.#formerKeptAt = this.#clock.now()
    this.#isLeft = false
    this.#takePassword(password)
    this.change({ draft: page, history, isDirty: false })
    this.#reload()
  }

  #takePassword(password: string, seal = new NoteSeal(password)) {
    this.#password = password
    this.#seal = seal
    this.change({ isUnlocked: true })
  }

  #hide() {
    this.#page = undefined
    this.#password = ''
    this.#seal = undefined
    this.change({ draft: undefined, history: [], isDirty: false, isUnlocked: false })
    this.#lastWords.renew()
  }

  /** Takes over what became of the note elsewhere, unless there is something that isn't stored yet. */
  #follow = () => {
    const { stored, isDirty, isBusy } = this.snapshot()
    if (!stored || this.#isStoring || this.#takeMove() || isDirty || isBusy) return
    const now = this.notebook.stored(stored.id)
    if (now === stored) return
    if (now?.deleted) return this.#onGone()
    if (now) this.#load(now)
  }

  /** Goes along with a change that leaves the text alone; answers whether there was one. */
  #takeMove() {
    const isMoved = this.#moved()
    if (isMoved) this.#lastWords.renew()
    return isMoved
  }

  #moved() {
    const { stored, draft } = this.snapshot()
    const found = stored && this.notebook.stored(stored.id)
    if (!stored || found === stored) return false
    const copy = this.notebook.snapshot().notes.find((note) => isCopyOf(note, stored))
    const now = copy ?? found
    if (!now || now.deleted) return false
    if (now.updated === stored.updated) {
      this.change({ stored: now })
      return true
    }
    const { document } = now.content
    const moved = document && draft && this.#page && draftAfterMove(draft, this.#page, document.page)
    if (!moved) return false
    this.#page = document.page
    this.change({ stored: now, history: document.history })
    this.#takeDraft(moved)
    return true
  }

  #load(stored: NotebookNote) {
    this.#hide()
    this.#page = pageOf(stored)
    this.change({ stored, draft: this.#page, history: stored.content.document?.history ?? [] })
    this.#reload()
  }
}

const isThere = (note: NotebookNote | undefined) => note !== undefined && !note.deleted

const isSame = (draft: NotebookPage, page: NotebookPage | undefined) =>
  page !== undefined && samePage(normalPage(draft), normalPage(page))

export const failureText = (error: unknown) => notebookTr(errorMessage(error))
