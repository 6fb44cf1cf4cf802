import { computerOf, type Orders, order, which } from '../../../core/order.ts'
import { count, flag, object, oneOf, optional, orNull, text } from '../../../core/shape.ts'
import { remoteDesktopOf } from './RemoteDesktop.ts'

const studio = { device: 'pc-studio' }

export const remoteDesktopOrders: Orders = {
  /** How a computer behaves towards phones that want to use it from afar. */
  remoteDesktop: order(
    object({
      ...which,
      enabled: optional(flag),
      /** How long a phone may take to connect; with 0 it gets an offer that is over already. */
      offerMs: optional(count),
      /** The words with which it lets nobody in; null ends that. */
      refusal: optional(orNull(text)),
      /** What becomes of the next change of display, quality or frame rate; an unanswered one is made all the same. */
      nextChange: optional(oneOf('unanswered', 'refused')),
    }),
    ({ account, device, enabled, offerMs, refusal, nextChange }, world) => {
      const desktop = remoteDesktopOf(computerOf(world, account, device))
      if (enabled !== undefined) desktop.isEnabled = enabled
      if (offerMs !== undefined) desktop.offerMs = offerMs
      if (refusal !== undefined) desktop.refusal = refusal ?? undefined
      if (nextChange) desktop.nextChange = nextChange
    },
    {
      'Leave the next change of a remote desktop unanswered': { ...studio, nextChange: 'unanswered' },
      'Refuse the next change of a remote desktop': { ...studio, nextChange: 'refused' },
      'Forbid remote desktop': { ...studio, enabled: false },
      'Allow remote desktop': { ...studio, enabled: true },
    },
  ),

  /** What happens to the connections of phones that look at a computer now. */
  remoteConnection: order(
    object({ ...which, event: oneOf('drop', 'halt', 'resume', 'refuse'), message: optional(text) }),
    ({ account, device, event, message = '' }, world) => {
      const desktop = remoteDesktopOf(computerOf(world, account, device))
      for (const session of desktop.sessions.values()) {
        if (event === 'drop') desktop.end(session)
        else if (event === 'refuse') session.refuse(message)
        else session.halt(event === 'halt')
      }
    },
    {
      'Drop the remote desktop': { ...studio, event: 'drop' },
      'Halt the remote desktop': { ...studio, event: 'halt' },
      'Let the remote desktop go on': { ...studio, event: 'resume' },
    },
  ),

  /** What phones did to a computer, and who looks at it. */
  remoteScreen: order(object(which), ({ account, device }, world) => {
    const { played, sessions } = remoteDesktopOf(computerOf(world, account, device))
    const { notes, keys, buttons, pointer, clicks, scrolled, shortcut, inputs } = played
    return {
      text: notes.text,
      held: [...keys, ...buttons],
      pointer,
      clicks,
      scrolled,
      shortcut,
      inputs,
      sessions: [...sessions.values()].map(({ display, quality, frameRate, isConnected, sound }) => ({
        displayId: display.id,
        quality,
        frameRate,
        isConnected,
        sound,
      })),
    }
  }),
}
