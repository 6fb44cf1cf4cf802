/*
 * Clears up the permission, then leaves the search to the variant for Android or the one for other
 * platforms. The signal is checked before and after the question, since the user may take a while
 * to answer.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { acquireElsewhere } from './acquireElsewhere.ts'
import { acquireOnAndroid } from './acquireOnAndroid.ts'
import { type LocationFix, locationError } from './LocationFix.ts'
import { type LocationPort, loadLocationPort } from './locationPort.ts'

interface Options {
  signal?: AbortSignal
  port?: LocationPort
  clock?: Clock
}

/** Finds out where the phone is, and asks for the permission where that is still open. */
export async function acquireLocation({
  signal = new AbortController().signal,
  port = loadLocationPort(),
  clock = systemClock,
}: Options = {}): Promise<LocationFix> {
  const permissions = () =>
    port.requestPermissions().catch(() => ({ location: 'prompt', coarseLocation: 'prompt' }))
  if (signal.aborted) throw locationError('location-canceled')
  const { location, coarseLocation } = await permissions()
  if (signal.aborted) throw locationError('location-canceled')
  const isExact = location === 'granted'
  const isCoarse = !isExact && coarseLocation === 'granted'
  // A denied exact position is no obstacle when the coarse one is granted; the search then runs
  // with `isCoarse`.
  if (location === 'denied' && !isCoarse) throw locationError('location-permission-denied')
  const search = { port, clock, signal, isExact, isCoarse }
  if (port.isAndroid) return acquireOnAndroid(search)
  try {
    return await acquireElsewhere(search)
  } catch (error) {
    // A browser asks only now, and its user may have refused.
    const isRefused = !signal.aborted && !isExact && (await permissions()).location === 'denied'
    // Other failures, a cancellation among them, pass through unchanged.
    throw isRefused ? locationError('location-permission-denied') : error
  }
}
