/*
 * Moves a view along with a horizontal swipe of one finger and calls `onLeft` or `onRight` once it
 * is lifted. Touchstart notes place and time in `tracked`, touchmove settles the axis once and
 * then shifts the view, and touchend slides it back before it decides. A cancelled touch slides
 * back without deciding.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react'
import { gestureAxisLock, type SwipeWays, swipeDecision, swipeShift } from './swipe.ts'

interface Options extends SwipeWays {
  enabled: boolean
  onLeft: () => void
  onRight: () => void
}

interface Tracked {
  id: number
  x: number
  y: number
  at: number
  axis?: 'horizontal' | 'vertical'
}

const slideBackMs = 160

/** Lets a swipe lead from one view to the one beside it. */
export function useSwipeRowActions(view: RefObject<HTMLElement | null>, options: Options) {
  // Gives the listeners the options of the latest render without running the effect again, which
  // would drop a swipe under way.
  const newest = useEffectEvent(() => options)
  useEffect(() => {
    const element = view.current
    if (!element) return
    const ended = new AbortController()
    const { signal } = ended
    const { style } = element
    let tracked: Tracked | undefined
    let timer: ReturnType<typeof setTimeout> | undefined

    const slideBack = () => {
      style.transition = `transform ${slideBackMs}ms ease-out`
      style.removeProperty('transform')
      // The transition has to outlast the slide of 160 ms, so it goes after 170.
      timer = setTimeout(() => style.removeProperty('transition'), slideBackMs + 10)
    }
    const touchOf = ({ changedTouches }: TouchEvent) =>
      [...changedTouches].find(({ identifier }) => identifier === tracked?.id)

    const start = ({ timeStamp, touches }: TouchEvent) => {
      const [touch, other] = touches
      tracked =
        newest().enabled && touch && !other
          ? { id: touch.identifier, x: touch.clientX, y: touch.clientY, at: timeStamp }
          : undefined
    }
    const move = (event: TouchEvent) => {
      const touch = touchOf(event)
      if (!tracked || !touch) return
      const dx = touch.clientX - tracked.x
      if (!tracked.axis) {
        // Stays undefined below 10 px, so the next move asks again: (6, 6) is about 8.5 px and
        // settles nothing. Once vertical, the touch is left to scrolling until it ends.
        tracked.axis = gestureAxisLock(dx, touch.clientY - tracked.y)
        if (tracked.axis !== 'horizontal') return
        // A slide back from the swipe before may still be due to remove the transition, which
        // would undo the 'none' set here.
        clearTimeout(timer)
        style.transition = 'none'
      }
      if (tracked.axis !== 'horizontal') return
      if (event.cancelable) event.preventDefault()
      style.transform = `translateX(${swipeShift(dx, newest())}px)`
    }
    const end = (event: TouchEvent) => {
      const touch = touchOf(event)
      const last = tracked
      if (!last || !touch) return
      tracked = undefined
      if (last.axis !== 'horizontal') return
      slideBack()
      const [dx, dy] = [touch.clientX - last.x, touch.clientY - last.y]
      const { canLeft, canRight, onLeft, onRight } = newest()
      const decision = swipeDecision(dx, dy, event.timeStamp - last.at)
      if (decision === 'left' && canLeft) onLeft()
      if (decision === 'right' && canRight) onRight()
    }
    const cancel = () => {
      if (tracked?.axis === 'horizontal') slideBack()
      tracked = undefined
    }
    element.addEventListener('touchstart', start, { passive: true, signal })
    // Not passive, as `preventDefault` in `move` would otherwise be ignored and the page could
    // scroll along.
    element.addEventListener('touchmove', move, { passive: false, signal })
    element.addEventListener('touchend', end, { passive: true, signal })
    element.addEventListener('touchcancel', cancel, { passive: true, signal })
    return () => {
      ended.abort()
      clearTimeout(timer)
      style.removeProperty('transition')
      style.removeProperty('transform')
    }
  }, [view])
}
