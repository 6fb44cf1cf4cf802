import { isIos } from '../native.ts'

/** Apple's notifications. Loaded on first use, and there in the iOS shell only. */
export const pushService = async () => (await import('@capacitor/push-notifications')).PushNotifications

/** Takes delivered notifications away whose data match. */
export async function removeDeliveredPushes(matches: (data: Record<string, unknown>) => boolean) {
  if (!isIos) return
  try {
    const service = await pushService()
    const { notifications } = await service.getDeliveredNotifications()
    const matching = notifications.filter(({ data }) => data && matches(data))
    if (matching.length > 0) await service.removeDeliveredNotifications({ notifications: matching })
  } catch {}
}
