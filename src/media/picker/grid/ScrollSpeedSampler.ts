/** In screens per second. */
const fastAbove = 3
const settlingBelow = 1
const shortestMs = 8

/** Tells whether a list flies past or comes to rest. */
export class ScrollSpeedSampler {
  #last: { top: number; at: number } | undefined
  #speed = 0

  sample(top: number, now: number, height: number) {
    const last = this.#last
    const ms = last ? now - last.at : 0
    // Too short a gap repeats the last speed and leaves #last alone, so the next distance is
    // measured from the older sample.
    if (last && ms < shortestMs) return { speed: this.#speed, fast: this.#speed > fastAbove, settling: false }
    this.#last = { top, at: now }
    if (!last) return { speed: 0, fast: false, settling: false }
    // 80 px in 16 ms at a height of 800 is 0.1 screens, thus 6.25 per second.
    this.#speed = ((Math.abs(top - last.top) / (height > 0 ? height : 1)) * 1000) / ms
    return { speed: this.#speed, fast: this.#speed > fastAbove, settling: this.#speed < settlingBelow }
  }

  reset() {
    this.#last = undefined
    this.#speed = 0
  }
}
