const settlingMs = 500
/** So far away from where it was another button may have come to lie under the finger. */
const reachPx = 32
/** A click comes right after the press that it belongs to. */
const clickWithinMs = 400

/** Knows for each click on an element when its press began there. */
class Presses {
  readonly #begun = new Map<number, number>()
  #last: { began: number; ended: number } | undefined

  constructor(element: HTMLElement, signal: AbortSignal) {
    const page = element.ownerDocument
    const options = { capture: true, passive: true, signal }
    page.addEventListener(
      'pointerdown',
      ({ pointerId, target, timeStamp }) => {
        if (element.contains(target as Node)) this.#begun.set(pointerId, timeStamp)
      },
      options,
    )
    for (const end of ['pointerup', 'pointercancel'] as const) {
      page.addEventListener(end, (event) => this.#end(event), options)
    }
  }

  #end({ pointerId, timeStamp }: PointerEvent) {
    // One that isn't known began before anybody listened, or on what lay here until the element moved.
    this.#last = { began: this.#begun.get(pointerId) ?? Number.NEGATIVE_INFINITY, ended: timeStamp }
    this.#begun.delete(pointerId)
  }

  /** Keyboards and screen readers click without a press. */
  beganAt({ timeStamp }: Event) {
    const isOfLast = this.#last && timeStamp - this.#last.ended < clickWithinMs
    return isOfLast ? this.#last!.began : timeStamp
  }
}

/** Tells when an element has changed its place because something beside it came, went or grew; scrolling doesn't count. */
function watchShifts(element: HTMLElement, signal: AbortSignal, shifted: () => void) {
  const measure = () => element.getBoundingClientRect().top
  let top = measure()
  const note = () => {
    top = measure()
  }
  document.addEventListener('scroll', note, { capture: true, passive: true, signal })
  const sizes = new ResizeObserver(() => {
    const before = top
    // By then the thread around it has followed.
    requestAnimationFrame(() => {
      note()
      if (Math.abs(top - before) >= reachPx && !signal.aborted) shifted()
    })
  })
  for (let around = element.parentElement; around; around = around.parentElement) sizes.observe(around)
  signal.addEventListener('abort', () => sizes.disconnect())
}

/**
 * A `ref` for what appears by itself and lets something be allowed, sent, deleted or paid: only a press counts that
 * began when it had been in sight, and in its place, for half a second. Meanwhile it is `aria-disabled`.
 */
export function ignoreEarlyTaps(element: HTMLElement | null) {
  if (!element) return
  const ended = new AbortController()
  const { signal } = ended
  const presses = new Presses(element, signal)
  let readyAt = Number.POSITIVE_INFINITY
  let timer: ReturnType<typeof setTimeout> | undefined

  const hide = () => {
    clearTimeout(timer)
    readyAt = Number.POSITIVE_INFINITY
  }
  const appear = ({ isSilent = false } = {}) => {
    hide()
    if (!isSilent) element.ariaDisabled = 'true'
    readyAt = performance.now() + settlingMs
    timer = setTimeout(() => element.removeAttribute('aria-disabled'), settlingMs)
  }
  element.ariaDisabled = 'true'
  const sight = new IntersectionObserver(
    (entries) => {
      // Whoever comes to it by keys, or has the screen read out, would hear that it can't be pressed.
      const isReached = element.ariaDisabled === null && element.contains(document.activeElement)
      if (entries.at(-1)!.isIntersecting) return appear({ isSilent: isReached })
      hide()
      element.removeAttribute('aria-disabled')
    },
    { root: document },
  )
  sight.observe(element)
  watchShifts(element, signal, () => readyAt < Number.POSITIVE_INFINITY && appear())
  element.addEventListener(
    'click',
    (event) => {
      if (presses.beganAt(event) >= readyAt) return
      event.preventDefault()
      event.stopPropagation()
    },
    { capture: true, signal },
  )
  return () => {
    clearTimeout(timer)
    sight.disconnect()
    ended.abort()
  }
}
