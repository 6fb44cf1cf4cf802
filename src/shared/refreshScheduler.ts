import { type Clock, systemClock } from '#platform/clock.ts'

interface RefreshOptions {
  /** Loads and publishes; its failure is its own affair. */
  run: () => unknown
  /** Notices that reach many phones at once are answered after a random part of this. */
  jitterMs?: number
  /** An unforced `reconcile` this soon after the last run does nothing. */
  minGapMs?: number
  random?: () => number
  clock?: Clock
}

/** Decides when something is loaded again: never twice at a time, and once more after notices during a run. */
export function refreshScheduler({
  run,
  jitterMs = 1000,
  minGapMs = 60_000,
  random = Math.random,
  clock = systemClock,
}: RefreshOptions) {
  let cancelTimer: (() => void) | undefined
  let running = false
  let again = false
  let disposed = false
  let startedAt = Number.NEGATIVE_INFINITY

  async function runNow() {
    running = true
    again = false
    startedAt = clock.now()
    try {
      await run()
    } catch {}
    running = false
    if (again) schedule()
  }

  function schedule() {
    if (disposed || cancelTimer) return
    const share = Math.min(1, Math.max(0, random()))
    cancelTimer = clock.after(Math.floor(share * Math.max(0, jitterMs)), () => {
      cancelTimer = undefined
      void runNow()
    })
  }

  return {
    /** Something changed. */
    notify() {
      if (running) again = !disposed
      else schedule()
    },

    /** Something may have changed: the app came back, the link was restored. */
    reconcile(force = false) {
      if (disposed || cancelTimer) return
      if (running) again ||= force
      else if (force || clock.now() - startedAt >= Math.max(0, minGapMs)) void runNow()
    },

    dispose() {
      disposed = true
      again = false
      cancelTimer?.()
      cancelTimer = undefined
    },
  }
}
