/** Stands in for a result that came too late to matter. */
export class Outdated extends Error {
  override name = 'Outdated'
}

export type Waiting = <T>(promise: PromiseLike<T>) => Promise<T>

/**
 * How a task waits that may lose its meaning meanwhile: once `isWanted` says no, nothing that comes back is
 * handed on, neither result nor failure.
 */
export const whileWanted =
  (isWanted: () => boolean): Waiting =>
  async (promise) => {
    const [outcome] = await Promise.allSettled([promise])
    if (!isWanted()) throw new Outdated()
    if (outcome.status === 'rejected') throw outcome.reason
    return outcome.value
  }

/** Runs a task of such waits; one that came too late simply ends. */
export async function unlessOutdated<T>(task: () => Promise<T>): Promise<T | undefined> {
  try {
    return await task()
  } catch (error) {
    if (error instanceof Outdated) return undefined
    throw error
  }
}

/** The promise's value, or the fallback when it fails or takes longer. */
export function within<T, F>(
  promise: PromiseLike<T>,
  ms: number,
  clock: { after(ms: number, action: () => void): () => void },
  fallback: F,
): Promise<T | F> {
  return new Promise((resolve) => {
    const cancel = clock.after(ms, () => resolve(fallback))
    const settle = (value: T | F) => {
      cancel()
      resolve(value)
    }
    promise.then(settle, () => settle(fallback))
  })
}
