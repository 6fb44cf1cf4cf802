import { anything, flag, object, oneOf, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method } from '../plugin.ts'

const nothing = object({})

const still = { top: 0, right: 0, bottom: 0, left: 0 }

/**
 * The status bar, and what the phone does to the hand. With `frames` it also tells whether frames that run foreign
 * scripts run apart from the app.
 */
export const screen: Subject = (phone) => ({
  ...(phone.option('frames') && {
    MiniAppScreen: {
      getState: method(nothing, () => ({
        supported: true,
        orientation: 'portrait',
        insets: still,
        framesIsolated: phone.option('frames') === 'apart',
      })),
      setHeaderChrome: method(object({ color: text, glass: flag, chatBottom: flag, darkIcons: flag })),
    },
  }),
  StatusBar: {
    setStyle: method(object({ style: oneOf('DARK', 'LIGHT', 'DEFAULT') })),
    setBackgroundColor: method(object({ color: text })),
    hide: method(nothing),
    show: method(nothing),
  },
  Haptics: {
    impact: method(object({ style: oneOf('HEAVY', 'MEDIUM', 'LIGHT') })),
    selectionStart: method(nothing),
    selectionChanged: method(nothing),
    selectionEnd: method(nothing),
    vibrate: method(object({ duration: anything })),
  },
})
