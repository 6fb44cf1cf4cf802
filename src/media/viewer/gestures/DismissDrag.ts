import { dismissBackdropAlpha, dismissProgress, dismissScale, shouldDismiss } from './dismiss.ts'
import { type Movable, viewerEasing } from './Mover.ts'
import { atRest, type Point } from './zoom.ts'

const leaveMs = 180
const settleMs = 260
/** How much further a picture falls while it fades. */
const fall = 160

export interface Surroundings {
  /** The black behind the picture. */
  dim(alpha: number, ms?: number): void
  /** Whether the picture is on its way out, or may be: its controls and neighbours hide. */
  alone(alone: boolean): void
  dismiss(): void
}

/** Pulls the stage down until it is let go: far or fast enough it leaves, else it comes back. */
export class DismissDrag {
  #from: Point = { x: 0, y: 0 }
  #way: Point = { x: 0, y: 0 }
  #leaving = false

  constructor(
    private readonly stage: Movable,
    private readonly around: Surroundings,
  ) {}

  get leaving() {
    return this.#leaving
  }

  start() {
    this.#from = this.stage.hold()
    this.#way = this.#from
    this.around.alone(true)
  }

  follow(dx: number, dy: number) {
    this.#way = { x: this.#from.x + dx, y: this.#from.y + dy }
    const progress = dismissProgress(this.#way.y)
    this.stage.place({ ...this.#way, scale: dismissScale(progress) })
    this.around.dim(dismissBackdropAlpha(progress))
  }

  release(dy: number, vy: number) {
    if (!shouldDismiss(Math.max(0, dy), vy)) return this.settle()
    const { x, y } = this.#way
    const scale = Math.min(0.5, dismissScale(dismissProgress(y)))
    this.#leaving = true
    this.around.dim(0, leaveMs)
    this.stage.glide(
      { x, y: y + fall, scale },
      { ms: leaveMs, easing: 'ease-in', fade: true, arrived: this.around.dismiss },
    )
  }

  settle() {
    this.around.dim(1, settleMs)
    this.stage.glide(atRest, { ms: settleMs, easing: viewerEasing, arrived: () => this.around.alone(false) })
  }
}
