import type { PluginListenerHandle } from '@capacitor/core'
import { keyValue } from '../keyValue.ts'
import { isAndroid, isIos, isNativeApp, nativePlugin } from '../native.ts'

/** The shell's service that stays connected, notifies and counts while the app is in the background. */
interface BackgroundServicePlugin {
  notify(notification: { title: string; body: string; tag?: string; route?: string }): Promise<unknown>
  cancelNotify(notification: { tag: string }): Promise<unknown>
  configureBackground(configuration: BackgroundConfiguration): Promise<unknown>
  start(): Promise<unknown>
  stop(): Promise<unknown>
  setForeground(state: { value: boolean }): Promise<unknown>
  getLaunchIntent(): Promise<{ route?: unknown; recipient?: unknown } | undefined>
  setBadge(badge: { count: number }): Promise<unknown>
  isIgnoringBatteryOptimizations(): Promise<{ value: boolean }>
  requestIgnoreBatteryOptimizations(): Promise<unknown>
  notificationsBlocked(): Promise<{ value: boolean }>
  openNotificationSettings(): Promise<unknown>
  openAutoStartSettings(): Promise<unknown>
  setCallSpeaker(wish: { on: boolean; explicit?: boolean }): Promise<SpeakerResult>
  startCallService(call: { name: string; startedAt: number }): Promise<CallServiceStart>
  callServiceHeartbeat(): Promise<{ running: boolean }>
  stopCallService(end: { reason: CallServiceEnd }): Promise<{ stopped: boolean }>
  canDrawOverlays(): Promise<{ value: boolean }>
  openOverlaySettings(): Promise<OverlaySettings>
  addListener(event: 'callRoute', listener: (route: unknown) => void): Promise<PluginListenerHandle>
}

/** Where a call is heard; any other answer of the phone counts as "none". */
export type CallRoute = 'speaker' | 'earpiece' | 'headset' | 'bluetooth' | 'none'

export interface SpeakerResult {
  /** The sound goes where it was asked to go. */
  applied: boolean
  route: CallRoute
  want?: CallRoute
  error?: string
}

export interface CallRouteChange {
  route: CallRoute
  why: string
  on: boolean
  want?: CallRoute
}

interface CallServiceStart {
  started: boolean
  /** The service keeps the microphone while another app is in front. */
  microphone: boolean
  notification: boolean
  error?: string
}

type CallServiceEnd = 'hangup' | 'page-load'

interface OverlaySettings {
  opened: boolean
  fallback?: unknown
  error?: string
}

interface AppBadgePlugin {
  set(badge: { count: number }): Promise<unknown>
}

interface BackgroundConfiguration {
  url: string
  api: string
  token: string
  username: string
  muted: string[]
  labels: Record<string, string>
  names: Record<string, string>
}

export interface LaunchIntent {
  route: string
  recipient?: unknown
}

/** Asks the service when the app runs in its shell; a missing or failing service gives the other answer. */
async function ask<T>(action: (service: BackgroundServicePlugin) => Promise<T>, otherwise: T): Promise<T> {
  const service = nativePlugin<BackgroundServicePlugin>('BackgroundService')
  if (!service) return otherwise
  try {
    return await action(service)
  } catch {
    return otherwise
  }
}

const tell = async (action: (service: BackgroundServicePlugin) => Promise<unknown>) => {
  await ask<unknown>(action, undefined)
}

/** So begin the keys that name what the phone shows: a notification outlives the page. */
const shownPrefix = 'tovra.shownNotice.'

export function showNativeNotification(title: string, body: string, tag?: string, route?: string) {
  if (isNativeApp && tag) keyValue.set(shownPrefix + tag, '')
  return tell((service) => service.notify({ title, body, ...(tag && { tag }), ...(route && { route }) }))
}

export function cancelNotification(tag: string) {
  keyValue.remove(shownPrefix + tag)
  return tell((service) => service.cancelNotify({ tag }))
}

/** What follows this start in the tags that the app has shown, in earlier runs too, and not taken back. */
export function shownNotifications(start: string) {
  const prefix = shownPrefix + start
  return keyValue.keys().flatMap((key) => (key.startsWith(prefix) ? key.slice(prefix.length) : []))
}

export function cancelAllNotifications() {
  for (const tag of shownNotifications('')) void cancelNotification(tag)
}

export async function configureBackgroundService(
  url: string | undefined,
  auth: { api: string; token: string } | undefined,
  username: string,
  muted: string[],
  labels: Record<string, string>,
  names: Record<string, string> = {},
) {
  if (!url || !auth) return
  await tell((service) => service.configureBackground({ url, ...auth, username, muted, labels, names }))
}

export const startBackgroundService = () => tell((service) => service.start())
export const stopBackgroundService = () => tell((service) => service.stop())
export const setAppForeground = (active: boolean) =>
  tell((service) => service.setForeground({ value: active }))

/** The notification whose tap opened the app, told once. */
export async function readLaunchIntent(): Promise<LaunchIntent | undefined> {
  const intent = await ask((service) => service.getLaunchIntent(), undefined)
  if (typeof intent?.route !== 'string' || !intent.route) return undefined
  return intent.recipient === undefined
    ? { route: intent.route }
    : { route: intent.route, recipient: intent.recipient }
}

const wholeBadgeCount = (count: unknown) =>
  typeof count === 'number' && Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 0

let lastBadge: Promise<void> = Promise.resolve()

/** Shows the count on the app's icon; updates reach the phone one at a time, in their order. */
export function setAppBadge(value: unknown): Promise<void> {
  if (!isNativeApp) return Promise.resolve()
  const badge = { count: wholeBadgeCount(value) }
  lastBadge = lastBadge.then(async () => {
    if (isAndroid) return tell((service) => service.setBadge(badge))
    if (isIos)
      await nativePlugin<AppBadgePlugin>('AppBadge')
        ?.set(badge)
        .catch(() => {})
  })
  return lastBadge
}

export const isBatteryOptimizationExempt = () =>
  ask(async (service) => (await service.isIgnoringBatteryOptimizations()).value, true)

export const requestBatteryOptimizationExemption = () =>
  tell((service) => service.requestIgnoreBatteryOptimizations())

export const areNotificationsBlocked = () =>
  ask(async (service) => (await service.notificationsBlocked()).value, false)

export const openNotificationSettings = () => tell((service) => service.openNotificationSettings())
export const openAutoStartSettings = () => tell((service) => service.openAutoStartSettings())

/** Asks the service of an Android phone about a call; a failure becomes the result that `failed` makes of it. */
async function askForCall<T, Failed>(
  action: (service: BackgroundServicePlugin) => Promise<T>,
  failed: (error: string) => Failed,
): Promise<T | Failed | undefined> {
  const service = isAndroid ? nativePlugin<BackgroundServicePlugin>('BackgroundService') : undefined
  if (!service) return undefined
  try {
    return await action(service)
  } catch (error) {
    return failed((error instanceof Error && error.message) || 'error')
  }
}

const callRoutes: readonly unknown[] = ['speaker', 'earpiece', 'headset', 'bluetooth']
const callRoute = (value: unknown) => (callRoutes.includes(value) ? (value as CallRoute) : 'none')
const wantedRoute = (want: unknown) => (callRoute(want) === 'none' ? {} : { want: callRoute(want) })

export const setCallSpeaker = (on: boolean, explicit: boolean): Promise<SpeakerResult | undefined> =>
  askForCall(
    async (service) => {
      const { applied, route, want, error } = await service.setCallSpeaker({ on, explicit })
      return {
        applied: applied === true,
        route: callRoute(route),
        ...wantedRoute(want),
        ...(error && { error }),
      }
    },
    (error) => ({ applied: false, route: 'none' as const, error }),
  )

/** Tells whenever the phone itself sends a call's sound elsewhere; the answer ends that. A refusal is thrown. */
export async function onCallRoute(listener: (change: CallRouteChange) => void): Promise<() => void> {
  const service = isAndroid ? nativePlugin<BackgroundServicePlugin>('BackgroundService') : undefined
  const handle = await service?.addListener('callRoute', (event) => {
    const { route, why, on, want } = event as Partial<Record<keyof CallRouteChange, unknown>>
    listener({
      route: callRoute(route),
      why: typeof why === 'string' && why ? why : 'device',
      on: on === true,
      ...wantedRoute(want),
    })
  })
  return () => void handle?.remove()
}

/** Keeps the microphone of a call while another app is in front. */
export const startCallService = (name: string, startedAt: number): Promise<CallServiceStart | undefined> =>
  askForCall(
    async (service) => {
      const { started, microphone, notification, error } = await service.startCallService({ name, startedAt })
      return {
        started: started === true,
        microphone: microphone === true,
        notification: notification !== false,
        ...(error && { error }),
      }
    },
    (error) => ({ started: false, microphone: false, notification: false, error }),
  )

export const callServiceHeartbeat = (): Promise<{ running: boolean; error?: string } | undefined> =>
  askForCall(
    (service) => service.callServiceHeartbeat(),
    (error) => ({ running: false, error }),
  )

export const stopCallService = (
  reason: CallServiceEnd,
): Promise<{ stopped: boolean; error?: string } | undefined> =>
  askForCall(
    (service) => service.stopCallService({ reason }),
    (error) => ({ stopped: false, error }),
  )

/** Whether the app may draw over others; unknown when the phone doesn't say. */
export const canDrawOverlays = (): Promise<{ value?: boolean; error?: string } | undefined> =>
  askForCall(
    (service) => service.canDrawOverlays(),
    (error) => ({ error }),
  )

export const openOverlaySettings = (): Promise<OverlaySettings | undefined> =>
  askForCall(
    (service) => service.openOverlaySettings(),
    (error) => ({ opened: false, error }),
  )
