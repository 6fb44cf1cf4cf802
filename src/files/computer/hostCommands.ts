import { type Clock, monotonicClock } from '#platform/clock.ts'

/** Sends one command to the computer that a transfer is about. */
export type HostCommand = (method: string, params: object, timeoutMs: number) => Promise<unknown>

export const hostFileChunkBytes = 4 * 1024 * 1024
/** On a slow line: it has two minutes for each piece. */
export const smallHostFileChunkBytes = 512 * 1024
export const hostFileChunksInFlight = 4
export const hostFileCommandTimeoutMs = 120_000
export const maxHostFileBytes = 2 * 1024 ** 3

const pollMs = 50
/** What is under way at once should have arrived by then, for each piece has a time limit. */
const roundMs = 30_000

/**
 * Runs tasks side by side, at most so many, and fewer on a slow line: the first one tells how slow it is. The first failure
 * stops those that haven't begun.
 */
export class InFlight {
  readonly #running = new Set<Promise<void>>()
  #failure: { error: unknown } | undefined

  #most = 1

  constructor(
    private readonly shouldAbort: (() => boolean) | undefined,
    private readonly clock: Pick<Clock, 'now'> = monotonicClock,
  ) {}

  get idle() {
    return this.#running.size === 0
  }

  get open() {
    return !this.#failure && this.#running.size < this.#most
  }

  start(task: () => Promise<void>) {
    const begun = this.clock.now()
    const sharing = this.#running.size + 1
    const running: Promise<void> = task()
      .then(() => {
        const pieceMs = (this.clock.now() - begun) / sharing
        this.#most = Math.max(1, Math.min(hostFileChunksInFlight, Math.floor(roundMs / pieceMs)))
      })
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
