import { anything, object, oneOf, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method } from '../plugin.ts'

const nothing = object({})

/** The status bar, and what the phone does to the hand. */
export const screen: Subject = () => ({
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
