/*
 * Slides an indicator behind the chosen tab and turns a horizontal drag along the bar into a click
 * on the nearest tab. Calls to select and size changes lead to #follow, which places the indicator
 * by measured positions; pointer events move it directly through #moveGlass. The choice itself is
 * made by the button's own click handler, and select then brings the result back. The origin
 * object is changed in place, so a later instance given the same object can start its slide where
 * this one stood.
 */
import { prefersReducedMotion } from '#ui/motion.ts'
import {
  glassKeyframes,
  measureTabBar,
  nearestTabItem,
  type TabBarMeasure,
  tabGlassTransform,
} from './tabMeasure.ts'

const slideMs = 285
/** How far a finger moves before a press becomes a drag. */
const dragThresholdPx = 4

/** Where the indicator comes from when the bar is drawn anew at another place. */
export interface TabOrigin {
  tab: string
  /** Its place as a part of the bar's width, when it stood elsewhere than on its tab. */
  fraction?: number
  /** The tab was chosen with the keyboard, so its new button takes the focus. */
  keyboard?: boolean
}

interface Drag {
  pointerId: number
  startX: number
  startY: number
  /**
   * A drag starts as waiting and becomes horizontal or cancelled. A cancelled one is kept until
   * its pointer lifts, so that no new drag starts under the same finger.
   */
  axis: 'waiting' | 'horizontal' | 'cancelled'
}

/** Moves the indicator behind the chosen tab, and lets the user drag it to another one. */
export class TabGlass {
  #bar: HTMLElement | undefined
  #selected: string | undefined
  /** Where the tabs stand in the bar, until one of them changes its size. */
  #measure: TabBarMeasure | undefined
  #x = 0
  #sliding: Animation | undefined
  /**
   * The place #follow last settled on; undefined makes its next run start from the origin.
   */
  #placed: { x: number; width: number } | undefined
  #drag: Drag | undefined
  /** The next click of the pointer comes out of a drag. */
  #suppressClick = false

  constructor(private readonly origin: TabOrigin) {}

  /** Serves a bar until the answer ends it. */
  attach(bar: HTMLElement) {
    this.#bar = bar
    this.#measure = undefined
    const ended = new AbortController()
    const { signal } = ended
    const ahead = { capture: true, signal }
    bar.addEventListener('pointerdown', this.#pressed, { signal })
    bar.addEventListener('pointermove', this.#moved, { signal })
    bar.addEventListener('pointerup', this.#released, { signal })
    bar.addEventListener('pointercancel', this.#interrupted, { signal })
    bar.addEventListener('lostpointercapture', this.#interrupted, { signal })
    bar.addEventListener('click', this.#clicked, ahead)
    // A click by keyboard passes even when clicks are suppressed, but #clicked notes it as a
    // keyboard choice only once the flag is cleared.
    bar.addEventListener('keydown', () => this.#allowClicks(), ahead)
    // Listens on the document because a second finger may land outside the bar.
    document.addEventListener('pointerdown', this.#otherFinger, ahead)
    const sizes = new ResizeObserver(this.#resized)
    for (const element of [bar, ...bar.querySelectorAll('[data-tab]')]) sizes.observe(element)
    return () => {
      ended.abort()
      sizes.disconnect()
      this.#drag = undefined
      // The focused button may go away with this bar, so the next one is told to focus its own.
      if (bar.querySelector('[data-tab]:focus-visible')) this.origin.keyboard = true
    }
  }

  /** Shows the chosen tab; none while the bar is out of sight. */
  select(tab: string | undefined) {
    if (tab !== this.#selected) {
      this.#selected = tab
      this.#placed = undefined
      if (this.#drag) {
        this.#drag.axis = 'cancelled'
        this.#suppressClick = true
      }
    }
    this.#follow()
  }

  #resized = () => {
    if (!this.#selected) return
    this.#measure = undefined
    this.#follow()
  }

  #follow() {
    if (!this.#selected) return
    this.#measure ??= this.#bar && measureTabBar(this.#bar)
    const measure = this.#measure
    const item = measure?.items.find(({ button }) => button.dataset.tab === this.#selected)
    if (!measure || !item) {
      this.#placed = undefined
      return
    }
    const { x, width, button } = item
    // Leaving early when nothing moved keeps a size report from cancelling a slide under way.
    if (this.#placed?.x === x && this.#placed.width === width) return
    // After a change of size the indicator jumps to its new place, as no starting point is passed.
    if (this.#placed) this.#moveGlass(x, width)
    else {
      const { origin } = this
      const before = measure.items.find((other) => other.button.dataset.tab === origin.tab)
      // A fraction outranks the place of the former tab: 0.25 in a measured width of 400 starts
      // the slide at 100.
      this.#moveGlass(x, width, origin.fraction === undefined ? before?.x : origin.fraction * measure.width)
      if (origin.keyboard) button.focus({ preventScroll: true })
      this.#setOrigin({ tab: button.dataset.tab! })
    }
    this.#placed = { x, width }
  }

  #setOrigin(next: TabOrigin) {
    delete this.origin.fraction
    delete this.origin.keyboard
    Object.assign(this.origin, next)
  }

  get #glass() {
    return this.#bar?.querySelector<HTMLElement>('.tabbar-glass')
  }

  #moveGlass(x: number, width: number, from?: number) {
    const glass = this.#glass
    if (!glass) return
    this.#sliding?.cancel()
    this.#sliding = undefined
    this.#x = x
    glass.style.width = `${width}px`
    glass.style.transform = tabGlassTransform(x)
    // The final place is already set in the style, so without an animation the indicator simply
    // stands there.
    if (from === undefined || Math.abs(x - from) < 1 || prefersReducedMotion()) return
    this.#sliding = glass.animate(glassKeyframes(from, x), slideMs)
  }

  #currentX() {
    if (!this.#glass || this.#sliding?.playState !== 'running') return this.#x
    // During a slide #x already holds the end; m41 of the computed matrix is the horizontal shift
    // on screen right now.
    return new DOMMatrixReadOnly(getComputedStyle(this.#glass).transform).m41
  }

  #snapBack() {
    const chosen = this.#bar && measureTabBar(this.#bar)?.items.find(({ button }) => isChosen(button))
    if (chosen) this.#moveGlass(chosen.x, chosen.width, this.#currentX())
  }

  #cancelDrag() {
    if (!this.#drag || this.#drag.axis === 'cancelled') return
    this.#drag.axis = 'cancelled'
    this.#suppressClick = true
    this.#snapBack()
  }

  #allowClicks() {
    this.#suppressClick = false
  }

  #pressed = (event: PointerEvent) => {
    const button = tabOf(event)
    if (!event.isPrimary || event.button !== 0 || this.#drag || !button) return
    this.#allowClicks()
    const { pointerId, clientX: startX, clientY: startY } = event
    this.#drag = { pointerId, startX, startY, axis: 'waiting' }
    // An event made by script has no active pointer, and setPointerCapture would throw for it.
    if (event.isTrusted) button.setPointerCapture(pointerId)
  }

  #moved = ({ pointerId, clientX, clientY }: PointerEvent) => {
    const drag = this.#drag
    if (drag?.pointerId !== pointerId || drag.axis === 'cancelled') return
    if (drag.axis === 'waiting') {
      const [across, along] = [Math.abs(clientX - drag.startX), Math.abs(clientY - drag.startY)]
      if (Math.max(across, along) < dragThresholdPx) return
      // From a start at (100, 50), (103, 52) still waits, (106, 51) starts a drag, and (102, 56)
      // cancels it. A tie such as 5 and 5 cancels too.
      if (along >= across) return this.#cancelDrag()
      drag.axis = 'horizontal'
      this.#suppressClick = true
    }
    const measure = this.#bar && measureTabBar(this.#bar)
    if (!measure) return
    const { width } = nearestTabItem(measure, clientX)
    const x = clientX - measure.left - width / 2
    // Centres the indicator under the finger and keeps it within the bar. With left 20, width 80,
    // min 4 and max 300, a finger at 200 gives 140; at 330 it would give 270 and is held at 220.
    this.#moveGlass(Math.min(measure.max - width, Math.max(measure.min, x)), width)
  }

  #released = ({ pointerId, clientX }: PointerEvent) => {
    if (this.#drag?.pointerId !== pointerId) return
    const { axis } = this.#drag
    // Cleared before the click below, so that select finds no drag to cancel and a later
    // lostpointercapture is ignored.
    this.#drag = undefined
    const measure = axis === 'horizontal' && this.#bar && measureTabBar(this.#bar)
    if (!measure) return
    const { button } = nearestTabItem(measure, clientX)
    if (isChosen(button)) this.#snapBack()
    else button.click()
  }

  #interrupted = ({ pointerId }: PointerEvent) => {
    if (this.#drag?.pointerId !== pointerId) return
    this.#cancelDrag()
    this.#drag = undefined
  }

  #otherFinger = ({ pointerId }: PointerEvent) => {
    if (this.#drag && this.#drag.pointerId !== pointerId) this.#cancelDrag()
  }

  /** Runs ahead of the buttons, so that a drag never ends in a second choice. */
  #clicked = (event: MouseEvent) => {
    // Clicks from the keyboard and from button.click() have a detail of 0. So the click that
    // #released makes gets through, while the browser's own click after the same drag is
    // swallowed.
    const byPointer = event.detail > 0
    if (byPointer && this.#suppressClick) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    const button = tabOf(event)
    if (!button || isChosen(button) || !this.#bar || !this.#selected) return
    this.#setOrigin({
      tab: this.#selected,
      fraction: this.#currentX() / this.#bar.clientWidth,
      keyboard: !byPointer && !this.#suppressClick && button === document.activeElement,
    })
  }
}

const isChosen = (button: HTMLElement) => button.classList.contains('on')

const tabOf = ({ target }: Event) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-tab]') : null
