import type { ImConversation } from '#shared/im/conversations.ts'

const catchUpPullBatch = 3

interface Parts {
  refreshConvs(): Promise<readonly ImConversation[] | undefined>
  /** How far a conversation is on the phone; 0 for one that wasn't looked at. */
  localSeq(conv: string): number
  pullConv(conv: string): Promise<void> | undefined
}

/** After an outage, brings every conversation up to date that was looked at and has fallen behind, a few at a time. */
export class ReconnectCatchUp {
  #turn = 0
  #again = false
  #running: Promise<void> | undefined

  constructor(private readonly parts: Parts) {}

  /** Calls during a pass lead to one more. */
  run = (): Promise<void> => {
    this.#again = true
    this.#running ??= this.#pass(this.#turn)
    return this.#running
  }

  /** The link is gone for good. */
  giveUp() {
    this.#turn++
    this.#again = false
    this.#running = undefined
  }

  async #pass(turn: number) {
    while (this.#again) {
      this.#again = false
      const rows = (await this.parts.refreshConvs().catch(() => undefined)) ?? []
      const behind = rows.filter(({ id, lastSeq }) => {
        const through = this.parts.localSeq(id)
        return through > 0 && through < lastSeq
      })
      for (let at = 0; at < behind.length; at += catchUpPullBatch) {
        if (turn !== this.#turn) return
        await Promise.all(behind.slice(at, at + catchUpPullBatch).map(({ id }) => this.parts.pullConv(id)))
      }
      if (turn !== this.#turn) return
    }
    this.#running = undefined
  }
}
