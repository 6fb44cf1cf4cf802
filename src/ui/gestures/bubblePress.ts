import { ignoreGhostClick } from './ignoreGhostClick.ts'
import { distance, longPressMs, longPressSlop } from './LongPress.ts'

/** The bubble begins to give way so long before the press counts as a long one. */
const pressFeedbackMs = 130

interface News {
  onLong: () => void
  /** The finger moved away, or the list under it, before that. */
  onCancel?: () => void
  /** The press is over, however it ended: after `onLong`, before `onCancel`. */
  onEnd?: () => void
}

/**
 * Follows one press on a message until it is a long one or none. The answer ends it without a word. While the press
 * lasts the element has `data-im-pressed` for its styles, "held" once it is a long one.
 */
export function armBubblePress(element: HTMLElement, down: PointerEvent, { onCancel, onEnd, onLong }: News) {
  const ended = new AbortController()
  const { signal } = ended
  const longFrom = performance.now() + longPressMs
  let isLong = false

  const disarm = () => {
    if (signal.aborted) return
    ended.abort()
    for (const timer of timers) clearTimeout(timer)
    delete element.dataset.imPressed
    element.style.removeProperty('--im-press-duration')
    onEnd?.()
  }
  const cancel = () => {
    if (signal.aborted) return
    disarm()
    if (!isLong) onCancel?.()
  }
  const fire = () => {
    if (isLong) return
    if (!element.isConnected) return disarm()
    isLong = true
    clearTimeout(timers[0])
    element.dataset.imPressed = 'held'
    ignoreGhostClick()
    onLong()
  }
  const give = () => {
    if (!element.isConnected) return disarm()
    element.style.setProperty('--im-press-duration', `${pressFeedbackMs}ms`)
    element.dataset.imPressed = ''
  }
  const timers = [setTimeout(give, longPressMs - pressFeedbackMs), setTimeout(fire, longPressMs)]
  const strayed = (point: { clientX: number; clientY: number }) => distance(down, point) > longPressSlop

  const ahead = { capture: true, signal }
  const ofThisFinger = (listener: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === down.pointerId) listener(event)
  }
  const link = down.pointerType === 'touch' && linkAround(down.target, element)
  window.addEventListener('pointerdown', disarm, ahead)
  window.addEventListener('blur', disarm, { signal })
  window.addEventListener(
    'pointermove',
    ofThisFinger((event) => void (strayed(event) && cancel())),
    ahead,
  )
  window.addEventListener(
    'pointerup',
    ofThisFinger((event) => {
      if (strayed(event)) return cancel()
      // A busy page hears of the lifted finger before its timers run.
      if (event.timeStamp >= longFrom) fire()
      disarm()
    }),
    ahead,
  )
  window.addEventListener(
    'pointercancel',
    ofThisFinger(() => void (link || cancel())),
    ahead,
  )
  window.addEventListener(
    'scroll',
    ({ target }) => {
      const scrolled = target instanceof Element ? target : document.documentElement
      if (scrolled.contains(element) || element.contains(scrolled)) cancel()
    },
    { ...ahead, passive: true },
  )
  if (link) followLink(link, element, { cancel, disarm, fire, strayed, signal })
  return disarm
}

const linkAround = (target: EventTarget | null, element: HTMLElement) => {
  const link = target instanceof Element && target.closest('a[href]')
  return link && element.contains(link) ? link : undefined
}

interface Parts {
  cancel: () => void
  disarm: () => void
  fire: () => void
  strayed: (point: { clientX: number; clientY: number }) => boolean
  signal: AbortSignal
}

/** A phone takes the pointer away to show its own menu for a link; the touches go on, and that menu stays closed. */
function followLink(link: Element, element: HTMLElement, { cancel, disarm, fire, signal, strayed }: Parts) {
  const ahead = { capture: true, passive: true, signal }
  let finger: number | undefined
  let isStill = true
  window.addEventListener(
    'touchstart',
    ({ target, touches }) => {
      const isOnElement = target instanceof Node && element.contains(target)
      if (touches.length === 1 && isOnElement) finger = touches[0]!.identifier
      else cancel()
    },
    ahead,
  )
  window.addEventListener(
    'touchmove',
    ({ touches }) => {
      const [touch] = touches
      isStill &&= touches.length === 1 && touch!.identifier === finger && !strayed(touch!)
      if (!isStill) cancel()
    },
    ahead,
  )
  window.addEventListener('touchend', disarm, ahead)
  window.addEventListener('touchcancel', cancel, ahead)
  window.addEventListener(
    'contextmenu',
    (event) => {
      const on = event.target instanceof Element ? event.target : undefined
      if (!on || !(link.contains(on) || on.contains(link))) return
      event.preventDefault()
      fire()
    },
    { capture: true, signal },
  )
}
