/*
 * Gathers the platform's ways of finding the phone behind one object, so that callers can see
 * which of them they have. The standard calls go straight to the platform's geolocation. The two
 * fresh ones run through `callNativeFix` and exist on Android only, so a caller has to check for
 * them first.
 */
import { isAndroid } from '#platform/native.ts'
import {
  type AmapLocation,
  amapLocation,
  type FreshLocation,
  type FreshPosition,
  freshLocation,
  type Geolocation,
  geolocation,
  type NetworkPosition,
} from '#platform/plugins/geolocation.ts'
import { callNativeFix } from './callNativeFix.ts'
import { nativeLocationOptions } from './nativeAppearance.ts'

interface FreshRequest {
  timeout: number
  signal: AbortSignal
}

/** What the platform can tell about where it is. */
export interface LocationPort extends Omit<Geolocation, 'checkPermissions'> {
  isAndroid: boolean
  getFreshGpsPosition?: (request: FreshRequest) => Promise<FreshPosition>
  getFreshNetworkPosition?: (request: FreshRequest) => Promise<NetworkPosition>
}

function createLocationPort(
  platform: Geolocation,
  onAndroid: boolean,
  fresh?: FreshLocation,
  network?: AmapLocation,
): LocationPort {
  // Spreading `false` or `undefined` adds no key, so off Android the fresh methods are absent.
  return {
    isAndroid: onAndroid,
    requestPermissions: () => platform.requestPermissions(),
    getCurrentPosition: (request) => platform.getCurrentPosition(request),
    ...(onAndroid && fresh && { getFreshGpsPosition: (request) => callNativeFix(fresh, request) }),
    ...(onAndroid &&
      network && {
        // The options are built for each request, so a changed language or theme takes effect with
        // the next one.
        getFreshNetworkPosition: (request) => callNativeFix(network, request, nativeLocationOptions()),
      }),
  }
}

export const loadLocationPort = () =>
  createLocationPort(
    geolocation(),
    isAndroid,
    isAndroid ? freshLocation() : undefined,
    isAndroid ? amapLocation() : undefined,
  )
