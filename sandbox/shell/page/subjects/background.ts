/*
 * Plays the background service, its notifications and its settings. Several operations only check
 * the shape of their request and do nothing more, while others answer from the phone's options.
 * The operations for calls join the same plug-in on Android, and an iPhone gets a separate plug-in
 * for its badge.
 */
import { anything, count, flag, listOf, object, optional, record, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method } from '../plugin.ts'
import { callService } from './callService.ts'

const nothing = object({})

/** The service that stays connected, and the notifications that it shows. */
export const background: Subject = (phone) => {
  // Keyed by tag, or by title where there is no tag: a later notice with the same key replaces the
  // earlier one. Cancelling an unknown tag does nothing.
  const notices = new Map<string, unknown>()
  const service = {
    notify: method(
      object({ title: text, body: text, tag: optional(text), route: optional(text) }),
      (notice) => void notices.set(notice.tag ?? notice.title, notice),
    ),
    cancelNotify: method(object({ tag: text }), ({ tag }) => void notices.delete(tag)),
    configureBackground: method(
      object({
        url: text,
        api: text,
        token: text,
        username: text,
        muted: listOf(text),
        labels: record,
        names: record,
      }),
    ),
    start: method(nothing),
    stop: method(nothing),
    setForeground: method(object({ value: flag })),
    getLaunchIntent: method(nothing, () => {
      // Read before the option is cleared, otherwise the route would be lost. An empty or absent
      // route is answered with an empty object.
      const route = phone.option('route')
      // Handed out once.
      phone.setOption('route', '')
      return route ? { route } : {}
    }),
    setBadge: method(object({ count })),
    isIgnoringBatteryOptimizations: method(nothing, () => ({ value: true })),
    requestIgnoreBatteryOptimizations: method(nothing),
    notificationsBlocked: method(nothing, () => ({ value: phone.option('notifications') === 'blocked' })),
    openNotificationSettings: method(nothing),
    openAutoStartSettings: method(nothing),
    ...(phone.platform === 'android' && callService(phone)),
  }
  return {
    BackgroundService: service,
    ...(phone.platform === 'ios' && { AppBadge: { set: method(object({ count: anything })) } }),
  }
}
