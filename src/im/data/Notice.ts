import { onceInSight } from '#platform/appLifecycle.ts'
import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'

const shownForMs = 4500

/**
 * The line in which the messaging tells what went wrong, for a moment in which the phone is looked at. A newer text takes
 * its place.
 */
export class Notice extends Store<{ text: string }> {
  #cancel = () => {}

  constructor(private readonly clock: Clock) {
    super({ text: '' })
  }

  showImNotice = (text: string) => {
    this.#cancel()
    this.change({ text })
    this.#cancel = onceInSight(() => this.clock.after(shownForMs, () => this.change({ text: '' })))
  }

  /** Takes a text away whose cause is gone. */
  withdraw(text: string) {
    if (this.snapshot().text === text) this.change({ text: '' })
  }
}
