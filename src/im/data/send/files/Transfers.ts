import { Store } from '#shared/Store.ts'

export interface Transfer {
  /** Up to the relay, down from it, or still being prepared by the phone. */
  kind: 'down' | 'prep' | 'up'
  /** 0 to 99: the whole is told by its end. */
  pct: number
  /** What the phone does to prepare it. */
  phase?: string | undefined
}

/** How far files of messages have got on their way, by their ids. */
export class Transfers extends Store<{ running: ReadonlyMap<string, Transfer> }> {
  readonly #cancels = new Map<string, () => void>()

  constructor() {
    super({ running: new Map() })
  }

  isRunning = (fileId: string) => this.#cancels.has(fileId)

  begin(fileId: string, kind: Transfer['kind'], cancel: () => void) {
    this.#cancels.set(fileId, cancel)
    this.#set(fileId, { kind, pct: 0 })
  }

  progress(fileId: string, kind: Transfer['kind'], pct: number, phase?: string) {
    const known = this.snapshot().running.get(fileId)
    const isNews = known?.kind !== kind || known.pct !== pct || known.phase !== phase
    if (known && isNews) this.#set(fileId, { kind, pct, phase })
  }

  end(fileId: string) {
    this.#cancels.delete(fileId)
    this.#set(fileId)
  }

  cancel = (fileId: string) => this.#cancels.get(fileId)?.()

  #set(fileId: string, transfer?: Transfer) {
    const running = new Map(this.snapshot().running)
    if (transfer) running.set(fileId, transfer)
    else running.delete(fileId)
    this.change({ running })
  }
}
