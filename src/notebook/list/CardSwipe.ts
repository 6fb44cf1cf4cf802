const lockDistance = 8
/** A card stays open when it was pulled over this part of its actions. */
const openFrom = 0.42

interface Touch {
  x: number
  y: number
  offset: number
  axis?: 'horizontal' | 'vertical'
}

/** Follows a finger that pulls a card aside, over actions of some width. */
export class CardSwipe {
  #touch: Touch | undefined

  start(x: number, y: number, offset: number) {
    this.#touch = { x, y, offset }
  }

  /** Where the card is by then; nothing while it isn't pulled. */
  move(x: number, y: number, width: number) {
    const touch = this.#touch
    if (!touch) return undefined
    const [dx, dy] = [x - touch.x, y - touch.y]
    if (!touch.axis) {
      if (Math.max(Math.abs(dx), Math.abs(dy)) < lockDistance) return undefined
      touch.axis = Math.abs(dx) > 1.2 * Math.abs(dy) ? 'horizontal' : 'vertical'
    }
    return touch.axis === 'horizontal' ? Math.min(0, Math.max(-width, touch.offset + dx)) : undefined
  }

  /** Whether the card was pulled; another finger ends that too. */
  end() {
    const wasPulled = this.#touch?.axis === 'horizontal'
    this.#touch = undefined
    return wasPulled
  }
}

export const staysOpen = (offset: number, width: number) => offset < -openFrom * width
