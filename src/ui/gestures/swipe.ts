const lockDistance = 10
const give = 0.35
const mostShift = 48
const leastTravel = 20
const farTravel = 48
const quickSpeed = 0.4

export interface SwipeWays {
  /** There is something to the left to go on to by a swipe to the left; the same for the right. */
  canLeft: boolean
  canRight: boolean
}

/** Along which way a finger moves, once it has moved far enough to tell. */
export const gestureAxisLock = (dx: number, dy: number) => {
  if (Math.hypot(dx, dy) < lockDistance) return undefined
  return Math.abs(dx) >= Math.abs(dy) ? 'horizontal' : 'vertical'
}

/** How far the view gives way under the finger. */
export function swipeShift(dx: number, { canLeft, canRight }: SwipeWays) {
  if (dx < 0 ? !canLeft : !canRight) return 0
  return Math.max(-mostShift, Math.min(mostShift, dx * give))
}

/** What a finger meant that was lifted after some time. */
export function swipeDecision(dx: number, dy: number, ms: number): 'left' | 'right' | undefined {
  const travel = Math.abs(dx)
  if (travel < leastTravel || travel < Math.abs(dy)) return undefined
  if (travel < farTravel && travel / ms < quickSpeed) return undefined
  return dx < 0 ? 'left' : 'right'
}
