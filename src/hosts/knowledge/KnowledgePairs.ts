import { Store } from '#shared/Store.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type KnowledgeQa, readQa } from './knowledgeRecords.ts'
import { SureAdditions } from './SureAdditions.ts'

interface PairsView {
  /** Nothing until they have come. */
  pairs?: readonly KnowledgeQa[]
  error?: unknown
}

/** Those on screen: they show as well what an earlier visit has ordered. */
const shown = new Set<KnowledgePairs>()

/** The questions and answers of one knowledge base. */
export class KnowledgePairs extends Store<PairsView> {
  #loads = 0
  readonly #additions = new SureAdditions({
    known: () => this.snapshot().pairs ?? [],
    read: () => this.#read(),
    draftId: (name) => this.draftId(name),
  })

  constructor(
    private readonly call: KnowledgeCommand,
    private readonly kbId: string,
    /** Names a pair that is being written. */
    private readonly draftId: (pairId: string) => string,
  ) {
    super({})
  }

  /** From here to the returned end they are on screen. */
  enter = () => {
    shown.add(this)
    return () => void shown.delete(this)
  }

  /** Answers with them, if they have come; a later reading may be the one that is shown. */
  load = async () => {
    const load = ++this.#loads
    try {
      const pairs = await this.#read()
      if (load === this.#loads) this.change({ pairs, error: undefined })
      return pairs
    } catch (error) {
      if (load === this.#loads) this.change({ pairs: this.snapshot().pairs ?? [], error })
    }
  }

  #read = async () => readQa(await this.call('kb.qaList', { kbId: this.kbId }))

  /** Changes the pair, or adds one; true once the computer has it. */
  save = ({ answer, question }: Pick<KnowledgeQa, 'question' | 'answer'>, pair?: KnowledgeQa) => {
    const isIt = (row: KnowledgeQa) => row.question === question && row.answer === answer
    const texts = { question, answer }
    return this.#do(
      () => {
        if (pair) return this.call('kb.qaUpdate', { id: pair.id, ...texts, tags: pair.tags })
        const add = () => this.call('kb.qaAdd', { kbId: this.kbId, ...texts })
        return this.#additions.add(JSON.stringify([question, answer]), isIt, add)
      },
      (pairs) => pair !== undefined && pairs.some((row) => row.id === pair.id && isIt(row)),
    )
  }

  delete = (id: string) =>
    this.#do(
      () => this.call('kb.qaDelete', { id }),
      (pairs) => pairs.every((row) => row.id !== id),
    )

  async #do(order: () => Promise<unknown>, isDone: (pairs: readonly KnowledgeQa[]) => boolean) {
    const error = await order().then(
      () => undefined,
      (error: unknown) => error,
    )
    // What the computer has done without a word shows in its list, and so does what somebody else was faster with.
    const now = await this.load()
    for (const other of shown) if (other !== this) void other.load()
    if (error === undefined || (now && isDone(now))) return true
    this.change({ error })
    return false
  }
}
