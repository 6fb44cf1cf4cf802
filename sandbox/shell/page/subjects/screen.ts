import { anything, flag, object, oneOf, optional, text } from '../../../core/shape.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const nothing = object({})

const still = { top: 0, right: 0, bottom: 0, left: 0 }

/**
 * Views may hold the screen in one orientation, one at a time. Only a test can turn the window; the app then hears
 * of it. `phone.emit('MiniAppScreen', 'taken', {})` ends whatever is held.
 */
function leases(phone: Phone) {
  let holder: string | undefined
  const state = () => ({
    supported: true,
    orientation: innerWidth > innerHeight ? 'landscape' : 'portrait',
    insets: still,
    viewport: { width: innerWidth, height: innerHeight },
    duoDisplay: null,
    framesIsolated: phone.option('frames') !== 'together',
    ...(holder && { runId: holder }),
  })
  phone.listen('MiniAppScreen', 'taken', () => {
    holder = undefined
  })
  window.addEventListener('resize', () => phone.emit('MiniAppScreen', 'screenChanged', state()))
  return {
    getState: method(nothing, state),
    acquire: method(
      object({
        orientation: oneOf('portrait', 'landscape', 'auto'),
        runId: text,
        hideSystemStatus: optional(flag),
      }),
      ({ runId }) => {
        holder = runId
        return state()
      },
    ),
    ping: method(object({ runId: text }), ({ runId }) => {
      if (runId !== holder) throw new Refusal('the screen is held by somebody else')
    }),
    release: method(object({ runId: text }), ({ runId }) => {
      if (runId === holder) holder = undefined
    }),
  }
}

/**
 * The screen, its status bar, and what the phone does to the hand. Frames that run foreign scripts run apart from the
 * app, unless the page's address says "frames=together".
 */
export const screen: Subject = (phone) => ({
  MiniAppScreen: {
    ...leases(phone),
    setHeaderChrome: method(object({ color: text, glass: flag, chatBottom: flag, darkIcons: flag })),
  },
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
