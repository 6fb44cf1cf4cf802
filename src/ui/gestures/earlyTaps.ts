const settlingMs = 500
/** A click comes right after the press that it belongs to. */
const clickWithinMs = 400

/** Knows for each click when its press began. */
class Presses {
  readonly #begun = new Map<number, number>()
  #last: { began: number; ended: number } | undefined

  constructor(page: Document, signal: AbortSignal) {
    const options = { capture: true, passive: true, signal }
    page.addEventListener(
      'pointerdown',
      (event) => this.#begun.set(event.pointerId, event.timeStamp),
      options,
    )
    for (const end of ['pointerup', 'pointercancel'] as const) {
      page.addEventListener(end, (event) => this.#end(event), options)
    }
  }

  #end({ pointerId, timeStamp }: PointerEvent) {
    // One that isn't known began before anybody listened.
    this.#last = { began: this.#begun.get(pointerId) ?? Number.NEGATIVE_INFINITY, ended: timeStamp }
    this.#begun.delete(pointerId)
  }

  /** Keyboards and screen readers click without a press. */
  beganAt({ timeStamp }: Event) {
    const isOfLast = this.#last && timeStamp - this.#last.ended < clickWithinMs
    return isOfLast ? this.#last!.began : timeStamp
  }
}

/**
 * A `ref` for what appears by itself and lets something be allowed, sent, deleted or paid: only a press counts that
 * began when it had been in sight for half a second. Until then it is `aria-disabled`.
 */
export function ignoreEarlyTaps(element: HTMLElement | null) {
  if (!element) return
  const ended = new AbortController()
  const { signal } = ended
  const presses = new Presses(document, signal)
  let readyAt = Number.POSITIVE_INFINITY
  let timer: ReturnType<typeof setTimeout> | undefined

  const hide = () => {
    clearTimeout(timer)
    readyAt = Number.POSITIVE_INFINITY
    element.ariaDisabled = 'true'
  }
  const appear = () => {
    readyAt = performance.now() + settlingMs
    timer = setTimeout(() => element.removeAttribute('aria-disabled'), settlingMs)
  }
  hide()
  const sight = new IntersectionObserver(
    (entries) => {
      hide()
      if (entries.at(-1)!.isIntersecting) appear()
    },
    { root: document },
  )
  sight.observe(element)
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
