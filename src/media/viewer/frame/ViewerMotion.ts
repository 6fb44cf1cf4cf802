import { systemClock } from '#platform/clock.ts'
import { DismissDrag } from '../gestures/DismissDrag.ts'
import { Mover } from '../gestures/Mover.ts'
import { PageStrip } from '../gestures/PageStrip.ts'
import { ViewerGestures } from '../gestures/ViewerGestures.ts'
import type { Size } from '../gestures/zoom.ts'

/** What moves in an open viewer, written to its elements without drawing anything anew. */
export class ViewerMotion {
  /** Takes the viewer away. */
  close = () => {}
  readonly stage = new Mover()
  readonly row = new Mover()
  readonly strip = new PageStrip(this.row)
  readonly gestures: ViewerGestures
  #root: HTMLElement | null = null
  #backdrop: HTMLElement | null = null

  constructor() {
    const dismiss = new DismissDrag(this.stage, {
      dim: (alpha, ms = 0) => this.#dim(alpha, ms),
      alone: (alone) => this.#root?.toggleAttribute('data-alone', alone),
      dismiss: () => this.close(),
    })
    this.gestures = new ViewerGestures(this.strip, dismiss, systemClock)
  }

  attachBackdrop = (element: HTMLElement | null) => {
    this.#backdrop = element
  }

  attach(root: HTMLElement | null, stage: HTMLElement | null) {
    this.#root = root
    this.stage.attach(stage)
  }

  /** A turned screen ends what fingers were doing: nothing is where it was. */
  resize({ width }: Size) {
    if (this.strip.width && width !== this.strip.width) this.gestures.cancel()
    this.strip.width = width
  }

  #dim(alpha: number, ms: number) {
    if (!this.#backdrop) return
    this.#backdrop.style.transition = ms ? `opacity ${ms}ms` : ''
    this.#backdrop.style.opacity = String(alpha)
  }
}
