import { scrollMetrics } from '#ui/thread/scrollMetrics.ts'

/** Smaller changes of height don't count. */
const scrollEpsilonPx = 4

export interface ScrollFollowHooks {
  /** What scrolls the messages. */
  container: () => HTMLElement | null
  isFollowing: () => boolean
  /** Whether the list may go back to its end by itself. */
  canResume: () => boolean
  setTouching: (touching: boolean) => void
  clearGesture: () => void
  /** The user moved the list; `away` says that it was towards older messages. */
  markGesture: (away: boolean) => void
  followTail: () => void
  nextFrame?: (action: () => void) => () => void
}

const nextAnimationFrame = (action: () => void) => {
  const frame = requestAnimationFrame(action)
  return () => cancelAnimationFrame(frame)
}

/** Tells from the user's gestures whether the message list keeps following the newest output. */
export function createScrollFollowController(hooks: ScrollFollowHooks) {
  const { nextFrame = nextAnimationFrame } = hooks
  let lastY: number | undefined
  let startHeight = 0
  let wasFollowing = false
  let hasScrolled = false
  let cancelSnap: (() => void) | undefined

  const dispose = () => {
    cancelSnap?.()
    cancelSnap = undefined
  }

  const canLeaveTail = () => {
    const list = hooks.container()
    return Boolean(list?.clientHeight) && scrollMetrics(list!).top > 0 && !isPastEnd(list!)
  }

  /** Fingers and wheels count alike: a delta below 0 leads towards older messages. */
  function scroll(target: EventTarget | null, delta: number) {
    if (delta === 0 || belongsToInnerScroller(target, hooks.container(), delta)) return false
    hooks.markGesture(delta < 0 && canLeaveTail())
    return true
  }

  function snapToTail() {
    cancelSnap = undefined
    const list = hooks.container()
    if (!list?.clientHeight || !hooks.canResume()) return
    if (scrollMetrics(list).distance >= scrollEpsilonPx) hooks.followTail()
  }

  return {
    start(y: number) {
      dispose()
      lastY = y
      startHeight = hooks.container()?.scrollHeight ?? 0
      wasFollowing = hooks.isFollowing()
      hasScrolled = false
      hooks.setTouching(true)
      hooks.clearGesture()
    },

    move(target: EventTarget | null, y: number) {
      const delta = (lastY ?? y) - y
      lastY = y
      if (scroll(target, delta)) hasScrolled = true
    },

    end() {
      lastY = undefined
      hooks.setTouching(false)
      if (hasScrolled) hooks.markGesture(false)
      const height = hooks.container()?.scrollHeight ?? 0
      if (!wasFollowing || Math.abs(height - startHeight) < scrollEpsilonPx) return
      dispose()
      cancelSnap = nextFrame(snapToTail)
    },

    wheel(target: EventTarget | null, delta: number, zooming = false) {
      if (!zooming) scroll(target, delta)
    },

    dispose,
  }
}

/** Rubber-banding beyond the end is no way back to older messages. */
const isPastEnd = ({ scrollTop, scrollHeight, clientHeight }: HTMLElement) =>
  scrollTop > Math.max(0, scrollHeight - clientHeight) + 0.5

/** Whether something scrollable inside the list takes the gesture, because it can still move that way. */
function belongsToInnerScroller(target: EventTarget | null, list: HTMLElement | null, delta: number) {
  for (let node = target as Element | null; node && node !== list; node = node.parentElement) {
    const { scrollTop, scrollHeight, clientHeight } = node
    if (scrollHeight <= clientHeight) continue
    const canMove = delta < 0 ? scrollTop > 0 : scrollHeight - clientHeight - scrollTop > 1
    if (canMove && ['auto', 'scroll', 'overlay'].includes(getComputedStyle(node).overflowY)) return true
  }
  return false
}
