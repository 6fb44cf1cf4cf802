import { Store } from '#shared/Store.ts'
import type { Point } from './petBounds.ts'

interface View {
  /** How often it was tapped. */
  taps: number
  drag?: { to: Point; direction: 'left' | 'right' }
}

interface Held {
  pointer: number
  start: Point
  /** Where the pet stood. */
  origin: Point
}

/** More than this is no tap any longer. */
const tapPx = 4

/** Tells a tap on the pet from a drag. */
export class PetGesture extends Store<View> {
  #held: Held | undefined
  #swallowsClick = false

  constructor() {
    super({ taps: 0 })
  }

  begin(pointer: number, start: Point, origin: Point) {
    this.#held = { pointer, start, origin }
    this.#swallowsClick = false
  }

  move(pointer: number, { x, y }: Point) {
    const held = this.#held
    if (held?.pointer !== pointer) return
    const [dx, dy] = [x - held.start.x, y - held.start.y]
    if (!this.snapshot().drag && Math.hypot(dx, dy) <= tapPx) return
    const { origin } = held
    this.change({
      drag: { to: { x: origin.x + dx, y: origin.y + dy }, direction: dx < 0 ? 'left' : 'right' },
    })
  }

  /** Ends it and tells where the pet was dropped. `cancelled`: the phone took the finger away. */
  end(pointer: number, cancelled = false): Point | undefined {
    if (this.#held?.pointer !== pointer) return undefined
    this.#held = undefined
    const { drag } = this.snapshot()
    this.#swallowsClick = cancelled || drag !== undefined
    this.change({ drag: undefined })
    return drag?.to
  }

  /** Whether a click counts; one from the keyboard always does. */
  click(isFromKeyboard: boolean) {
    const isSwallowed = this.#swallowsClick && !isFromKeyboard
    this.#swallowsClick = false
    if (!isSwallowed) this.change({ taps: this.snapshot().taps + 1 })
    return !isSwallowed
  }
}
