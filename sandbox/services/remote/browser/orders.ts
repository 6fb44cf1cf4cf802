import { computerOf, type Orders, order, which } from '../../../core/order.ts'
import { flag, object, oneOf, optional, text } from '../../../core/shape.ts'
import { viewedBrowsersOf } from './ViewedBrowser.ts'

const studio = { device: 'pc-studio' }

export const browserViewerOrders: Orders = {
  /** How the browsers behave that phones look at. */
  viewedBrowser: order(
    object({
      ...which,
      /** Another phone has taken them over. */
      elsewhere: optional(flag),
      /** They can send a live picture. */
      hasVideo: optional(flag),
      /** The next input is carried out and never answered, or refused with this code. */
      nextInput: optional(text),
      event: optional(oneOf('expire', 'end video', 'halt video', 'resume video', 'hand back')),
    }),
    ({ account, device, elsewhere, hasVideo, nextInput, event }, world) => {
      const browsers = viewedBrowsersOf(computerOf(world, account, device))
      if (hasVideo !== undefined) browsers.abilities.hasVideo = hasVideo
      for (const browser of browsers.all()) {
        if (elsewhere !== undefined) browser.isElsewhere = elsewhere
        if (nextInput) browser.nextInput = nextInput
        if (event === 'expire') browser.expire()
        if (event === 'end video') browser.video?.end()
        if (event === 'halt video' || event === 'resume video') browser.video?.halt(event === 'halt video')
        if (event === 'hand back') browser.handBack()
      }
    },
    {
      'End the live picture of browsers': { ...studio, event: 'end video' },
      'Browsers have no live picture': { ...studio, hasVideo: false },
      'Leave the next input to a browser unanswered': { ...studio, nextInput: 'unanswered' },
      'Take the browsers over elsewhere': { ...studio, elsewhere: true },
      'Lose the lease of a browser': { ...studio, event: 'expire' },
    },
  ),

  /** What the browsers of a computer show to whoever sits before it. */
  viewedPages: order(object(which), ({ account, device }, world) =>
    viewedBrowsersOf(computerOf(world, account, device))
      .all()
      .map(({ browser, phase, video, inputs }) => {
        const { url, values, focused, scrolled, isSent } = browser.site
        return {
          url,
          values,
          focused,
          scrolled,
          isSent,
          phase,
          inputs,
          isPressed: browser.isPressed,
          tabs: browser.tabs.length,
          isLive: video?.isPlaying ?? false,
        }
      }),
  ),
}
