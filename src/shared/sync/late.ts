import type { Clock } from '#platform/clock.ts'
import { sameJson } from '../sameJson.ts'
import { calmly } from './calmly.ts'

/** For so long the relay's lists may not show what its events tell, nor what the user has just changed. */
export const lateMs = 10_000
const usualLooksMs = [1000, 3000, 6000, lateMs]
/** For news that mostly turn out to be old. */
export const fewLooksMs = [4000, lateMs]

/** Follows a list by its news: while it shows nothing of what an event told, it is looked at again a few times. */
export class LateList {
  #eventAt = Number.NEGATIVE_INFINITY
  #isAwaited = false
  /** It was looked at in vain, and will be once more. */
  isLate = false
  #cancel = () => {}
  readonly #look: () => void

  /** `shown` gives what the list says, the same as long as that doesn't change. */
  constructor(
    private readonly clock: Clock,
    load: () => Promise<unknown>,
    shown: () => unknown,
    private readonly looksMs = usualLooksMs,
  ) {
    this.#look = calmly(clock, async () => {
      const askedAt = clock.now()
      // The user may have changed it since the last look.
      const before = shown()
      await load()
      const isNew = shown() !== before
      // From a list that was late once, something new may be what an earlier event told.
      if (isNew && !this.isLate && this.#eventAt <= askedAt) this.#isAwaited = false
      this.#lookLater()
    })
  }

  #lookLater() {
    this.#cancel()
    const passedMs = this.clock.now() - this.#eventAt
    const next = this.#isAwaited ? this.looksMs.find((ms) => ms > passedMs) : undefined
    this.isLate = next !== undefined
    if (next !== undefined) this.#cancel = this.clock.after(next - passedMs, this.#look)
  }

  /** Looks at it soon; after an event there is something new to be found. */
  hear = (isEvent = false) => {
    if (isEvent) this.#expectNews()
    this.#look()
  }

  /** Looks later after news that a look has just missed. */
  expect() {
    this.#expectNews()
    this.#lookLater()
  }

  #expectNews() {
    this.#eventAt = this.clock.now()
    this.#isAwaited = true
  }
}

/** The second is when nothing of the user's own lies over the lists any more. */
const laterLooksMs = [4000, lateMs + 1000]

/** For what can't say whether it shows the news: after the last event it is looked at again, twice. */
export function laterLooks(clock: Clock, look: () => void) {
  let cancels: (() => void)[] = []
  return () => {
    for (const cancel of cancels) cancel()
    cancels = laterLooksMs.map((ms) => clock.after(ms, look))
  }
}

/** Looks at once, and twice again later. */
export function lookNowAndLater(clock: Clock, look: () => void) {
  const lookLater = laterLooks(clock, look)
  return () => {
    look()
    lookLater()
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
