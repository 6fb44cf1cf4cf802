import type { FreshLocation, FreshPosition } from '#platform/plugins/geolocation.ts'
import { locationError } from './LocationFix.ts'

let calls = 0

/** Asks one of the phone's own plug-ins for a new position; an abort calls the request off there too. */
export function callNativeFix<Position extends FreshPosition>(
  plugin: FreshLocation<Position>,
  { timeout, signal }: { timeout: number; signal: AbortSignal },
  extra: object = {},
) {
  return new Promise<Position>((resolve, reject) => {
    const requestId = `location-${Date.now()}-${++calls}`
    const cancel = () => {
      reject(locationError('location-canceled'))
      plugin.cancel({ requestId }).catch(() => {})
    }
    if (signal.aborted) return reject(locationError('location-canceled'))
    signal.addEventListener('abort', cancel, { once: true })
    plugin
      .getCurrentPosition({ timeout, requestId, ...extra })
      .then(resolve, reject)
      .finally(() => signal.removeEventListener('abort', cancel))
  })
}
