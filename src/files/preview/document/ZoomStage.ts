/*
 * Keeps the zoom and layout width of a document and writes them straight to the DOM elements lent
 * by attach(). Buttons, keys, wheel and pinches all end in #set, which clamps the zoom, scales,
 * and scrolls so that the focus point stays put. Size changes go through #measure, which fits the
 * width to the viewport. Both use #scale, the one place that writes sizes and transform. A timer
 * started by #set updates `rested` after the last change.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import { distance, type Point } from '#shared/points.ts'
import { Store } from '#shared/Store.ts'
import { isEditableElement } from '#ui/editable.ts'
import { isDisplayed } from '#ui/layers/isDisplayed.ts'
import { clampPreviewZoom, previewZoomStep, scrollAfterZoom } from './previewZoom.ts'

interface StageView {
  zoom: number
  /** The zoom once the fingers rest: what is drawn anew for it takes longer than a frame. */
  rested: number
  /** How wide the content is laid out. */
  width: number
}

interface StageElements {
  viewport: HTMLElement
  /** As large as the content looks. */
  area: HTMLElement
  /** Laid out at the stage's width, and scaled. */
  content: HTMLElement
}

const restMs = 160
const margins = 32
const widths = { least: 160, most: 1000, first: 360 }

const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => ({
  x: clientX,
  y: clientY,
})

/** Scales a document with buttons, keys, wheel and two fingers. What it does with each finger it writes itself. */
export class ZoomStage extends Store<StageView> {
  #elements: StageElements | undefined
  /**
   * Distance and zoom at the moment two fingers came down; undefined with any other number of
   * fingers.
   */
  #pinch: { distance: number; zoom: number } | undefined
  #stopResting = () => {}

  constructor(private readonly clock: Clock = systemClock) {
    super({ zoom: 1, rested: 1, width: widths.first })
  }

  /** Takes the elements on; the answer lets them go. */
  attach = (elements: StageElements) => {
    const { viewport, content } = elements
    this.#elements = elements
    const sizes = new ResizeObserver(() => this.#measure())
    // #measure reads offsetWidth, which is the border box too, so a scrollbar that comes or goes
    // doesn't count as a new width.
    sizes.observe(viewport, { box: 'border-box' })
    sizes.observe(content)
    const ended = new AbortController()
    // Listeners must not be passive, or preventDefault could not keep the browser from scrolling
    // or zooming by itself.
    const listen = <Name extends keyof HTMLElementEventMap>(
      name: Name,
      listener: (event: HTMLElementEventMap[Name]) => void,
    ) => viewport.addEventListener(name, listener, { passive: false, signal: ended.signal })
    listen('touchstart', this.#touched)
    listen('touchmove', this.#moved)
    listen('touchend', this.#touched)
    listen('touchcancel', this.#touched)
    listen('wheel', this.#wheeled)
    window.addEventListener('keydown', this.#pressed, { capture: true, signal: ended.signal })
    this.#measure()
    // The timer has to stop before the elements go, because #rest reaches #scale, which relies on
    // them.
    return () => {
      ended.abort()
      sizes.disconnect()
      this.#stopResting()
      this.#elements = undefined
    }
  }

  zoomIn = () => this.#set(this.snapshot().zoom * previewZoomStep)
  zoomOut = () => this.#set(this.snapshot().zoom / previewZoomStep)
  fitWidth = () => this.#set(1)

  /** Another part of the document is shown from its beginning. */
  toStart = () => this.#elements?.viewport.scrollTo({ top: 0, left: 0 })

  #pressed = (event: KeyboardEvent) => {
    if (event.altKey || event.defaultPrevented || isEditableElement(event.target as Element)) return
    if (!isDisplayed(this.#elements!.viewport)) return
    // The plus sign often shares its key with "=", so both zoom in without Shift. Keys with no
    // entry here are left to the page.
    const action = { '+': this.zoomIn, '=': this.zoomIn, '-': this.zoomOut, '0': this.fitWidth }[event.key]
    if (!action) return
    event.preventDefault()
    action()
  }

  /**
   * Also runs when a finger lifts, so going from three fingers to two starts a new pinch from the
   * present zoom.
   */
  #touched = ({ touches }: TouchEvent) => {
    const [first, second] = touches
    this.#pinch =
      first && second && touches.length === 2
        ? { distance: distance(pointOf(first), pointOf(second)), zoom: this.snapshot().zoom }
        : undefined
  }

  #moved = (event: TouchEvent) => {
    const [first, second] = event.touches
    if (!this.#pinch || !first || !second) return
    event.preventDefault()
    const [a, b] = [pointOf(first), pointOf(second)]
    const middle = { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }
    // Measured from the start of the pinch, so rounding doesn't add up: 100 px apart at zoom 1.5,
    // then 200 px, gives 3. The lower bound of 1 avoids dividing by zero.
    this.#set((this.#pinch.zoom * distance(a, b)) / Math.max(1, this.#pinch.distance), middle)
  }

  #wheeled = (event: WheelEvent) => {
    if (!event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    // The exponent makes equal turns back and forth cancel out: a deltaY of -100 multiplies by
    // about 2.72, and 100 divides by the same.
    this.#set(this.snapshot().zoom * Math.exp(-event.deltaY * 0.01), pointOf(event))
  }

  #set(wanted: number, focus?: Point) {
    const from = this.snapshot().zoom
    const zoom = clampPreviewZoom(wanted)
    // At a limit, or with no elements attached, nothing changes, not even the snapshot.
    if (zoom === from || !this.#elements) return
    const { viewport, area } = this.#elements
    const frame = viewport.getBoundingClientRect()
    const kept = focus ?? { x: frame.left + frame.width / 2, y: frame.top + frame.height / 2 }
    // Where the area begins in scroll coordinates. It is taken before and after scaling, since a
    // narrow document stands in the middle and its edge moves as it grows.
    const at = () => {
      const { left, top } = area.getBoundingClientRect()
      return { x: left - frame.left + viewport.scrollLeft, y: top - frame.top + viewport.scrollTop }
    }
    const before = at()
    // Read before #scale, for a shrinking area can make the browser lower the scroll position.
    const scroll = { x: viewport.scrollLeft, y: viewport.scrollTop }
    this.change({ zoom })
    this.#scale()
    const after = at()
    const place = (axis: 'x' | 'y', edge: number) =>
      scrollAfterZoom(
        { scroll: scroll[axis], focus: kept[axis] - edge, start: before[axis] },
        zoom / from,
        after[axis],
      )
    viewport.scrollTo({ left: place('x', frame.left), top: place('y', frame.top), behavior: 'instant' })
    // Every change restarts the wait, so a running pinch lays a table out anew only once it pauses
    // for 160 ms.
    this.#stopResting()
    this.#stopResting = this.clock.after(restMs, this.#rest)
  }

  #rest = () => {
    this.change({ rested: this.snapshot().zoom })
    this.#scale()
  }

  #measure() {
    const { viewport } = this.#elements!
    const room = viewport.offsetWidth - margins
    // The place is kept as a share of the height, as another width breaks lines anew: 300 of 3000
    // becomes 400 of 4000.
    const before = viewport.scrollTop / Math.max(1, viewport.scrollHeight)
    // A viewport of 392 px gives 360, one of 1200 px stops at 1000, and one of 100 px still gets
    // 160.
    const width = Math.max(widths.least, Math.min(widths.most, room))
    const hasTurned = width !== this.snapshot().width
    this.change({ width })
    this.#scale()
    if (hasTurned) viewport.scrollTop = before * viewport.scrollHeight
  }

  /**
   * A table is laid out at the rested zoom, for what sticks to its edge would stand wrong if it were only scaled. What
   * is left of the zoom is scaled in any case.
   */
  #scale() {
    const { area, content } = this.#elements!
    const { zoom, rested, width } = this.snapshot()
    const laidOut = content.dataset.laidOut === undefined ? 1 : rested
    // With width 360, zoom 3 and rested 2, a table is laid out at 720 px and scaled by 1.5;
    // another document is laid out at 360 and scaled by 3. Both look 1080 px wide.
    const scale = zoom / laidOut
    content.style.setProperty('--content-width', `${width * laidOut}px`)
    content.style.setProperty('--laid-out', String(laidOut))
    content.style.transform = scale === 1 ? 'none' : `scale(${scale})`
    // A transform takes no room in the layout, so the area gets the visible size for scrolling.
    // Content that sticks out beyond its width counts in full.
    area.style.width = `${Math.max(width * laidOut, content.offsetWidth) * scale}px`
    area.style.height = `${Math.max(1, content.offsetHeight * scale)}px`
  }
}
