import { Store } from '#shared/Store.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type KnowledgeQa, readQa } from './knowledgeRecords.ts'
import { SureAdditions } from './SureAdditions.ts'

interface PairsView {
  /** Nothing until they have come. */
  pairs?: readonly KnowledgeQa[]
  error?: unknown
}

/** The questions and answers of one knowledge base. */
export class KnowledgePairs extends Store<PairsView> {
  #loads = 0
  readonly #additions = new SureAdditions({
    known: () => this.snapshot().pairs ?? [],
    read: () => this.#read(),
  })

  constructor(
    private readonly call: KnowledgeCommand,
    private readonly kbId: string,
  ) {
    super({})
  }

  load = async () => {
    const load = ++this.#loads
    try {
      const pairs = await this.#read()
      if (load === this.#loads) this.change({ pairs, error: undefined })
    } catch (error) {
      if (load === this.#loads) this.change({ pairs: this.snapshot().pairs ?? [], error })
    }
  }

  #read = async () => readQa(await this.call('kb.qaList', { kbId: this.kbId }))

  /** Changes the pair, or adds one; true once the computer has it. */
  save = (texts: Pick<KnowledgeQa, 'question' | 'answer'>, pair?: KnowledgeQa) =>
    this.#do(() => {
      if (pair) return this.call('kb.qaUpdate', { id: pair.id, ...texts, tags: pair.tags })
      const { answer, question } = texts
      const isIt = (row: KnowledgeQa) => row.question === question && row.answer === answer
      const add = () => this.call('kb.qaAdd', { kbId: this.kbId, ...texts })
      return this.#additions.add(JSON.stringify([question, answer]), isIt, add)
    })

  delete = (id: string) => this.#do(() => this.call('kb.qaDelete', { id }))

  async #do(order: () => Promise<unknown>) {
    try {
      await order()
    } catch (error) {
      this.change({ error })
      return false
    }
    await this.load()
    return true
  }
}
