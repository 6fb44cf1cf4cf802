/** Time as code that waits needs it; a test hands in one that it drives. */
export interface Clock {
  now(): number
  /** Runs the action once after the delay; the answer cancels it. */
  after(ms: number, action: () => void): () => void
  /** Runs the action again and again; the answer ends it. */
  every(ms: number, action: () => void): () => void
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, action) {
    const timer = setTimeout(action, ms)
    return () => clearTimeout(timer)
  },
  every(ms, action) {
    const timer = setInterval(action, ms)
    return () => clearInterval(timer)
  },
}

/** Never jumps, as the time of day may: for measuring how long something takes. */
export const monotonicClock: Clock = { ...systemClock, now: () => performance.now() }

export const sleep = (ms: number, clock: Clock = systemClock) =>
  new Promise<void>((resolve) => clock.after(ms, resolve))

/** The action's result, or the other value when it takes longer. */
export async function inTime<T>(clock: Clock, ms: number, action: Promise<T>, otherwise: T): Promise<T> {
  let disarm = () => {}
  const timeout = new Promise<T>((resolve) => {
    disarm = clock.after(ms, () => resolve(otherwise))
  })
  return Promise.race([action, timeout]).finally(disarm)
}
