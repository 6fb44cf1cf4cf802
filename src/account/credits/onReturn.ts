import { onPageSeen } from '#platform/appLifecycle.ts'
import { lineBack } from '#shared/lineBack.ts'

/** Calls back whenever the page may be seen again, and when the line is back. */
export function onReturn(listener: () => void) {
  const stops = [onPageSeen(listener), lineBack.add(listener)]
  return () => {
    for (const stop of stops) stop()
  }
}
