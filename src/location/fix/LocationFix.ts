import type { PlatformPosition } from '#platform/plugins/geolocation.ts'
import { isNumberBetween } from '#shared/records.ts'

/** Where the phone is, from one reading that is recent and plausible. */
export interface LocationFix {
  /** WGS-84 degrees. */
  lat: number
  lng: number
  accuracyM: number
  acquiredAt: number
  approximate: boolean
  /** Android tells where it has the reading from. */
  source?: 'system' | 'gps' | 'amap'
  provider?: 'gps' | 'amap'
  locationType?: 5 | 6
  mocked?: false
  ageMs?: number
  /** Waits for a better reading, which may know of a better one in turn; none is left without an answer. */
  refine?: () => Promise<LocationFix | undefined>
}

type LocationFailure =
  'location-canceled' | 'location-permission-denied' | 'location-inconsistent' | 'location-unavailable'

export const locationError = (failure: LocationFailure) => new Error(failure)

const oldestMs = 60_000
const aheadMs = 5000
const roughestM = 1000
const approximateAboveM = 100
const disagreementM = 5000
const earthRadiusM = 6_371_000

export const isFreshAge = (ms: unknown): ms is number => isNumberBetween(ms, 0, oldestMs)

export const isFreshFix = ({ acquiredAt }: LocationFix, now: number) =>
  isNumberBetween(now - acquiredAt, -aheadMs, oldestMs)

/** The position as a fix, unless it is stale, too rough or nonsense. */
export function readFix(position: PlatformPosition, now: number, isCoarse = false): LocationFix | undefined {
  const { latitude, longitude, accuracy } = position.coords
  const isPlausible =
    isNumberBetween(latitude, -90, 90) &&
    isNumberBetween(longitude, -180, 180) &&
    isNumberBetween(accuracy, 0, roughestM)
  if (!isPlausible) return undefined
  const fix = {
    lat: Number(latitude.toFixed(6)),
    lng: Number(longitude.toFixed(6)),
    accuracyM: accuracy,
    acquiredAt: position.timestamp,
    approximate: isCoarse || accuracy > approximateAboveM,
  }
  return isFreshFix(fix, now) ? fix : undefined
}

interface Point {
  lat: number
  lng: number
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

function haversineMeters(a: Point, b: Point) {
  const h =
    Math.sin(radians(b.lat - a.lat) / 2) ** 2 +
    Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * Math.sin(radians(b.lng - a.lng) / 2) ** 2
  return 2 * earthRadiusM * Math.asin(Math.sqrt(Math.min(1, Math.max(0, h))))
}

/** Two recent readings can't both be right. */
export const fixesDisagree = (a: LocationFix, b: LocationFix, now: number) =>
  isFreshFix(a, now) &&
  isFreshFix(b, now) &&
  haversineMeters(a, b) > Math.max(disagreementM, a.accuracyM + b.accuracyM)
