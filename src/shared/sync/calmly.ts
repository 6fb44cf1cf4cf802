import type { Clock } from '#platform/clock.ts'

const usualPauseMs = 500

/** For news that comes in bursts: loads at once, and once more after a pause when there was more of it meanwhile. */
export function calmly(clock: Clock, load: () => Promise<unknown>, pauseMs = usualPauseMs) {
  let isResting = false
  let isWanted = false
  const run = () => {
    isResting = true
    isWanted = false
    void load().finally(() =>
      clock.after(pauseMs, () => {
        isResting = false
        if (isWanted) run()
      }),
    )
  }
  return () => {
    if (isResting) isWanted = true
    else run()
  }
}
