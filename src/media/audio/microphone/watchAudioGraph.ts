/*
 * Calls resume on an audio context when its state leaves running or when frames stay away too
 * long. A state listener and a periodic check both lead to one kick function, which limits how
 * often it acts and reports the stall and its outcome.
 */
import { type Clock, monotonicClock } from '#platform/clock.ts'

const checkEveryMs = 400
const kickPauseMs = 400
const longestSilenceMs = 700

export type AudioEvent = (name: string, value: number | string) => void

/** Phones suspend a running audio graph now and then: this wakes it again. The answer ends the watch. */
export function watchAudioGraph(
  context: Pick<AudioContext, 'addEventListener' | 'removeEventListener' | 'resume' | 'state'>,
  msSinceLastFrame: () => number | undefined,
  name: string,
  onEvent: AudioEvent = () => {},
  clock: Clock = monotonicClock,
): () => void {
  let isWatching = true
  // Lets the first kick through whatever the clock reads.
  let lastKick = Number.NEGATIVE_INFINITY

  const kick = (reason: string) => {
    // Both triggers share this pause, so one stall seen by both leads to a single attempt within
    // 400 ms.
    if (!isWatching || clock.now() - lastKick < kickPauseMs) return
    lastKick = clock.now()
    // Read before resume, so the warning names the state that caused the kick.
    const { state } = context
    const resumed = context.resume()
    onEvent(`${name}.stalled`, reason)
    console.warn(`[${name}] audio graph stalled (${reason}, state ${state}); resuming`)
    resumed.then(
      () => onEvent(`${name}.resumed`, reason),
      () => onEvent(`${name}.resume-failed`, reason),
    )
  }

  const stateChanged = () => {
    if (context.state !== 'running') kick(`statechange:${context.state}`)
  }
  context.addEventListener('statechange', stateChanged)
  const stopChecks = clock.every(checkEveryMs, () => {
    const silence = msSinceLastFrame()
    // Undefined means that the caller counts no frames; exactly 700 ms still passes as normal.
    if (silence !== undefined && silence > longestSilenceMs) kick(`no frames for ${Math.round(silence)} ms`)
  })
  return () => {
    isWatching = false
    stopChecks()
    context.removeEventListener('statechange', stateChanged)
  }
}
