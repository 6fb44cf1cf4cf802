import { Store } from '#shared/Store.ts'

const leastScroll = 24

interface SelectToHereView {
  /** The message up to which the user may select. */
  seq: number | undefined
  /** It is too tall to be seen whole: the button stands apart. */
  floating: boolean
}

/** Follows the scrolling while messages are chosen, to offer a range up to what has come into sight. */
export class SelectToHere extends Store<SelectToHereView> {
  #thread: HTMLElement | undefined
  #top = 0
  #direction = 1
  #distance = 0
  #frame = 0

  constructor(private readonly anchor: () => number | undefined) {
    super({ seq: undefined, floating: false })
  }

  /** The answer ends it. */
  follow(thread: HTMLElement) {
    const ended = new AbortController()
    this.#thread = thread
    this.#top = thread.scrollTop
    this.#direction = 1
    this.#distance = 0
    thread.addEventListener('scroll', this.look, { passive: true, signal: ended.signal })
    const sizes = new ResizeObserver(this.look)
    sizes.observe(thread)
    if (thread.firstElementChild) sizes.observe(thread.firstElementChild)
    return () => {
      ended.abort()
      sizes.disconnect()
      cancelAnimationFrame(this.#frame)
      this.#frame = 0
      this.#thread = undefined
      this.change({ seq: undefined, floating: false })
    }
  }

  /** Something has moved, or other messages are there. */
  look = () => {
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0
      if (this.#thread) this.#measure(this.#thread)
    })
  }

  #measure(thread: HTMLElement) {
    const { scrollTop } = thread
    const moved = scrollTop - this.#top
    this.#top = scrollTop
    if (Math.abs(moved) > 1) {
      this.#direction = Math.sign(moved)
      this.#distance += Math.abs(moved)
    }
    const anchor = this.anchor()
    if (anchor === undefined) return this.change({ seq: undefined, floating: false })
    if (this.#distance < leastScroll) return
    const { floating, row } = candidateIn(thread, this.#direction)
    const seq = Number(row?.dataset.seq)
    const isOne = row !== undefined && seq !== anchor
    this.change({ seq: isOne ? seq : undefined, floating: isOne && floating })
  }
}

/** The message that came into sight last. The bars cover both ends of the thread. */
function candidateIn(thread: HTMLElement, direction: number) {
  const box = thread.getBoundingClientRect()
  const { scrollPaddingBottom, scrollPaddingTop } = getComputedStyle(thread)
  const start = box.top + (Number.parseFloat(scrollPaddingTop) || 0)
  const end = box.bottom - (Number.parseFloat(scrollPaddingBottom) || 0)
  const rows = [...thread.querySelectorAll<HTMLElement>('[data-selectable="true"]')].map((row) => {
    const { bottom, top } = row.getBoundingClientRect()
    return { row, bottom, top }
  })
  const whole = rows.filter(({ bottom, top }) => top >= start + 4 && bottom <= end - 8)
  const partly = rows.filter(({ bottom, top }) => bottom > start + 8 && top < end - 8)
  const { row } = (whole.length ? whole : partly).at(direction < 0 ? 0 : -1) ?? {}
  return { row, floating: whole.length === 0 }
}
