import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { type Locks, locks } from '#platform/locks.ts'
import type { AutoRead } from './ReadAloud.ts'

const lockName = 'tovra-read-aloud'
/** A window that somebody looks at comes first. */
const outOfSightMs = 300

/** Several windows of the app may hear of a new reply: only one reads it, and those that follow while it reads. */
export class OneVoice {
  #turn: Promise<(() => void) | undefined> | undefined
  #reads = 0

  constructor(
    private readonly isHidden: () => boolean = () => document.hidden,
    private readonly windows: Locks = locks,
    private readonly clock: Clock = systemClock,
  ) {}

  async read(begin: () => AutoRead | undefined) {
    const read = ++this.#reads
    this.#turn ??= this.#take()
    const letGo = await this.#turn
    if (letGo) await begin()?.done
    if (read !== this.#reads) return
    this.#turn = undefined
    letGo?.()
  }

  /** From now on no window reads; the answer ends that. */
  keepSilent() {
    const held = this.windows.hold(lockName)
    return () => void held.then((letGo) => letGo())
  }

  async #take() {
    if (this.isHidden()) await sleep(outOfSightMs, this.clock)
    return this.windows.holdIfFree(lockName)
  }
}
