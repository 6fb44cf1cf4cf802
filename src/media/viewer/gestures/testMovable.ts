import type { Glide, Movable } from './Mover.ts'
import { atRest, type ViewerTransform } from './zoom.ts'

/** Something to move without a page: its glides end when the test says so. */
export class TestMovable implements Movable {
  at = atRest
  #from = atRest
  #arrived: (() => void) | undefined
  gliding = false

  place(at: ViewerTransform) {
    this.at = at
    this.gliding = false
  }

  glide(to: ViewerTransform, { ms, arrived }: Glide) {
    this.#from = this.at
    this.at = to
    this.#arrived = arrived
    this.gliding = ms > 0
  }

  /** In the middle of a glide it has gone half the way. */
  hold() {
    if (this.gliding) this.at = half(this.#from, this.at)
    this.gliding = false
    return this.at
  }

  arrive() {
    if (!this.gliding) return
    this.gliding = false
    this.#arrived?.()
  }
}

const half = (a: ViewerTransform, b: ViewerTransform) => ({
  scale: (a.scale + b.scale) / 2,
  x: (a.x + b.x) / 2,
  y: (a.y + b.y) / 2,
})
