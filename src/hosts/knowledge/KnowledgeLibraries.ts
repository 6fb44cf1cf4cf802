import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type KnowledgeLibrary, readLibraries } from './knowledgeRecords.ts'
import { SureAdditions } from './SureAdditions.ts'

interface LibrariesView {
  /** Nothing until they have come. */
  libraries?: readonly KnowledgeLibrary[]
  /** The folder of the computer that takes documents from the phone; empty when it takes none. */
  inboxDir: string
  /** The library that is open. */
  openId?: string
  /** What went wrong, not translated. */
  error?: string
}

/** The knowledge bases of one computer. */
export class KnowledgeLibraries extends Store<LibrariesView> {
  #loads = 0
  readonly #additions = new SureAdditions({
    known: () => this.snapshot().libraries ?? [],
    read: async () => readLibraries(await this.call('kb.list')).libraries,
    draftId: (name) => this.draftId('new', name),
  })

  constructor(
    readonly call: KnowledgeCommand,
    /** Names what is being written about them. */
    readonly draftId: (...place: string[]) => string,
  ) {
    super({ inboxDir: '' })
  }

  load = async () => {
    const load = ++this.#loads
    try {
      const { libraries, inboxDir } = readLibraries(await this.call('kb.list'))
      if (load !== this.#loads) return
      const { openId } = this.snapshot()
      const isThere = libraries.some(({ id }) => id === openId)
      this.change({ libraries, inboxDir, openId: isThere ? openId : undefined, error: undefined })
    } catch (error) {
      if (load !== this.#loads) return
      this.change({ libraries: this.snapshot().libraries ?? [], error: errorMessage(error) })
    }
  }

  open = (openId: string) => this.change({ openId })

  /** Leaves a library; another one that was opened since stays. */
  close(id: string) {
    if (id === this.snapshot().openId) this.change({ openId: undefined })
  }

  /** True once it is there. */
  create = async (named: string) => {
    const name = named.trim()
    try {
      await this.#additions.add(
        name,
        (library) => library.name === name,
        () => this.call('kb.create', { name }),
      )
    } catch (error) {
      this.change({ error: errorMessage(error) })
      return false
    }
    await this.load()
    return true
  }
}
