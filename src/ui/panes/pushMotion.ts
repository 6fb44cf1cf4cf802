import { prefersReducedMotion } from '../motion.ts'

const pushMs = 230
const popMs = 195

/** A page that has slid in over another one. */
export interface PushedPage {
  /** Lets it slide out; `done` then takes it away. */
  pop: (done: () => void) => void
  /** Ends its motion where it stands. */
  stop: () => void
}

/** Lets a page slide in over another one, which `arrived` may hide. */
export function pushPage(page: HTMLElement, arrived = () => {}): PushedPage {
  const offset = getComputedStyle(page).direction === 'rtl' ? '-18%' : '18%'
  const away = { transform: `translate3d(${offset},0,0)`, opacity: 0.72 }
  const moves = typeof page.animate === 'function' && !prefersReducedMotion()
  const settle = () => page.style.removeProperty('will-change')
  let isPopping = false

  const play = (frames: Keyframe[], options: KeyframeAnimationOptions, then: () => void) => {
    page.style.willChange = 'transform, opacity'
    const animation = page.animate(frames, options)
    animation.onfinish = () => {
      settle()
      then()
    }
    return animation
  }
  const here = { transform: 'translate3d(0,0,0)', opacity: 1 }
  let animation = moves
    ? play([away, here], { duration: pushMs, easing: 'cubic-bezier(.2,.75,.3,1)' }, arrived)
    : undefined
  if (!moves) arrived()

  return {
    pop(done) {
      if (isPopping) return
      isPopping = true
      if (!animation || prefersReducedMotion()) return done()
      const { opacity, transform } = getComputedStyle(page)
      // One that is still on its way in has less way back.
      const duration = Math.min(popMs, Math.max(1, Number(animation.currentTime ?? pushMs)))
      animation.onfinish = null
      animation.cancel()
      const easing = 'cubic-bezier(.4,0,.8,.3)'
      animation = play([{ opacity, transform }, away], { duration, easing, fill: 'forwards' }, done)
    },
    stop() {
      if (animation) animation.onfinish = null
      animation?.cancel()
      settle()
    },
  }
}

/** Lets a page slide out before it goes; without one the change comes at once. */
export function popDetailPage(page: PushedPage | undefined, change: () => void) {
  if (page) page.pop(change)
  else change()
}
