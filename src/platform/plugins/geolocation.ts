import { isNativeApp, nativePlugin } from '../native.ts'

export interface PlatformPosition {
  coords: { latitude: number; longitude: number; accuracy: number }
  /** When it was read, in ms since the epoch. */
  timestamp: number
}

interface PositionRequest {
  enableHighAccuracy: boolean
  timeout: number
  /** How old a reading may be that the platform still has. */
  maximumAge: number
}

/** "granted", "denied", "prompt" and the like. */
interface LocationPermissions {
  location: string
  coarseLocation: string
}

export interface Geolocation {
  /** Asks nobody. */
  checkPermissions(): Promise<LocationPermissions>
  requestPermissions(): Promise<LocationPermissions>
  getCurrentPosition(request: PositionRequest): Promise<PlatformPosition>
}

async function browserPermissions(): Promise<LocationPermissions> {
  const { state } = await navigator.permissions.query({ name: 'geolocation' })
  return { location: state, coarseLocation: state }
}

/** A browser asks for permission when a position is wanted, and not before. */
const browserGeolocation: Geolocation = {
  checkPermissions: browserPermissions,
  requestPermissions: browserPermissions,
  getCurrentPosition: (request) =>
    new Promise((resolve, reject) => {
      if (navigator.geolocation) navigator.geolocation.getCurrentPosition(resolve, reject, request)
      else reject(new Error('No geolocation'))
    }),
}

const missing: Geolocation = {
  checkPermissions: () => Promise.reject(new Error('No geolocation')),
  requestPermissions: () => Promise.reject(new Error('No geolocation')),
  getCurrentPosition: () => Promise.reject(new Error('No geolocation')),
}

export const geolocation = (): Geolocation =>
  isNativeApp ? (nativePlugin<Geolocation>('Geolocation') ?? missing) : browserGeolocation

/** Whether the user allows it by now. */
export async function mayLocate() {
  try {
    const { location, coarseLocation } = await geolocation().checkPermissions()
    return location === 'granted' || coarseLocation === 'granted'
  } catch {
    return false
  }
}

/** A reading of the phone's own plug-ins says more about itself. */
export interface FreshPosition extends PlatformPosition {
  source: string
  provider: string
  mocked: boolean
  ageMs: number
}

export interface NetworkPosition extends FreshPosition {
  coordinateType: string
  locationType: number
}

/** Reads a new position on request; each request can be called off by its id. */
export interface FreshLocation<Position extends FreshPosition = FreshPosition> {
  getCurrentPosition(request: { timeout: number; requestId: string }): Promise<Position>
  cancel(request: { requestId: string }): Promise<unknown>
}

/** The app's colours, as "#" with alpha first, for what the phone's plug-in shows by itself. */
export interface NativeAppearance {
  surface: string
  text: string
  muted: string
  accent: string
  onAccent: string
  accentSoft: string
  border: string
  radius: number
}

export interface NativeLocationOptions {
  locale: 'zh' | 'en'
  appearance?: NativeAppearance
}

export interface AmapLocation extends FreshLocation<NetworkPosition> {
  getStatus(): Promise<{ configured: boolean; consent: string }>
  requestConsent(
    request: { requestId: string; timeout: number } & NativeLocationOptions,
  ): Promise<{ consent: string }>
  setConsent(request: { granted: false }): Promise<{ consent: string }>
}

/** Satellites, on Android. */
export const freshLocation = () => nativePlugin<FreshLocation>('FreshLocation')

/** Wi-Fi and cell towers, on Android. */
export const amapLocation = () => nativePlugin<AmapLocation>('AmapLocation')
