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
}

interface AppBadgePlugin {
  set(badge: { count: number }): Promise<unknown>
}

export interface BackgroundConfiguration {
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

export const showNativeNotification = (title: string, body: string, tag?: string, route?: string) =>
  tell((service) => service.notify({ title, body, ...(tag && { tag }), ...(route && { route }) }))

export const cancelNotification = (tag: string) => tell((service) => service.cancelNotify({ tag }))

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

export const wholeBadgeCount = (count: unknown) =>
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
