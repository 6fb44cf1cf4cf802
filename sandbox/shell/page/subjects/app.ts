import { object, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method } from '../plugin.ts'

const nothing = object({})

/**
 * The life of the app. What its user would do, a test does with `phone.emit('App', 'backButton', {})` or
 * `phone.emit('App', 'appStateChange', { isActive: false })`.
 */
export const app: Subject = (phone) => {
  /** Aborted when the app closes the browser. */
  let visit = new AbortController()
  return {
    App: {
      getInfo: method(nothing, () => ({
        id: 'org.example.pemberlo',
        name: 'Pemberlo',
        version: '3.2.0',
        build: '320',
      })),
      getLaunchUrl: method(nothing, () => ({ url: phone.option('launchUrl') ?? '' })),
      minimizeApp: method(nothing, () => phone.emit('App', 'appStateChange', { isActive: false })),
      exitApp: method(nothing),
    },
    Browser: {
      open: method(object({ url: text }), async ({ url }) => {
        visit.abort()
        visit = new AbortController()
        const until = visit.signal
        // Of the wide world there is nothing but the address.
        const isPlayed = new URL(url).origin === location.origin
        void phone
          .ask({
            title: 'Browser over the app',
            lines: [url],
            ...(isPlayed && { page: url }),
            buttons: ['Close the browser'],
            until,
          })
          .then(() => until.aborted || phone.emit('Browser', 'browserFinished', {}))
      }),
      close: method(nothing, () => visit.abort()),
    },
  }
}
