/** One run of a load. */
export interface LoadTurn {
  /** Aborted when nobody wants the answer any more. */
  readonly signal: AbortSignal
  /** Somebody has asked anew meanwhile, so that another run follows. */
  isOutdated(): boolean
}

/** Loads one at a time; all who ask during a run get one more after it. */
export class Reload {
  #running: Promise<void> | undefined
  #turn = new AbortController()
  #again = false

  /** The load tells its failures itself. */
  constructor(private readonly load: (turn: LoadTurn) => Promise<unknown>) {}

  /** Settles when the newest answer is there. */
  refresh = (): Promise<void> => {
    if (this.#running) this.#again = true
    else this.#running = this.#run()
    return this.#running
  }

  /** Begins anew without waiting for the run under way. */
  restart = () => {
    this.#turn.abort()
    return this.refresh()
  }

  /** Ends the run under way. */
  stop() {
    this.#again = false
    this.#turn.abort()
  }

  async #run() {
    try {
      do {
        this.#again = false
        this.#turn = new AbortController()
        const { signal } = this.#turn
        await this.load({ signal, isOutdated: () => this.#again || signal.aborted })
      } while (this.#again)
    } finally {
      this.#running = undefined
    }
  }
}
