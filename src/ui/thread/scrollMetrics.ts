/** The distance from the tail below which a thread counts as being at it. */
export const tailFollowZonePx = 80

type Scroller = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>

export function scrollMetrics({ scrollTop, scrollHeight, clientHeight }: Scroller) {
  const maxTop = Math.max(0, scrollHeight - clientHeight)
  const top = Math.min(maxTop, Math.max(0, scrollTop))
  return { top, maxTop, distance: maxTop - top }
}

/** The button stays until the tail is near; it comes when the tail is far and `allowFar` holds. */
export const shouldShowJumpToBottom = (shown: boolean, distance: number, allowFar = true) =>
  distance > 40 && (shown || (allowFar && distance > 120))

interface Scrolled {
  lastTop: number
  top: number
  distance: number
  /** The user has left the tail. */
  away: boolean
  /** The user moved the thread in the last 600 ms. */
  byHand: boolean
}

/** Whether a thread follows its tail after a scroll: only the user's own hand takes it away from there. */
export function followStateAfterScroll({ lastTop, top, distance, away, byHand }: Scrolled) {
  const moved = top - Math.min(Math.max(0, lastTop), top + distance)
  if (byHand && moved < -0.5) return { atBottom: false, away: true }
  const returned = !away || distance === 0 || (byHand && moved > 0.5)
  return distance < tailFollowZonePx && returned ? { atBottom: true, away: false } : { atBottom: false, away }
}
