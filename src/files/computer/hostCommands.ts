/** Sends one command to the computer that a transfer is about. */
export type HostCommand = (method: string, params: object, timeoutMs: number) => Promise<unknown>

export const hostFileChunkBytes = 4 * 1024 * 1024
export const hostFileChunksInFlight = 4
export const hostFileCommandTimeoutMs = 120_000
export const maxHostFileBytes = 2 * 1024 ** 3

const pollMs = 50

/** Runs tasks side by side, at most so many; the first failure stops those that haven't begun. */
export class InFlight {
  readonly #running = new Set<Promise<void>>()
  #failure: { error: unknown } | undefined

  constructor(private readonly shouldAbort: (() => boolean) | undefined) {}

  get idle() {
    return this.#running.size === 0
  }

  get open() {
    return !this.#failure && this.#running.size < hostFileChunksInFlight
  }

  start(task: () => Promise<void>) {
    const running: Promise<void> = task()
      .catch((error: unknown) => {
        this.#failure ??= { error }
      })
      .finally(() => this.#running.delete(running))
    this.#running.add(running)
  }

  throwFailure() {
    if (this.#failure) throw this.#failure.error
  }

  /** Settles when a task has ended, or soon when somebody may want to stop. */
  async change() {
    let timer: ReturnType<typeof setTimeout> | undefined
    const poll = this.shouldAbort && new Promise<void>((resolve) => (timer = setTimeout(resolve, pollMs)))
    await Promise.race([...this.#running, ...(poll ? [poll] : [])])
    clearTimeout(timer)
  }
}
