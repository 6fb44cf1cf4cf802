/*
 * Turns the reports of one edge swipe into poses of a Slide, and its release into an animation
 * that either closes the page or lets it fall back. A drag runs from begin through moves to end;
 * each begin first clears what the last one left.
 */
import { flushSync } from 'react-dom'
import { dispatchBack } from '../layers/back.ts'
import { isDisplayed } from '../layers/isDisplayed.ts'
import { settleMs } from './pose.ts'
import { finishSlide, Slide } from './slide.ts'
import { findSwipePage } from './swipePages.ts'

const springBackMs = 220

/** Moves the page under the finger while iOS reports a swipe from the left edge. */
export class EdgeDrag {
  #slide: Slide | undefined
  #noPage = false
  #x = 0
  #frame = 0

  begin(width: number) {
    this.#drop()
    finishSlide()
    const page = findSwipePage()
    const top = page?.el()
    this.#noPage = !top
    if (!page || !top) return
    // Flushed at once, since the Slide looks up and measures what lies beneath as it is built.
    flushSync(() => page.peek?.(true))
    this.#slide = new Slide(page, top, width > 0 ? width : window.innerWidth)
    this.#slide.pose(0)
  }

  move(x: number) {
    this.#x = x
    // Several moves within a frame share one pose, which takes the latest x.
    if (!this.#slide || this.#frame) return
    this.#frame = requestAnimationFrame(() => {
      this.#frame = 0
      this.#slide?.pose(this.#x / this.#slide.width)
    })
  }

  /** Without a page under the finger a completed swipe is a Back like any other. */
  end(commit: boolean, speed: number) {
    // Read before #drop, which resets both.
    const x = this.#x
    const noPage = this.#noPage
    const slide = this.#drop()
    if (noPage && commit) dispatchBack()
    if (!slide) return
    const { width, top, page } = slide
    if (!commit) return slide.play(x / width, 0, settleMs(x, speed))
    slide.play(x / width, 1, settleMs(width - x, speed), () => {
      // The flush lets isDisplayed see whether the page really went; one that refused slides back
      // from 1 to 0.
      flushSync(page.close)
      if (isDisplayed(top)) slide.play(1, 0, springBackMs)
      else slide.end()
    })
  }

  cancel() {
    this.end(false, 0)
  }

  #drop() {
    const slide = this.#slide
    cancelAnimationFrame(this.#frame)
    this.#slide = undefined
    this.#noPage = false
    this.#x = 0
    this.#frame = 0
    return slide
  }
}
