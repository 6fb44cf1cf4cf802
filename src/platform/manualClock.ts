import type { Clock } from './clock.ts'

interface Timer {
  at: number
  every?: number
  action: () => void
}

/** A clock that stands still until a test moves it. */
export class ManualClock implements Clock {
  #timers: Timer[] = []

  constructor(private time = Date.UTC(2026, 11, 1, 9)) {}

  now = () => this.time

  after = (ms: number, action: () => void) => this.#add({ at: this.time + Math.max(0, ms), action })

  every = (ms: number, action: () => void) => this.#add({ at: this.time + ms, every: ms, action })

  /** Moves time on, running what falls due in its order and letting promises settle in between. */
  async advance(ms: number) {
    const end = this.time + ms
    await settled()
    for (let next = this.#next(end); next; next = this.#next(end)) {
      this.time = next.at
      if (next.every) next.at += next.every
      else this.#timers = this.#timers.filter((timer) => timer !== next)
      next.action()
      await settled()
    }
    this.time = end
  }

  get pending() {
    return this.#timers.length
  }

  #add(timer: Timer) {
    this.#timers.push(timer)
    return () => {
      this.#timers = this.#timers.filter((other) => other !== timer)
    }
  }

  #next(end: number) {
    return this.#timers
      .filter((timer) => timer.at <= end)
      .reduce<Timer | undefined>((first, timer) => (first && first.at <= timer.at ? first : timer), undefined)
  }
}

let underWay = 0
function count<Platform extends object>(platform: Platform, names: readonly (keyof Platform)[]) {
  for (const name of names) {
    const work = platform[name] as (...given: unknown[]) => Promise<unknown>
    Object.assign(platform, {
      [name](this: unknown, ...given: unknown[]) {
        underWay++
        return work.apply(this, given).finally(() => underWay--)
      },
    })
  }
}
count(crypto.subtle, ['decrypt', 'deriveBits', 'digest', 'encrypt', 'importKey', 'sign'])
count(Blob.prototype, ['arrayBuffer'])

/**
 * Lets every promise that can settle do so, those behind the platform's cryptography and files included: these work
 * beside the page, and take as long as the machine is busy.
 */
export async function settled() {
  do await new Promise((resolve) => setTimeout(resolve))
  while (underWay > 0)
}
