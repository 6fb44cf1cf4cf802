/*
 * Starts up to three attempts at once: the system's reading, and with exact permission also GPS
 * and network where the port offers them. The main loop wakes whenever one of them settles and
 * returns the first usable fix, preferring the precise sources. That fix carries a `refine` which
 * goes on watching the same attempts, so nothing is read twice.
 */
import type { Clock } from '#platform/clock.ts'
import type { FreshPosition, NetworkPosition } from '#platform/plugins/geolocation.ts'
import { Attempt } from './Attempt.ts'
import {
  fixesDisagree,
  isFreshAge,
  isFreshFix,
  type LocationFix,
  locationError,
  readFix,
} from './LocationFix.ts'
import type { LocationPort } from './locationPort.ts'

export interface Search {
  port: LocationPort
  clock: Clock
  signal: AbortSignal
  /** Whether the user allowed the exact position. */
  isExact: boolean
  isCoarse: boolean
}

const systemMs = 6000
const preciseMs = 20_000

/**
 * A reading that is not marked as unfaked GPS with a valid age counts as none; a missing `mocked`
 * is refused like `true`.
 */
function readGps(position: FreshPosition, now: number): LocationFix | undefined {
  const { source, provider, mocked, ageMs } = position
  if (source !== 'gps' || provider !== 'gps' || mocked !== false || !isFreshAge(ageMs)) return undefined
  const fix = readFix(position, now)
  return fix && { ...fix, source, provider, mocked, ageMs }
}

function readNetwork(position: NetworkPosition, now: number): LocationFix | undefined {
  const { source, provider, coordinateType, locationType, mocked, ageMs } = position
  if (source !== 'amap' || provider !== 'amap' || coordinateType !== 'WGS84') return undefined
  if ((locationType !== 5 && locationType !== 6) || mocked !== false || !isFreshAge(ageMs)) return undefined
  const fix = readFix(position, now)
  return fix && { ...fix, source, provider, locationType, mocked, ageMs }
}

/** Three sources race: a rough answer comes first, and better ones follow through `refine`. */
export async function acquireOnAndroid({ port, clock, signal, isExact, isCoarse }: Search) {
  const { getFreshGpsPosition, getFreshNetworkPosition } = port
  const attempt = (ms: number, read: (signal: AbortSignal) => Promise<LocationFix | undefined>) =>
    new Attempt({ clock, ms, signal }, read)
  const system = attempt(systemMs, async () => {
    const request = { enableHighAccuracy: false, timeout: systemMs, maximumAge: 0 }
    const fix = readFix(await port.getCurrentPosition(request), clock.now(), isCoarse)
    // Marked approximate whatever its accuracy, so even a system reading of 20 m is not taken for
    // a precise one.
    return fix && { ...fix, approximate: true, source: 'system' }
  })
  const gps =
    isExact && getFreshGpsPosition
      ? attempt(preciseMs, async (signal) =>
          readGps(await getFreshGpsPosition({ timeout: preciseMs, signal }), clock.now()),
        )
      : undefined
  const network =
    isExact && getFreshNetworkPosition
      ? attempt(preciseMs, async (signal) =>
          readNetwork(await getFreshNetworkPosition({ timeout: preciseMs, signal }), clock.now()),
        )
      : undefined
  const precise = [gps, network].filter((attempt) => attempt !== undefined)
  const all = [system, ...precise]
  const fresh = (fix: LocationFix | undefined) => (fix && isFreshFix(fix, clock.now()) ? fix : undefined)
  // Needs at least one unfinished attempt, because a race of none never settles. Both loops check
  // that before they call it.
  const next = (attempts: readonly Attempt[]) =>
    Promise.race(attempts.filter(({ isDone }) => !isDone).map(({ settled }) => settled))

  // Picks the finer of the two precise fixes: network at 40 m and GPS at 8 m give GPS, and a tie
  // does too. If they contradict each other, neither can be believed, so everything stops.
  const best = () => {
    const [a, b] = [fresh(gps?.fix), fresh(network?.fix)]
    if (!a || !b) return a ?? b
    if (fixesDisagree(a, b, clock.now())) {
      for (const attempt of all) attempt.cancel()
      throw locationError('location-inconsistent')
    }
    return b.accuracyM < a.accuracyM ? b : a
  }

  const isSettled = () => precise.every(({ isDone }) => isDone)

  // Fixes are compared by identity, so this must get the object held by the attempt, not a copy
  // with `refine`. Once a precise fix is there, the system's reading has no more use and is
  // canceled.
  const refineable = (fix: LocationFix): LocationFix => {
    if (fix !== system.fix) system.cancel()
    if (!precise.length || (fix !== system.fix && isSettled())) return fix
    let better: Promise<LocationFix | undefined> | undefined
    const find = async () => {
      while (!signal.aborted) {
        const found = best()
        if (found && found !== fix) return refineable(found)
        if (isSettled()) return undefined
        await next(precise)
      }
      return undefined
    }
    return {
      ...fix,
      refine: () => {
        // Repeated calls share one search and get the same promise.
        better ??= find()
        return better
      },
    }
  }

  while (true) {
    // The precise sources come first, so a system fix is used only while neither of them has a
    // fresh one.
    const found = best() ?? fresh(system.fix)
    if (found) return refineable(found)
    if (all.every(({ isDone }) => isDone)) throw locationError('location-unavailable')
    await next(all)
    // An abort settles the attempts as well. Without this check the next round could report
    // `location-unavailable` instead of a cancellation.
    if (signal.aborted) throw locationError('location-canceled')
  }
}
