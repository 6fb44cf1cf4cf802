import { computerOf, type Orders, order, which } from '../../core/order.ts'
import { flag, object, optional, orNull, text } from '../../core/shape.ts'
import { takeoversOf } from './state.ts'

export const takeoverOrders: Orders = {
  /** What happens to the browsers that the assistants of a computer want somebody to take over. */
  takeover: order(
    object({
      ...which,
      /** Another device has it, or lets it go. */
      elsewhere: optional(flag),
      /** The code with which it refuses its pictures; null ends that. */
      refusal: optional(orNull(text)),
      /** The code with which it refuses input. */
      blocked: optional(orNull(text)),
    }),
    ({ account, device, elsewhere, refusal, blocked }, world) => {
      for (const takeover of takeoversOf(computerOf(world, account, device)).all()) {
        if (elsewhere !== undefined) takeover.release()
        if (elsewhere) takeover.claim()
        if (refusal !== undefined) takeover.refusal = refusal ?? undefined
        if (blocked !== undefined) takeover.blocked = blocked ?? undefined
      }
    },
    { 'Take the browser over elsewhere': { device: 'pc-studio', elsewhere: true } },
  ),

  /** What the browser's page looks like to whoever sits before it. */
  takenPages: order(object(which), ({ account, device }, world) =>
    takeoversOf(computerOf(world, account, device))
      .all()
      .map(({ isTaken, page: { values, focused, isPressed, isSignedIn, scrolled } }) => ({
        values,
        focused,
        isPressed,
        isSignedIn,
        isTaken,
        scrolled,
      })),
  ),
}
