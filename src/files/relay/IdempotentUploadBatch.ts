/*
 * Runs one upload at a time and tells how it ended as an outcome instead of throwing the run's
 * error. The batch outlives its run, even a successful one, so equal items for the same target
 * keep their id until another batch or `cancel` replaces it. `#running` holds the controller of
 * the current run and turns others away.
 */
import { errorMessage } from '#relay/errors.ts'

export type UploadBatchOutcome<Refs> =
  /** Another batch is still on its way. */
  | { kind: 'busy' }
  | { kind: 'cancelled' }
  | { kind: 'uploaded'; refs: Refs }
  | { kind: 'failed'; message: string; cause: unknown }

interface Batch {
  items: readonly unknown[]
  target: string
  requestId: string
}

/** Uploads one batch at a time, under the same id as long as it is the same batch: the receiver knows a retry by it. */
export class IdempotentUploadBatch {
  #batch: Batch | undefined
  #running: AbortController | undefined

  constructor(private readonly mintRequestId: () => string) {}

  async upload<Refs>(
    items: readonly unknown[],
    target: string,
    run: (requestId: string, signal: AbortSignal) => Promise<Refs>,
  ): Promise<UploadBatchOutcome<Refs>> {
    if (this.#running) return { kind: 'busy' }
    if (!isBatchOf(this.#batch, items, target)) {
      // The copy keeps the comparison right if the caller changes its array later.
      this.#batch = { items: [...items], target, requestId: this.mintRequestId() }
    }
    const { requestId } = this.#batch!
    const controller = new AbortController()
    const { signal } = controller
    this.#running = controller
    // Ends the wait even if `run` ignores the signal.
    const cancelled = new Promise<UploadBatchOutcome<Refs>>((resolve) =>
      signal.addEventListener('abort', () => resolve({ kind: 'cancelled' }), { once: true }),
    )
    // Calling `run` inside `then` turns a synchronous throw into a failure as well.
    const ended = Promise.resolve()
      .then(() => run(requestId, signal))
      .then(
        (refs): UploadBatchOutcome<Refs> => ({ kind: 'uploaded', refs }),
        (error: unknown): UploadBatchOutcome<Refs> =>
          signal.aborted
            ? { kind: 'cancelled' }
            : { kind: 'failed', message: errorMessage(error), cause: causeOf(error) },
      )
    const outcome = await Promise.race([cancelled, ended])
    // After a cancel another upload may already be running, and its controller must stay.
    if (this.#running === controller) this.#running = undefined
    return outcome
  }

  cancel() {
    this.#running?.abort()
    this.#running = undefined
    this.#batch = undefined
  }
}

const isBatchOf = (batch: Batch | undefined, items: readonly unknown[], target: string) =>
  batch?.target === target &&
  batch.items.length === items.length &&
  batch.items.every((item, at) => item === items[at])

const causeOf = (error: unknown) => (error instanceof Error ? (error.cause ?? error) : error)
