/** Time as code that waits needs it; a test hands in one that it drives. */
export interface Clock {
  now(): number
  /** Runs the action once after the delay; the answer cancels it. */
  after(ms: number, action: () => void): () => void
  /** Runs the action again and again; the answer ends it. */
  every(ms: number, action: () => void): () => void
}

/** The platform runs what is to wait for longer at once. */
const longestTimerMs = 2 ** 31 - 1

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, action) {
    let timer: ReturnType<typeof setTimeout>
    const wait = (left: number) => {
      const later = left - longestTimerMs
      timer = later > 0 ? setTimeout(() => wait(later), longestTimerMs) : setTimeout(action, left)
    }
    wait(ms)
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
