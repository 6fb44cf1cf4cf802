/*
 * Offers the bridge to a watch on iOS only: it accepts or clears sign-in data without acting on
 * it, and hands over a tapped route.
 */
import { anyText, object, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method } from '../plugin.ts'

const nothing = object({})

/** The watch beside an iPhone. "?watch=im:c1" has been tapped there before the app was open. */
export const watch: Subject = (phone) => ({
  ...(phone.platform === 'ios' && {
    WatchBridge: {
      syncAuth: method(
        object({
          token: text,
          httpBase: text,
          wsUrl: text,
          account: anyText,
          username: anyText,
          e2eKeyB64: anyText,
          primaryNode: anyText,
          selectedHost: anyText,
        }),
      ),
      clearAuth: method(nothing),
      takePendingRoute: method(nothing, () => {
        // Read before it is cleared, so a route is handed out once and later calls get an empty
        // object.
        const route = phone.option('watch')
        phone.setOption('watch', '')
        return route ? { route } : {}
      }),
    },
  }),
})
