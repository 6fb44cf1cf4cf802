import { errorMessage, isUnconfirmed, isUnknownMethodError } from '#relay/errors.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type DirectoryListing, drivesPath, entryPath, readDirectoryListing } from './listing.ts'

export type DeleteMode = 'trash' | 'permanent'

/** Asks one computer. */
type AskComputer = (method: string, params: object) => Promise<unknown>

interface FolderView {
  /** What stands in the path field. */
  path: string
  /** The folder that was listed last. */
  listing?: DirectoryListing
  /** The folder that is on its way. */
  reading?: string
  /** What the computer said, and whether it was about listing a folder. */
  error?: { text: string; isUnread: boolean }
}

/** Where somebody is among the folders of one computer. */
export class RemoteFolder extends Store<FolderView> {
  #request = 0
  #wanted = ''
  /** What stood in the path field before anybody typed there. */
  #untyped = ''
  #isMoved = false
  /** A folder that is being made, or was and isn't shown yet. */
  #making: { dir: string; name: string; made: Promise<string | undefined> } | undefined

  constructor(private readonly ask: AskComputer) {
    super({ path: '' })
  }

  type(path: string) {
    this.#isMoved = true
    this.change({ path })
  }

  /** Begins in a folder that may become known late: then nobody is taken away from where they went meanwhile. */
  begin(path: string) {
    if (this.#isMoved) return
    this.#untyped = path
    this.change({ path })
    void this.#list(path)
  }

  open(path: string) {
    this.#isMoved = true
    this.#untyped = this.snapshot().path
    return this.#list(path)
  }

  /** Lists the shown folder again, which stays in sight meanwhile; unless one is already on the way to another. */
  async refresh() {
    const { listing, reading } = this.snapshot()
    if (listing && reading === undefined) await this.#list(listing.path, true)
  }

  /** Tries the folder again that couldn't be listed. */
  retry() {
    if (this.snapshot().error?.isUnread) void this.#list(this.#wanted)
  }

  async #list(wanted: string, isRefresh = false) {
    const request = ++this.#request
    this.#wanted = wanted
    if (!isRefresh) this.#making = undefined
    this.change({ reading: isRefresh ? undefined : wanted, error: undefined })
    try {
      const listing = readDirectoryListing(await this.ask('fs.list', { path: wanted }))
      if (request !== this.#request) return
      if (!listing) throw new Error('电脑的回复看不懂')
      this.change({ listing, reading: undefined })
      if (this.snapshot().path !== this.#untyped) return
      this.#untyped = listing.path
      this.change({ path: listing.path })
    } catch (error) {
      if (request !== this.#request) return
      this.change({ reading: undefined, error: { text: errorMessage(error), isUnread: true } })
    }
  }

  /** The folder that is meant now; none among the drives. */
  get target() {
    const path = this.snapshot().path.trim()
    return path === drivesPath ? '' : path
  }

  /** Makes a folder in the one that is meant, once; the answer is its path, where the computer tells it. */
  make(named: string) {
    const [dir, name] = [this.target, named.trim()]
    if (this.#making?.dir === dir && this.#making.name === name) return this.#making.made
    const made = this.#make(dir, name).catch((error: unknown) => {
      this.#making = undefined
      throw error
    })
    this.#making = { dir, name, made }
    return made
  }

  async #make(dir: string, name: string) {
    try {
      const made = await this.ask('fs.mkdir', { dir, name })
      return isRecord(made) ? filledText(made.path) : undefined
    } catch (error) {
      const path = isUnconfirmed(error) ? await this.#find(dir, name) : undefined
      if (path) return path
      throw error
    }
  }

  /** Deletes a file, or a folder with all that is in it. What went wrong stands in the view. */
  async delete(path: string, mode: DeleteMode) {
    const { listing } = this.snapshot()
    try {
      await this.ask('fs.delete', { path, mode })
    } catch (error) {
      const text = isUnknownMethodError(error)
        ? '这台电脑的 Pemberlo 还不支持删除文件,先把它更新到最新'
        : errorMessage(error)
      // What the computer has done without a word shows in its folder, now or once it is back.
      if (isUnconfirmed(error)) await this.refresh()
      const isLeft = this.snapshot().listing === listing || this.#has(path)
      if (isLeft && !this.snapshot().error) this.change({ error: { text, isUnread: false } })
      return
    }
    await this.refresh()
  }

  #has(path: string) {
    const { listing } = this.snapshot()
    return listing?.entries.some(({ name }) => entryPath(listing, name) === path)
  }

  /** Where something lies that may have been made in the folder that is shown. */
  async #find(dir: string, name: string) {
    await this.refresh()
    const { error, listing } = this.snapshot()
    if (error || listing?.path !== dir) return undefined
    return listing.entries.some((entry) => entry.name === name) ? entryPath(listing, name) : undefined
  }
}
