import { anything, listOf, object, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method } from '../plugin.ts'

const nothing = object({})
const token = '0A1B2C3D'.repeat(8)

interface Notice {
  id: string
}

/**
 * Apple's notifications. One that comes is `phone.emit('PushNotifications', 'pushNotificationReceived', notice)`, one
 * that is tapped 'pushNotificationActionPerformed' with `{ actionId: 'tap', notification: notice }`, and 'delivered'
 * puts one on the locked screen without a word to the app. With "?notifications=ask" the user hasn't decided yet, with
 * "?notifications=blocked" they forbid them.
 */
export const notifications: Subject = (phone) => {
  let receive = { ask: 'prompt', blocked: 'denied' }[phone.option('notifications') ?? ''] ?? 'granted'
  /** The system puts it once, however often the app asks. */
  let question: Promise<void> | undefined
  const ask = async () => {
    phone.emit('App', 'appStateChange', { isActive: false })
    const answer = await phone.ask({ title: 'Pemberlo may notify you', buttons: ['Allow', 'Forbid'] })
    receive = answer === 'Allow' ? 'granted' : 'denied'
    phone.emit('App', 'appStateChange', { isActive: true })
  }
  const delivered = new Map<string, Notice>()
  phone.listen('PushNotifications', 'delivered', (notice) => {
    const { id } = notice as Notice
    delivered.set(id, notice as Notice)
  })
  const notice = object({
    id: text,
    title: anything,
    subtitle: anything,
    badge: anything,
    body: anything,
    data: anything,
  })
  return {
    ...(phone.platform === 'ios' && {
      PushNotifications: {
        checkPermissions: method(nothing, () => ({ receive })),
        requestPermissions: method(nothing, async () => {
          question ??= ask()
          await question
          return { receive }
        }),
        register: method(
          nothing,
          () => void setTimeout(() => phone.emit('PushNotifications', 'registration', { value: token })),
        ),
        unregister: method(nothing, () => {}),
        getDeliveredNotifications: method(nothing, () => ({ notifications: [...delivered.values()] })),
        removeDeliveredNotifications: method(object({ notifications: listOf(notice) }), (request) => {
          for (const { id } of request.notifications) delivered.delete(id)
        }),
      },
    }),
  }
}
