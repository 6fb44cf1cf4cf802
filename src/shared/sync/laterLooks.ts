import type { Clock } from '#platform/clock.ts'

/** For so long the relay's lists may not show what its events tell, nor what the user has just changed. */
export const lateMs = 10_000
const looksMs = [4000, lateMs + 1000]

/** For lists that lag behind their events: after the last of these they are looked at again, twice. */
export function laterLooks(clock: Clock, look: () => void) {
  let cancels: (() => void)[] = []
  return () => {
    for (const cancel of cancels) cancel()
    cancels = looksMs.map((ms) => clock.after(ms, look))
  }
}
