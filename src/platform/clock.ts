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

export const sleep = (ms: number, clock: Clock = systemClock) =>
  new Promise<void>((resolve) => clock.after(ms, resolve))
