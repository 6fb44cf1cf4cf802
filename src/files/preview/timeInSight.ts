import { type Clock, systemClock } from '#platform/clock.ts'

const stepMs = 1000

/** Goes on only while the app is in front: behind others it draws nothing, and a phone soon holds all that it does. */
export const timeInSight: Clock = {
  ...systemClock,
  after(ms, action) {
    let left = ms
    const stop = systemClock.every(stepMs, () => {
      if (document.visibilityState === 'hidden') return
      left -= stepMs
      if (left > 0) return
      stop()
      action()
    })
    return stop
  },
}
