import { Store } from '#shared/Store.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type KnowledgeQa, readQa } from './knowledgeRecords.ts'

interface PairsView {
  /** Nothing until they have come. */
  pairs?: readonly KnowledgeQa[]
  error?: unknown
}

/** The questions and answers of one knowledge base. */
export class KnowledgePairs extends Store<PairsView> {
  #loads = 0

  constructor(
    private readonly call: KnowledgeCommand,
    private readonly kbId: string,
  ) {
    super({})
  }

  load = async () => {
    const load = ++this.#loads
    try {
      const pairs = readQa(await this.call('kb.qaList', { kbId: this.kbId }))
      if (load === this.#loads) this.change({ pairs, error: undefined })
    } catch (error) {
      if (load === this.#loads) this.change({ pairs: this.snapshot().pairs ?? [], error })
    }
  }

  /** Changes the pair, or adds one; true once the computer has it. */
  save = (texts: Pick<KnowledgeQa, 'question' | 'answer'>, pair?: KnowledgeQa) =>
    pair
      ? this.#order('kb.qaUpdate', { id: pair.id, ...texts, tags: pair.tags })
      : this.#order('kb.qaAdd', { kbId: this.kbId, ...texts })

  delete = (id: string) => this.#order('kb.qaDelete', { id })

  async #order(method: string, params: object) {
    try {
      await this.call(method, params)
    } catch (error) {
      this.change({ error })
      return false
    }
    await this.load()
    return true
  }
}
