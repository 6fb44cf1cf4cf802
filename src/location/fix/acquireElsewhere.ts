/*
 * Takes two readings one after the other within a budget of 20 seconds: first one that may be up
 * to a minute old, then a new one. If the first gives a fix, the caller gets it with a `refine`
 * that waits for the second; otherwise the second decides alone.
 */
import { Attempt } from './Attempt.ts'
import type { Search } from './acquireOnAndroid.ts'
import { fixesDisagree, isFreshFix, type LocationFix, locationError, readFix } from './LocationFix.ts'

const cachedMs = 6000
const cachedAgeMs = 60_000
const budgetMs = 20_000

/** Lets whatever has already arrived be heard. */
const nextTurn = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(undefined)
  })

/** A recent reading that the platform still has answers at once; an exact one follows through `refine`. */
export async function acquireElsewhere({ port, clock, signal, isCoarse }: Search): Promise<LocationFix> {
  const start = clock.now()
  const attempt = (enableHighAccuracy: boolean, ms: number, maximumAge: number) =>
    new Attempt({ clock, ms, signal }, async () => {
      const request = { enableHighAccuracy, timeout: ms, maximumAge }
      return readFix(await port.getCurrentPosition(request), clock.now(), isCoarse)
    })
  const stopIfCanceled = () => {
    if (signal.aborted) throw locationError('location-canceled')
  }
  const cached = attempt(false, cachedMs, cachedAgeMs)
  await cached.settled
  stopIfCanceled()
  // Starts before the first result is used, so it runs on while the caller already has a fix. If
  // the first reading took 6000 ms, 14,000 are left for this one.
  const exact = attempt(!isCoarse, Math.max(1, budgetMs - (clock.now() - start)), 0)

  // A fresh `old` stays when the new fix is rougher or older: against 50 m, 80 m loses and 10 m
  // wins. Equal values go to the new one.
  const better = (old: LocationFix, fix: LocationFix) => {
    const now = clock.now()
    if (fixesDisagree(old, fix, now)) throw locationError('location-inconsistent')
    const isWorse = fix.accuracyM > old.accuracyM || fix.acquiredAt < old.acquiredAt
    return isFreshFix(old, now) && isWorse ? old : fix
  }

  const old = cached.fix
  if (old) {
    // An exact reading that is ready by now can settle here, and then no `refine` is needed.
    await nextTurn()
    stopIfCanceled()
    if (exact.fix) return better(old, exact.fix)
    const refine = async () => {
      await exact.settled
      const { fix } = exact
      if (signal.aborted || !fix || !isFreshFix(fix, clock.now())) return undefined
      // Undefined means that nothing better came; readings that contradict each other reject
      // instead.
      return better(old, fix) === fix ? fix : undefined
    }
    return { ...old, refine }
  }
  await exact.settled
  stopIfCanceled()
  if (exact.fix && isFreshFix(exact.fix, clock.now())) return exact.fix
  throw locationError('location-unavailable')
}
