import type { PushNotificationSchema } from '@capacitor/push-notifications'
import { isIos } from '../native.ts'

/** The module, not the plug-in itself: a promise takes a plug-in's proxy for another promise. */
const library = () => import('@capacitor/push-notifications')

export type PushNotification = Pick<PushNotificationSchema, 'body' | 'data' | 'title'>

interface PushListeners {
  /** The address of this phone for notifications; it may change at any time. */
  token(token: string): void
  tokenFailed(): void
  /** One has come while the app is on screen. */
  received(notification: PushNotification): void
  /** One was tapped, perhaps to start the app. */
  tapped(notification: PushNotification): void
}

/** Calls back with Apple's notifications; the answer ends it. */
export function onPushes({ token, tokenFailed, received, tapped }: PushListeners) {
  const added = library().then(({ PushNotifications: service }) =>
    Promise.all([
      service.addListener('registration', ({ value }) => token(value)),
      service.addListener('registrationError', tokenFailed),
      service.addListener('pushNotificationReceived', received),
      service.addListener('pushNotificationActionPerformed', ({ actionId, notification }) => {
        if (actionId !== 'dismiss') tapped(notification)
      }),
    ]),
  )
  added.catch(() => {})
  return () => {
    void added.then((listeners) => Promise.all(listeners.map((one) => one.remove()))).catch(() => {})
  }
}

/** Whether the app may notify; who hasn't decided yet is asked. */
export async function mayNotify() {
  const { PushNotifications: service } = await library()
  let { receive } = await service.checkPermissions()
  if (receive.startsWith('prompt')) ({ receive } = await service.requestPermissions())
  return receive === 'granted'
}

/** Has the system make out the phone's token, which the listeners hear of. */
export const requestPushToken = async () => (await library()).PushNotifications.register()

/** The system lets none through any more until a token is requested again; the relay has no part in it. */
export async function refusePushes() {
  if (isIos) await (await library()).PushNotifications.unregister().catch(() => {})
}

/** Takes delivered notifications away whose data match. */
export async function removeDeliveredPushes(matches: (data: Record<string, unknown>) => boolean) {
  if (!isIos) return
  try {
    const { PushNotifications: service } = await library()
    const { notifications } = await service.getDeliveredNotifications()
    const matching = notifications.filter(({ data }) => data && matches(data))
    if (matching.length > 0) await service.removeDeliveredNotifications({ notifications: matching })
  } catch {}
}
