import { Store } from '#shared/Store.ts'
import { prefersReducedMotion } from '../motion.ts'
import { filledCells, pageFading, settled, settlingCurve, sheetGesture } from './floorArithmetic.ts'

interface FloorView {
  /** Some of it is in sight. */
  visible: boolean
  /** It is open or about to be: what lies on it can be used, and the page beneath can't. */
  open: boolean
  /** It hides the page. */
  covers: boolean
}

/** What moves; all but the cells are as large as the viewport. */
interface FloorParts {
  viewport: HTMLElement
  /** Goes down as the floor comes, and fades beneath a veil: its own opacity would cost far more. */
  page: HTMLElement
  veil: HTMLElement
  layer: HTMLElement
  /** Tell how far a pull has come. */
  cells: HTMLElement
}

interface Settling {
  animations: [Animation, ...Animation[]]
  ms: number
  from: number
  to: number
  restFrom: number
}

/** Room for the cells, below what rests on the floor's edge. */
const cellsPx = 52
const steps = [0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1]

const down = (px: number) => `translateY(${px}px)`

/** A screen above the app's pages. It comes down with a page that is pulled, or slides in by itself. */
export class Floor extends Store<FloorView> {
  #parts: FloorParts | undefined
  #height = 0
  #distance = 0
  #settling: Settling | undefined
  #holder: AbortController | undefined
  #resting: HTMLElement | undefined
  /** How far it is to the edge from where that lies by itself, and how much of the way it is moved. */
  #restingPx = 0
  #rest = 0

  constructor() {
    super({ visible: false, open: false, covers: false })
  }

  attach(parts: FloorParts) {
    this.#parts = parts
    const sizes = new ResizeObserver(() => this.#resized())
    sizes.observe(parts.viewport)
    return () => {
      sizes.disconnect()
      this.reset()
      this.#parts = undefined
    }
  }

  /** A `ref` for what lies on the floor's lower edge as long as the floor is only pulled. */
  readonly restOnEdge = (element: HTMLElement | null) => {
    if (!element) return
    this.#resting = element
    this.#restingPx = 0
    const sizes = new ResizeObserver(() => this.#measureRest())
    sizes.observe(element)
    return () => {
      sizes.disconnect()
      this.#resting = undefined
    }
  }

  /** The floor as a finger finds it. */
  get held() {
    const goingTo = this.#settling && (this.#settling.to > 0 ? 'open' : 'closed')
    return { distance: this.#distance, height: this.#height, open: this.snapshot().open, goingTo } as const
  }

  readonly open = () => {
    this.#stop()
    this.change({ visible: true, open: true })
    this.#settle(true)
  }

  readonly close = () => {
    if (!this.snapshot().visible) return
    this.#stop()
    this.change({ covers: false })
    this.#settle(false)
  }

  /** It is gone at once. */
  readonly reset = () => {
    this.#stop()
    this.#rest = 0
    if (this.#parts) this.#paint(0)
    this.change({ visible: false, open: false, covers: false })
  }

  /** A finger takes it, be it by a list; the answer aborts as soon as something else moves the floor. */
  take(list?: HTMLElement) {
    this.#stop()
    const { cells, viewport } = this.#parts!
    this.#height = viewport.clientHeight
    if (list) {
      const { left, width } = list.getBoundingClientRect()
      cells.style.left = `${left + width / 2 - viewport.getBoundingClientRect().left}px`
    }
    if (!this.snapshot().visible) this.#rest = 1
    this.change({ visible: true, covers: false })
    this.#holder = new AbortController()
    return this.#holder.signal
  }

  /** The finger moves it. */
  follow(distance: number) {
    this.#paint(Math.min(this.#height, Math.max(0, distance)))
  }

  /** Shows how far a pull has come; nothing once the floor goes its own way. */
  tell({ isArmed = false, pulled }: { pulled?: number | undefined; isArmed?: boolean } = {}) {
    const filled = pulled === undefined ? '' : String(filledCells(pulled, isArmed))
    const { dataset } = this.#parts!.cells
    if (dataset.filled !== filled) dataset.filled = filled
  }

  #stop() {
    this.#holder?.abort()
    this.#holder = undefined
    const settling = this.#settling
    if (!settling) return
    this.#settling = undefined
    const { animations, from, ms, restFrom, to } = settling
    const way = settled(Math.min(1, Number(animations[0].currentTime ?? 0) / ms))
    this.#rest = restFrom + (this.#rest - restFrom) * way
    for (const animation of animations) animation.cancel()
    delete this.#parts!.viewport.dataset.settling
    this.#paint(from + (to - from) * way)
  }

  #settle(open: boolean) {
    if (!this.#parts) return
    const { layer, page, veil, viewport } = this.#parts
    this.#height = viewport.clientHeight
    this.tell()
    const [from, restFrom] = [this.#distance, this.#rest]
    const to = open ? this.#height : 0
    if (open) this.#rest = 0
    this.#paint(to)
    const ms = prefersReducedMotion() || from === to ? 0 : open ? sheetGesture.openMs : sheetGesture.closeMs
    if (!ms) return this.#arrive(open)

    const timing = { duration: ms, easing: settlingCurve }
    const move = (element: HTMLElement, start: number, end: number) =>
      element.animate([{ transform: down(start) }, { transform: down(end) }], timing)
    const opacity = steps.map((step) => pageFading((from + (to - from) * step) / this.#height))
    const animations: Settling['animations'] = [
      move(page, from, to),
      move(layer, from - this.#height, to - this.#height),
      veil.animate({ opacity }, timing),
    ]
    if (this.#resting && restFrom !== this.#rest) {
      animations.push(move(this.#resting, restFrom * this.#restingPx, this.#rest * this.#restingPx))
    }
    this.#settling = { animations, ms, from, to, restFrom }
    viewport.dataset.settling = ''
    animations[0].onfinish = () => {
      this.#settling = undefined
      delete viewport.dataset.settling
      this.#arrive(open)
    }
  }

  #arrive(open: boolean) {
    if (open) this.change({ covers: true })
    else this.reset()
  }

  #paint(distance: number) {
    const { layer, page, veil } = this.#parts!
    this.#distance = distance
    const above = distance - this.#height
    page.style.transform = distance ? down(distance) : ''
    layer.style.transform = above ? down(above) : ''
    veil.style.opacity = String(distance && pageFading(distance / this.#height))
    this.#paintRest()
  }

  #paintRest() {
    if (this.#resting) this.#resting.style.transform = this.#rest ? down(this.#rest * this.#restingPx) : ''
  }

  #measureRest() {
    if (!this.#resting || !this.#parts || this.#settling) return
    const end = this.#resting.getBoundingClientRect().bottom - this.#rest * this.#restingPx
    this.#restingPx = this.#parts.layer.getBoundingClientRect().bottom - cellsPx - end
    this.#paintRest()
  }

  #resized() {
    const { covers, visible } = this.snapshot()
    const { goingTo } = this.held
    if (goingTo === 'open') this.open()
    else if (goingTo) this.close()
    else if (visible) {
      this.#height = this.#parts!.viewport.clientHeight
      this.follow(covers ? this.#height : this.#distance)
    }
  }
}
