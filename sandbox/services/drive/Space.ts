import { randomUUID } from 'node:crypto'
import type { Content } from './contents.ts'

const trashMs = 7 * 86_400_000

export interface Item {
  readonly id: string
  name: string
  /** Folders have none. */
  content?: Content
  /** The folder in which it lies; none at the root. */
  folder?: string | undefined
  at: number
  /** In a group: the member who added it. */
  addedBy?: string
  /** It was shared in from a member's own drive. */
  origin?: 'share'
  /** It lies in the trash, with all that is in it. */
  trashedAt?: number
}

export type File = Item & { content: Content }

export const isFile = (item: Item): item is File => item.content !== undefined

/** A tree of files and folders: somebody's own, or a group's. */
export class Space {
  readonly #items = new Map<string, Item>()

  constructor(private readonly now: () => number) {}

  add(traits: Omit<Item, 'id' | 'at'> & { at?: number }): Item {
    const item = { id: `${traits.content ? 'df' : 'dd'}-${randomUUID()}`, at: this.now(), ...traits }
    this.#items.set(item.id, item)
    return item
  }

  /** The same file again doesn't lie there twice. */
  addOnce(traits: Omit<File, 'id' | 'at'>) {
    const same = this.twin(traits)
    if (!same || same.folder !== traits.folder) return this.add(traits)
    same.at = this.now()
    return same
  }

  /** A file with the same name and content, anywhere outside the trash. */
  twin({ name, content }: Pick<File, 'name' | 'content'>) {
    return this.files.find((file) => file.name === name && file.content === content)
  }

  get #all() {
    for (const item of this.#items.values())
      if (item.trashedAt !== undefined && item.trashedAt + trashMs <= this.now()) this.remove(item)
    return [...this.#items.values()]
  }

  #isTrashed(item: Item): boolean {
    const folder = item.folder === undefined ? undefined : this.#items.get(item.folder)
    return item.trashedAt !== undefined || (folder !== undefined && this.#isTrashed(folder))
  }

  /** Whatever isn't in the trash, newest first. */
  get items() {
    return this.#all.filter((item) => !this.#isTrashed(item)).sort((a, b) => b.at - a.at)
  }

  get files() {
    return this.items.filter(isFile)
  }

  get trash() {
    return this.#all.filter(({ trashedAt }) => trashedAt !== undefined)
  }

  find(id: string | undefined) {
    return this.items.find((item) => item.id === id)
  }

  inFolder(id: string | undefined) {
    return this.items.filter(({ folder }) => folder === id)
  }

  /** With all that it holds, however deep. */
  under(item: Item): Item[] {
    const inside = [...this.#items.values()].filter(({ folder }) => folder === item.id)
    return [item, ...inside.flatMap((one) => this.under(one))]
  }

  remove(item: Item) {
    for (const { id } of this.under(item)) this.#items.delete(id)
  }

  restore(item: Item) {
    delete item.trashedAt
    if (!this.find(item.id)) item.folder = undefined
  }

  /** The bytes that it takes, the trash included. */
  get size() {
    return sizeOf(this.#all)
  }

  get trashSize() {
    return sizeOf(this.#all.filter((item) => this.#isTrashed(item)))
  }
}

export const sizeOf = (items: readonly Item[]) =>
  items.reduce((sum, { content, origin }) => sum + (content && !origin ? content.size : 0), 0)

export const purgeTimeOf = ({ trashedAt = 0 }: Item) => trashedAt + trashMs
