import type { Clock } from '#platform/clock.ts'
import type { CatchUpResult } from './pullSince.ts'

/** How soon a chat is asked again for what it misses. */
export const retryDelaysMs = [800, 1600, 3200]
/** The same for messages that an event has told of, and that the relay doesn't show yet. */
const lateDelaysMs = [800, 1200, 1600, 2000, 2800, 3600]

interface Entry {
  /** How far somebody has asked to come. */
  target: number
  /** How far everything is there. */
  settled: number
  /** Counts who asked. */
  revision: number
  attempts: number
  running?: Promise<void> | undefined
  cancelRetry?: (() => void) | undefined
}

interface Parts {
  clock: Clock
  /** Nothing when what it began is no longer wanted. */
  run(conv: string): Promise<CatchUpResult | undefined>
  isEligible(conv: string): boolean
}

/** Brings conversations up to date, each once at a time however many ask, and tries again what didn't work. */
export class CatchUpScheduler {
  readonly #entries = new Map<string, Entry>()

  constructor(private readonly parts: Parts) {}

  /** Settles with the pass that is under way; nothing when there is nothing to do. */
  request(conv: string, target = 0): Promise<void> | undefined {
    if (!this.parts.isEligible(conv)) return undefined
    const entry = this.#entries.get(conv) ?? { target: 0, settled: 0, revision: 0, attempts: 0 }
    this.#entries.set(conv, entry)
    const isSettled = target > 0 && target <= entry.settled && !entry.cancelRetry
    if (isSettled || (target > 0 && target <= entry.target && entry.running)) return entry.running
    entry.target = Math.max(entry.target, target)
    entry.revision++
    if (!entry.running) {
      this.#cancelRetry(entry)
      entry.attempts = 0
    }
    return this.#start(conv, entry)
  }

  /** Forgets what was reached, and ends what is under way. */
  invalidate(conv: string) {
    const entry = this.#entries.get(conv)
    if (entry) this.#cancelRetry(entry)
    this.#entries.delete(conv)
  }

  invalidateAll() {
    for (const conv of [...this.#entries.keys()]) this.invalidate(conv)
  }

  #cancelRetry(entry: Entry) {
    entry.cancelRetry?.()
    entry.cancelRetry = undefined
  }

  #start(conv: string, entry: Entry) {
    entry.running ??= this.#pass(conv, entry).finally(() => {
      entry.running = undefined
    })
    return entry.running
  }

  async #pass(conv: string, entry: Entry) {
    const isWanted = () => this.#entries.get(conv) === entry && this.parts.isEligible(conv)
    for (let isRepeated = false; isWanted(); isRepeated = true) {
      const { revision, target } = entry
      const nothing = { cursor: 0, latest: 0, complete: false, failed: true }
      const result = await this.parts.run(conv).catch(() => nothing)
      if (this.#entries.get(conv) !== entry) return
      const isAskedAnew = revision !== entry.revision
      if (!result) {
        // It was given up, perhaps for the sake of whoever asks now.
        if (isAskedAnew) continue
        return
      }
      const isLate =
        !result.failed && target > entry.settled && Math.max(result.cursor, result.latest) < target
      const isDone = result.complete && !result.failed && !isLate
      if (isDone) entry.settled = Math.max(entry.settled, target, result.cursor)
      if (isAskedAnew && !isRepeated) continue
      // It has come further: that was no vain attempt.
      if (!result.failed && !isLate) entry.attempts = 0
      if (isAskedAnew || !isDone) this.#retryLater(conv, entry, isLate)
      return
    }
  }

  #retryLater(conv: string, entry: Entry, isLate: boolean) {
    const delay = (isLate ? lateDelaysMs : retryDelaysMs)[entry.attempts]
    // Nobody waits for ever for what the relay may never show.
    if (isLate && delay === undefined) entry.settled = entry.target
    if (delay === undefined || !this.parts.isEligible(conv)) return
    entry.attempts++
    entry.cancelRetry = this.parts.clock.after(delay, () => {
      entry.cancelRetry = undefined
      void this.#start(conv, entry)
    })
  }
}
