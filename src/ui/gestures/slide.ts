import { flushSync } from 'react-dom'
import { motionEasing } from '../motion.ts'
import { edgeSwipePose } from './pose.ts'

/** A page that lies over others and slides off to the right. */
export interface SwipePage {
  el: () => HTMLElement | null | undefined
  /** What shows beneath it meanwhile. */
  under: () => readonly (HTMLElement | null | undefined)[]
  canSwipe?: () => boolean
  /** Shows or hides what lies beneath. */
  peek?: (on: boolean) => void
  close: () => void
}

const lentStyles = [
  'transform',
  'filter',
  'box-shadow',
  'will-change',
  'animation',
  'width',
  'margin-left',
  'padding-left',
  'padding-right',
]

function keepStyles({ style }: HTMLElement) {
  const kept = lentStyles.map(
    (name) => [name, style.getPropertyValue(name), style.getPropertyPriority(name)] as const,
  )
  return () => {
    for (const [name, value, priority] of kept) style.setProperty(name, value, priority)
  }
}

/** Gives an element the span of the page over it, with its content where it was. */
function stretch(element: HTMLElement, span: DOMRect) {
  const own = element.getBoundingClientRect()
  const left = own.left - span.left
  const right = span.right - own.right
  if (Math.abs(left) < 0.5 && Math.abs(right) < 0.5) return
  const { marginLeft, paddingLeft, paddingRight } = getComputedStyle(element)
  const px = (value: string, change: number) => `${(Number.parseFloat(value) || 0) + change}px`
  element.style.width = `${span.width}px`
  element.style.marginLeft = px(marginLeft, -left)
  element.style.paddingLeft = px(paddingLeft, left)
  element.style.paddingRight = px(paddingRight, right)
}

let running: Slide | undefined

/** Lets the slide that is under way jump to its end. */
export function finishSlide() {
  while (running) running.finish()
}

/** Moves a page and what lies under it; only one slide is under way at a time. */
export class Slide {
  readonly #under: HTMLElement[]
  readonly #restore: (() => void)[]
  #animations: Animation[] = []
  #arrive = () => this.end()
  #ended = false

  constructor(
    readonly page: SwipePage,
    readonly top: HTMLElement,
    readonly width = window.innerWidth,
  ) {
    finishSlide()
    running = this
    this.#under = page
      .under()
      .filter((element): element is HTMLElement => !!element?.isConnected)
      .filter((element) => !element.contains(top) && !top.contains(element))
    const all = [top, ...this.#under]
    this.#restore = all.map(keepStyles)
    for (const { style } of all) {
      style.animation = 'none'
      style.willChange = 'transform'
    }
    const span = top.getBoundingClientRect()
    if (span.width) for (const element of this.#under) stretch(element, span)
  }

  pose(progress: number) {
    const { top, under } = edgeSwipePose(progress, this.width)
    Object.assign(this.top.style, top)
    for (const element of this.#under) Object.assign(element.style, under)
  }

  play(from: number, to: number, ms: number, arrive = () => this.end()) {
    this.pose(to)
    this.#arrive = arrive
    if (ms <= 0 || !this.top.animate) return this.finish()
    const start = edgeSwipePose(from, this.width)
    const end = edgeSwipePose(to, this.width)
    const timing = { duration: ms, easing: motionEasing }
    const main = this.top.animate([start.top, end.top], timing)
    const others = this.#under.map((element) => element.animate([start.under, end.under], timing))
    this.#animations = [main, ...others]
    main.onfinish = main.oncancel = () => {
      if (this.#animations[0] === main) this.finish()
    }
  }

  /** Puts everything back as it was. */
  end() {
    if (this.#ended) return
    this.#ended = true
    if (running === this) running = undefined
    for (const restore of this.#restore) restore()
    flushSync(() => this.page.peek?.(false))
  }

  finish() {
    const arrive = this.#arrive
    const animations = this.#animations
    this.#arrive = () => this.end()
    this.#animations = []
    for (const animation of animations) animation.cancel()
    arrive()
  }
}
