/*
 * Plays a fade on the viewer and a slight growth on its stage, both started before the first
 * paint. The end of the fade, an early input, a change to reduced motion and unmounting all lead
 * to the same `stop`.
 */
import { type RefObject, useLayoutEffect } from 'react'
import { prefersReducedMotion, watchReducedMotion } from '#ui/motion.ts'
import { viewerEasing } from '../gestures/Mover.ts'

const timing = { duration: 240, easing: viewerEasing }

/** Lets a viewer appear while its stage grows a little; the first touch or key has it stand at once. */
export function useOpenAnimation(root: RefObject<HTMLElement | null>, stage: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = root.current
    if (!element?.animate || prefersReducedMotion()) return
    const fade = element.animate([{ opacity: 0 }, { opacity: 1 }], timing)
    const grow = stage.current?.animate([{ transform: 'scale(0.96)' }, { transform: 'none' }], timing)
    const ended = new AbortController()
    // Cancelling matters in mid-growth: a running animation overrides the inline transform that
    // gestures write to the stage.
    const stop = () => {
      ended.abort()
      unwatch()
      fade.cancel()
      grow?.cancel()
    }
    const unwatch = watchReducedMotion(stop)
    fade.onfinish = stop
    for (const name of ['touchstart', 'pointerdown', 'wheel', 'keydown']) {
      element.addEventListener(name, stop, { capture: true, passive: true, signal: ended.signal })
    }
    return stop
  }, [])
}
