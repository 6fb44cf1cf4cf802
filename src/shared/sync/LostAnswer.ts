import { isUncertain } from '../isUncertain.ts'

/** Something that is on its way, with the ids of those like it that were there before. */
export interface LostSending<What> {
  what: What
  earlier: readonly string[]
}

interface Reply {
  ok?: unknown
  error?: string
  status?: number
}

interface Parts<What> {
  /** The ids of those like it that are there now; fails when they can't be read. */
  find: (lost: LostSending<What>) => Promise<readonly string[]>
  /** What `keep` has stored before the page was loaded anew. */
  lost?: LostSending<What> | undefined
  /** Stores what is on its way, and nothing once its end is certain. */
  keep?: (lost: LostSending<What> | undefined) => void
  /** Whether an answer leaves open if it has arrived. */
  isOpen?: (reply: Reply) => boolean
}

/**
 * For a receiver that would add the same again when it is asked again. Before each try, `arrived()` tells whether the
 * last one has come about though its answer got lost; if not, `send()`. Nothing that is there is ever taken away.
 */
export class LostAnswer<What> {
  #lost: LostSending<What> | undefined

  constructor(private readonly parts: Parts<What>) {
    this.#lost = parts.lost
  }

  get isInDoubt() {
    return this.#lost !== undefined
  }

  /** What was sent in vain, as it seemed, and is there after all. It fails when nobody can tell. */
  async arrived(): Promise<What | undefined> {
    const lost = this.#lost
    if (!lost) return undefined
    const now = await this.parts.find(lost)
    if (now.every((id) => lost.earlier.includes(id))) return undefined
    this.#keep(undefined)
    return lost.what
  }

  /** The answer; a yes also where that got lost and a look shows that it has arrived. */
  async send<Given extends Reply>(
    sending: LostSending<What>,
    ask: () => Promise<Given | undefined>,
  ): Promise<Given | { ok: Record<string, never> } | undefined> {
    this.#keep(sending)
    const answer = await ask()
    if (!answer) return undefined
    const { isOpen = isUncertain } = this.parts
    if (answer.ok || !isOpen(answer)) this.#keep(undefined)
    else if ((await this.arrived().catch(() => undefined)) !== undefined) return { ok: {} }
    return answer
  }

  #keep(lost: LostSending<What> | undefined) {
    this.#lost = lost
    this.parts.keep?.(lost)
  }
}
