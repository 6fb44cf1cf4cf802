/** Stands in for a result that came too late to matter. */
export class Outdated extends Error {
  override name = 'Outdated'
}

/** A piece of work that may lose its meaning while it waits. */
export class Task {
  constructor(readonly isWanted: () => boolean) {}

  /** The promise's outcome; once the task isn't wanted any more, neither result nor failure is handed on. */
  async wait<T>(promise: PromiseLike<T>): Promise<T> {
    const [outcome] = await Promise.allSettled([promise])
    this.check()
    if (outcome.status === 'rejected') throw outcome.reason
    return outcome.value
  }

  check() {
    if (!this.isWanted()) throw new Outdated()
  }
}

/** Runs such work; what came too late simply ends. */
export async function unlessOutdated<T>(work: () => Promise<T>): Promise<T | undefined> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof Outdated) return undefined
    throw error
  }
}

interface Timer {
  after(ms: number, action: () => void): () => void
}

/** The promise's value, or nothing when it fails or takes longer. */
export function within<T>(promise: PromiseLike<T>, ms: number, clock: Timer): Promise<T | undefined> {
  return new Promise((resolve) => {
    const cancel = clock.after(ms, () => resolve(undefined))
    const settle = (value?: T) => {
      cancel()
      resolve(value)
    }
    promise.then(settle, () => settle())
  })
}
