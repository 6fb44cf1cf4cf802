import { prefersReducedMotion } from '../motion.ts'

const pushMs = 230
const popMs = 195

/** Lets a page slide in over another one; the answer lets it slide out again, or ends it where it stands. */
export function pushPage(page: HTMLElement) {
  const offset = getComputedStyle(page).direction === 'rtl' ? '-18%' : '18%'
  const away = { transform: `translate3d(${offset},0,0)`, opacity: 0.72 }
  const moves = typeof page.animate === 'function' && !prefersReducedMotion()
  const settle = () => page.style.removeProperty('will-change')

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
    ? play([away, here], { duration: pushMs, easing: 'cubic-bezier(.2,.75,.3,1)' }, () => {})
    : undefined

  return {
    pop(done: () => void) {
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
