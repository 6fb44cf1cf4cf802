import type { Clock } from '#platform/clock.ts'
import { sameJson } from '#shared/sameJson.ts'
import { calmly } from '#shared/sync/calmly.ts'

/** For so long the relay's lists may not show what its events tell, nor what the user has just changed. */
export const lateMs = 10_000
const usualPausesMs = [1000, 2000, 3000, 4000]
/** For news that mostly turn out to be old. */
export const longPausesMs = [4000, 6000]

/** Follows a list by its news: while it shows nothing of what an event told, it is looked at again a few times. */
export class LateList {
  #pauses: number[] = []
  #events = 0
  /** It was looked at in vain, and will be once more. */
  isLate = false
  #cancel = () => {}
  readonly #look: () => void

  /** `shown` gives what the list says, the same as long as that doesn't change. */
  constructor(
    private readonly clock: Clock,
    load: () => Promise<unknown>,
    shown: () => unknown,
    private readonly pausesMs = usualPausesMs,
  ) {
    let known = shown()
    this.#look = calmly(clock, async () => {
      this.#cancel()
      const events = this.#events
      await load()
      const isNew = shown() !== known
      known = shown()
      // Another look follows for those that came meanwhile.
      if (events !== this.#events) return
      // From a list that was late once, something new may be what an earlier event told.
      if (isNew && !this.isLate) this.#pauses = []
      this.#lookLater()
    })
  }

  #lookLater() {
    const pauseMs = this.#pauses.shift()
    this.isLate = pauseMs !== undefined
    if (pauseMs !== undefined) this.#cancel = this.clock.after(pauseMs, this.#look)
  }

  /** Looks at it soon; after an event there is something new to be found. */
  hear = (isEvent = false) => {
    if (isEvent) this.#expectNews()
    this.#look()
  }

  /** The same for whoever has just looked in vain. */
  expect() {
    this.#expectNews()
    this.#cancel()
    this.#lookLater()
  }

  #expectNews() {
    this.#events++
    this.#pauses = [...this.pausesMs]
  }
}

/** What the user has just changed, laid over lists that may not show it yet. */
export class FreshChanges<Data> {
  #changes: readonly ((data: Data) => Data)[] = []

  constructor(
    private readonly clock: Clock,
    private readonly reload: () => unknown,
  ) {}

  /** Takes one that the relay has made. It counts until the list has it, or for a while if it never does. */
  add(change: (data: Data) => Data) {
    this.#changes = [...this.#changes, change]
    this.clock.after(lateMs, () => {
      if (!this.#changes.includes(change)) return
      this.#changes = this.#changes.filter((other) => other !== change)
      if (this.#changes.length === 0) this.reload()
    })
  }

  over(told: Data) {
    const isMissing = (change: (data: Data) => Data) => !sameJson(change(told), told)
    const next = this.#changes.findIndex(isMissing)
    this.#changes = next < 0 ? [] : this.#changes.slice(next)
    return this.#changes.reduce((data, change) => change(data), told)
  }

  /** Only the list can tell what has become of the next change. */
  forget() {
    this.#changes = []
  }
}
