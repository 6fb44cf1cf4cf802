import { Store } from '#shared/Store.ts'
import { Over } from '#ui/layers/Over.tsx'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { notebookTr } from '../notebookTr.ts'
import { isWithin, movePageToFolder, normalizeFolderPath, noteInboxTag, userTags } from '../notes/folders.ts'
import { findNoteByTitle } from '../notes/links.ts'
import { type NotebookNote, type NotebookPage, newNotebookPage, pageOf } from '../notes/note.ts'
import type { Notebook } from '../store/Notebook.ts'
import { firstChoice, type ListChoice, noFilters } from './ListChoice.ts'
import { noteWasLeft, unstoredNote } from './leftNotes.ts'
import { failureText, OpenNote, type OpenNoteWorld } from './OpenNote.ts'

/** A sheet or dialog that organises notes. */
export type NotebookSheet =
  /** Where a note goes, be it the open one or another. */
  | { kind: 'move'; note: NotebookNote | undefined }
  /** The tags of the open note. */
  | { kind: 'tags' }
  | { kind: 'newFolder' }
  | { kind: 'folder'; path: string }
  /** Asks before a note is deleted. */
  | { kind: 'delete'; note: NotebookNote | undefined }

interface NotebookDeskView {
  list: ListChoice
}

interface DeskWorld extends OpenNoteWorld {
  /** Tells the user a short outcome. */
  say: (text: string) => void
  /** Asks somebody who wants to leave a note that can't be stored; answers whether the text is safe elsewhere. */
  saveElsewhere?: (note: OpenNote) => Promise<boolean>
}

/** What somebody does with a notebook on the screen: the note that is open, the choice in the list, the open sheet. */
export class NotebookDesk extends Store<NotebookDeskView> {
  /** The open note; one at a time. */
  readonly pages = new OpenPages<OpenNote>((note) => note.key)
  readonly sheet = new Over<NotebookSheet>()
  /** There is no room for both: an open note lies over the list. */
  coversList = false
  #open: OpenNote | undefined
  #stopAsking = () => {}
  #stopWaiting = () => {}
  #wasAnyOpened = false

  constructor(
    readonly notebook: Notebook,
    private readonly world: DeskWorld,
  ) {
    super({ list: firstChoice })
  }

  /** Follows what is open from now on; the answer ends that and stores what was being written. */
  attend = () => {
    const stop = this.pages.subscribe(this.#follow)
    this.#follow()
    return () => {
      stop()
      this.#stopWaiting()
      this.#leaveTo(undefined)
    }
  }

  openNote = (note: NotebookNote) => {
    if (note.id === this.#open?.id) return
    if (this.notebook.snapshot().loaded) this.#show(note)
    else this.#showOnceRead(note)
  }

  newNote = ({ title = '', folder = '' } = {}) => {
    const { tag } = this.snapshot().list
    this.choose({ source: undefined })
    if (folder) this.#expand(folder)
    this.#show(newNotebookPage(title, normalizeFolderPath(folder), tag === undefined ? [] : [tag]))
  }

  /** Follows a link by its title: to the note, to those that share the title, or to a new one. */
  visitTitle = (title: string) => {
    const { notes } = this.notebook.snapshot()
    const note = findNoteByTitle(notes, title)
    if (note) return this.openNote(note)
    if (!notes.some((other) => pageOf(other)?.title === title)) return this.newNote({ title })
    this.choose({ ...noFilters, query: title })
    this.showList()
  }

  /** Brings the list into sight. */
  showList = () => {
    if (this.#open && this.coversList) this.pages.leave(this.pages.visitOf(this.#open))
  }

  /** For whoever has room for a note beside the list and hasn't opened any yet: the one that was written last. */
  openLatest = () => {
    if (this.#wasAnyOpened) return
    const own = this.notebook.snapshot().notes.filter((note) => pageOf(note) && !noteInboxTag(pageOf(note)))
    const latest = own.reduce<NotebookNote | undefined>(
      (last, note) => (last && last.updated >= note.updated ? last : note),
      undefined,
    )
    if (latest) this.openNote(latest)
  }

  /** Stores what is being written, for somebody who leaves the notebook. */
  leave = () => (this.#open ? this.#mayLeave(this.#open) : true)

  choose = (changes: Partial<ListChoice>) => this.change({ list: { ...this.snapshot().list, ...changes } })

  togglePin = async (note: NotebookNote | undefined) => {
    const page = this.#pageOf(note)
    const isPinned = !page?.pinned
    if (page && (await this.#changePage(note, (page) => ({ ...page, pinned: isPinned }))))
      this.#say(isPinned ? '已置顶' : '已取消置顶')
  }

  /** Answers whether the choice stands: an open note holds on to it, though it can't be stored yet. */
  move = async (note: NotebookNote | undefined, path: string) => {
    const folder = normalizeFolderPath(path)
    const page = this.#pageOf(note)
    if (!page) return false
    const isInInbox = noteInboxTag(page) !== undefined
    if (!isInInbox && normalizeFolderPath(page.folder) === folder) return true
    if (folder) this.#expand(folder)
    if (!(await this.#changePage(note, (page) => movePageToFolder(page, folder))))
      return this.#openOne(note) !== undefined
    if (folder)
      this.world.say(`${notebookTr(isInInbox ? '已移入「' : '已移至「')}${folder}${notebookTr('」', '')}`)
    else this.#say(isInInbox ? '已移入主目录' : '已移至根目录')
    return true
  }

  removeTag = (tag: string) =>
    this.#changePage(undefined, (page) => ({ ...page, tags: page.tags.filter((other) => other !== tag) }))

  /** Gives the open note these tags of the user; in an inbox it stays there. */
  setTags = (tags: readonly string[]) =>
    this.#changePage(undefined, (page) => {
      const inbox = noteInboxTag(page)
      return { ...page, tags: [...userTags(tags), ...(inbox ? [inbox] : [])] }
    })

  /** Answers whether it could be stored; what can't be a name needs no folder. */
  createFolder = async (path: string) => {
    const folder = normalizeFolderPath(path)
    if (!folder) return true
    if (!(await this.#works(() => this.notebook.createFolder(folder)))) return false
    this.#expand(folder)
    this.choose({ ...noFilters, tab: 'tree' })
    this.#say('已创建文件夹')
    return true
  }

  renameFolder = async (from: string, to: string) => {
    const rename = () => this.notebook.renameFolder(from, to)
    const isDone = (await this.#isStored()) && (await this.#works(rename))
    if (isDone) this.#say('文件夹已更新')
    return isDone
  }

  removeFolder = async (path: string) => {
    const remove = () => this.notebook.removeFolder(path)
    if ((await this.#isStored()) && (await this.#works(remove))) this.#say('已移除文件夹')
  }

  /** Asks before it deletes a note, or the open one; an empty one, or one that has gone elsewhere, just goes. */
  askToRemove = async (note: NotebookNote | undefined) => {
    const open = this.#openOne(note)
    if (open && !this.notebook.stored(open.id)) {
      // What was typed in it becomes a note first, so that it doesn't go without a question.
      if (!(await open.store()) || open !== this.#openOne(note)) return
    }
    if (!open || this.notebook.stored(open.id)) return this.sheet.open({ kind: 'delete', note })
    await open.remove()
    this.pages.close(open)
  }

  /** Deletes a note, or the open one; answers whether that worked. */
  remove = async (note: NotebookNote | undefined) => {
    const open = this.#openOne(note)
    const remove = async () => (open ? open.remove() : note && this.notebook.remove(note))
    if (!(await this.#works(remove))) return false
    if (open) this.pages.close(open)
    this.#say('已删除笔记')
    return true
  }

  #say = (text: string) => this.world.say(notebookTr(text))

  #isStored = () => this.#open?.store() ?? true

  async #works(action: () => Promise<unknown>) {
    try {
      await action()
      return true
    } catch (error) {
      this.world.say(failureText(error))
      return false
    }
  }

  /** Until the notes have been read, no more of this one is known than its card shows. */
  #showOnceRead({ id }: NotebookNote) {
    this.#stopWaiting()
    this.#stopWaiting = this.notebook.subscribe(() => {
      if (!this.notebook.snapshot().loaded) return
      const note = this.notebook.stored(id)
      if (note) this.#show(note)
      else this.#stopWaiting()
    })
  }

  #show(begin: NotebookNote | NotebookPage) {
    this.#stopWaiting()
    if (this.#open?.snapshot().isBusy) return
    this.#wasAnyOpened = true
    const left = 'id' in begin ? unstoredNote(this.notebook, begin.id) : undefined
    const note = left?.comeBack() ? left : new OpenNote(this.notebook, begin, this.world)
    this.pages.openFrom(undefined, note)
  }

  #follow = () => {
    const open = this.pages.snapshot().open.at(-1)
    if (open !== this.#open) this.#leaveTo(open)
  }

  #leaveTo(next: OpenNote | undefined) {
    this.#stopAsking()
    if (this.#open) {
      this.#open.close()
      noteWasLeft(this.#open)
    }
    this.#open = next
    if (!next) return
    next.open(() => this.pages.close(next))
    this.#stopAsking = this.#askWhileUnstored(next)
  }

  #mayLeave = async (note: OpenNote) =>
    (await note.leave()) || ((await this.world.saveElsewhere?.(note)) ?? false)

  /** A note stays open until its text is safe. One that is at rest has nothing to say, so that it follows the finger. */
  #askWhileUnstored(note: OpenNote) {
    let withdraw: (() => void) | undefined
    const follow = () => {
      const { isDirty, isUnlocked } = note.snapshot()
      if (isDirty || isUnlocked) withdraw ??= this.pages.visitOf(note).ask(() => this.#mayLeave(note))
      else {
        withdraw?.()
        withdraw = undefined
      }
    }
    const stop = note.subscribe(follow)
    follow()
    return () => {
      stop()
      withdraw?.()
    }
  }

  #openOne = (note: NotebookNote | undefined) =>
    note === undefined || note.id === this.#open?.id ? this.#open : unstoredNote(this.notebook, note.id)

  #pageOf(note: NotebookNote | undefined) {
    const open = this.#openOne(note)
    return open ? open.snapshot().draft : note && pageOf(this.notebook.stored(note.id) ?? note)
  }

  /** Through the draft where that is open: it may hold more than what is stored. */
  async #changePage(note: NotebookNote | undefined, change: (page: NotebookPage) => NotebookPage) {
    const open = this.#openOne(note)
    if (open) return open.apply(change)
    let isChanged = false
    const write = async () => {
      if (note) isChanged = await this.notebook.changePage(note.id, change)
    }
    return (await this.#works(write)) && isChanged
  }

  #expand(folder: string) {
    const collapsed = [...this.snapshot().list.collapsed].filter((path) => !isWithin(folder, path))
    this.choose({ collapsed: new Set(collapsed) })
  }
}
