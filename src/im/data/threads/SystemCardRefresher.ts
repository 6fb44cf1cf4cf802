import { systemCardOf } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { Thread } from './Thread.ts'

const blockSize = 50
const mostBlocks = 2
const mostRounds = 2

const blockOf = (seq: number) => Math.floor((seq - 1) / blockSize)

/** Which cards have changed, as far as anybody knows. */
interface CardFilter {
  org?: string | undefined
  approval?: unknown
}

function isCard({ quote, seq, type }: ImMessage, { approval, org }: CardFilter) {
  const card = type === 'system' && seq > 0 ? systemCardOf(quote) : undefined
  if (card?.kind !== 'approval' && card?.kind !== 'payslip') return false
  return (org === undefined || card.org === org) && (approval === undefined || card.id === approval)
}

/** Keeps the cards of approvals and payslips true: their state changes long after they were posted. */
export class SystemCardRefresher {
  readonly #running = new Map<string, Promise<void>>()
  readonly #isDirty = new Set<string>()
  #visible: { conv: string; seqs: readonly number[]; blocks: string } | undefined

  constructor(private readonly threadOf: (conv: string) => Pick<Thread, 'reread' | 'snapshot'>) {}

  /** Asks for the cards of a conversation again, those in sight first. What is asked meanwhile follows once. */
  refresh = (conv: string, filter: CardFilter = {}): Promise<void> => {
    const running = this.#running.get(conv)
    if (running) {
      this.#isDirty.add(conv)
      return running
    }
    const run = this.#run(conv, filter).finally(() => this.#running.delete(conv))
    this.#running.set(conv, run)
    return run
  }

  /** The screen tells which messages are in sight. */
  noteVisibleBlocks = (conv: string, seqs: readonly number[]) => {
    const blocks = [...new Set(seqs.map(blockOf))].join()
    const isNew = conv !== this.#visible?.conv || blocks !== this.#visible.blocks
    this.#visible = { conv, seqs, blocks }
    if (blocks && isNew) void this.refresh(conv)
  }

  async #run(conv: string, filter: CardFilter) {
    for (let round = 0; round < mostRounds; round++) {
      this.#isDirty.delete(conv)
      const thread = this.threadOf(conv)
      for (const block of this.#blocksOf(conv, thread, round ? {} : filter))
        await thread.reread(block * blockSize + 1)
      if (!this.#isDirty.has(conv)) return
    }
  }

  #blocksOf(conv: string, thread: Pick<Thread, 'snapshot'>, filter: CardFilter) {
    const inSight = new Set(this.#visible?.conv === conv ? this.#visible.seqs : [])
    const seqs = thread
      .snapshot()
      .rows.filter((row) => isCard(row, filter))
      .map(({ seq }) => seq)
      .sort((a, b) => Number(inSight.has(b)) - Number(inSight.has(a)) || b - a)
    return [...new Set(seqs.map(blockOf))].slice(0, mostBlocks)
  }
}
