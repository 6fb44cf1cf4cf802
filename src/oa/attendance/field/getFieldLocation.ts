/*
 * Asks the geolocation plugin for a fresh position and answers with checked coordinates, or throws
 * an Error.
 */
import { tr } from '#i18n/locale.ts'
import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import { geolocation, type PlatformPosition } from '#platform/plugins/geolocation.ts'
import { isNumberBetween } from '#shared/records.ts'

/**
 * The platform's own limit is 2 s shorter, so its failure can arrive before the outer limit cuts
 * in.
 */
const [platformMs, limitMs] = [10_000, 12_000]

/** Where the phone is at this moment; its failure is a text for the user. */
export async function getFieldLocation(clock: Clock = systemClock, platform = geolocation()) {
  const request = { enableHighAccuracy: true, timeout: platformMs, maximumAge: 0 }
  // A rejection becomes an Error value, so refusal and timeout both end in the one check below.
  const asked: Promise<PlatformPosition | Error> = platform
    .getCurrentPosition(request)
    .catch(() => new Error(tr('无法获取定位，请开启定位权限')))
  const found = await inTime(clock, limitMs, asked, new Error(tr('定位超时，请重试')))
  if (found instanceof Error) throw found
  const { latitude: lat, longitude: lng } = found.coords
  if (!isNumberBetween(lat, -90, 90) || !isNumberBetween(lng, -180, 180))
    throw new Error(tr('定位无效，请重试'))
  return { lat, lng }
}
