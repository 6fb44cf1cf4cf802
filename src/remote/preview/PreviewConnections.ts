import { oneAfterAnother } from '#shared/oneAfterAnother.ts'

type Ask = () => Promise<unknown>

/** The connections that a page has open. Each asks the computer for one thing at a time, in the page's order. */
export class PreviewConnections {
  readonly #open = new Map<string, ReturnType<typeof oneAfterAnother>>()

  /** Fails when the connection can't be had. */
  open(id: string, ask: Ask) {
    const inTurn = oneAfterAnother()
    this.#open.set(id, inTurn)
    return inTurn(ask).catch((error: unknown) => {
      this.end(id)
      throw error
    })
  }

  send(id: string, ask: Ask) {
    const inTurn = this.#open.get(id)
    const stillOpen = async () => {
      if (this.#open.get(id) === inTurn) await ask()
    }
    void inTurn?.(stillOpen).catch(() => {})
  }

  /** What the page has sent before still goes out. */
  close(id: string, ask: Ask) {
    const inTurn = this.#open.get(id)
    const last = async () => {
      if (this.#open.get(id) !== inTurn) return
      this.end(id)
      await ask()
    }
    void inTurn?.(last).catch(() => {})
  }

  /** It ended at the other side. */
  end = (id: string) => void this.#open.delete(id)
}
