/*
 * Runs one read under a time limit and the signal of whoever wants the result. The end of the
 * read, the limit and an abort all lead to `#settle`; the first to arrive stores the fix, removes
 * timer and listener and resolves `settled`, and later ones are ignored.
 */
import type { Clock } from '#platform/clock.ts'
import type { LocationFix } from './LocationFix.ts'

interface Limits {
  clock: Clock
  ms: number
  /** Of whoever wants the position. */
  signal: AbortSignal
}

/** One reading under way. It ends exactly once, with a fix or without, and never fails. */
export class Attempt {
  isDone = false
  fix: LocationFix | undefined
  readonly settled: Promise<void>
  readonly #abort = new AbortController()
  #settle = (_?: LocationFix) => {}

  constructor(
    { clock, ms, signal }: Limits,
    read: (signal: AbortSignal) => Promise<LocationFix | undefined>,
  ) {
    const disarm = clock.after(ms, () => this.cancel())
    this.settled = new Promise((resolve) => {
      this.#settle = (fix) => {
        if (this.isDone) return
        this.isDone = true
        this.fix = fix
        disarm()
        signal.removeEventListener('abort', this.cancel)
        resolve()
      }
    })
    signal.addEventListener('abort', this.cancel, { once: true })
    // A signal that was aborted earlier fires no event any more, so it has to be checked by hand.
    if (signal.aborted) this.cancel()
    // The read starts a microtask later, so an attempt canceled in the same turn never calls
    // `read`.
    queueMicrotask(() => {
      if (!this.isDone) read(this.#abort.signal).then(this.#settle, () => this.#settle())
    })
  }

  cancel = () => {
    this.#abort.abort()
    this.#settle()
  }
}
