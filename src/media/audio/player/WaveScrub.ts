const tapLimitMs = 550
const slop = 10

export interface ScrubPoint {
  id: number
  x: number
  y: number
  at: number
}

interface Press extends ScrubPoint {
  wave: Element | null
  isDragging: boolean
}

/** Tells a tap on a voice message from a drag along its wave. Neither is a long press nor a scrolling finger. */
export class WaveScrub {
  #press: Press | undefined
  #isNoTap = false

  press(point: ScrubPoint, wave: Element | null) {
    this.#isNoTap = false
    this.#press = { ...point, wave, isDragging: false }
  }

  /** The place in the recording that the finger points at, from 0 to 1, while it drags along the wave. */
  move({ id, x, y, at }: ScrubPoint): number | undefined {
    const press = this.#press
    if (press?.id !== id) return undefined
    if (!press.isDragging) {
      const [across, along] = [Math.abs(x - press.x), Math.abs(y - press.y)]
      if (this.#isNoTap || at - press.at >= tapLimitMs) this.#isNoTap = true
      else if (Math.hypot(across, along) > slop) {
        this.#isNoTap = true
        press.isDragging = press.wave !== null && across > along
      }
    }
    if (!press.isDragging || !press.wave) return undefined
    const { left, width } = press.wave.getBoundingClientRect()
    return width > 0 ? Math.min(1, Math.max(0, (x - left) / width)) : undefined
  }

  release(point: ScrubPoint) {
    const place = this.move(point)
    if (this.#press?.id === point.id) this.#press = undefined
    return place
  }

  cancel() {
    this.#press = undefined
    this.#isNoTap = true
  }

  key() {
    this.#isNoTap = false
  }

  /** Whether the click that ends a press was meant as one. */
  click() {
    const isTap = !this.#isNoTap
    this.#isNoTap = false
    return isTap
  }
}
