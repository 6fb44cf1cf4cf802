import type { Clock } from '#platform/clock.ts'

/** Waits that can be cut short for all who wait. */
export class SaveSleeps {
  readonly #sleepers = new Set<() => void>()

  constructor(private readonly clock: Clock) {}

  sleep = (ms: number) =>
    new Promise<void>((resolve) => {
      const wake = () => {
        stop()
        this.#sleepers.delete(wake)
        resolve()
      }
      const stop = this.clock.after(ms, wake)
      this.#sleepers.add(wake)
    })

  wake() {
    for (const wake of [...this.#sleepers]) wake()
  }
}
