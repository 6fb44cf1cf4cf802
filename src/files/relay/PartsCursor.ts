const mostFailures = 4

/** Knows which part of a file goes next, and whether the upload still gets anywhere. */
export class PartsCursor {
  #seq: number
  #furthest: number
  #failures = 0

  constructor(
    private readonly parts: number,
    from: number,
  ) {
    this.#seq = this.#furthest = Math.min(parts, from)
  }

  get seq() {
    return this.#seq
  }

  get done() {
    return this.#seq >= this.parts
  }

  /**
   * Goes on at the part that the relay wants, and tells whether it never was that far. A relay that sends the phone
   * back and forth would otherwise get the same parts for ever.
   */
  moveTo(seq: number): boolean {
    this.#seq = Math.min(this.parts, Math.max(0, seq))
    if (this.#seq <= this.#furthest) return false
    this.#furthest = this.#seq
    this.#failures = 0
    return true
  }

  /** How often it failed since it last got further; nothing once that is too often. */
  failed(): number | undefined {
    this.#failures++
    return this.#failures < mostFailures ? this.#failures : undefined
  }
}
