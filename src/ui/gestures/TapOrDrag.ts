import { Store } from '#shared/Store.ts'

interface Point {
  x: number
  y: number
}

interface View {
  /** How often it was tapped. */
  taps: number
  /** `step`: how far it went to the right with the last movement. */
  drag?: { to: Point; direction: 'left' | 'right'; step: number }
}

interface Held {
  pointer: number
  start: Point
  lastX: number
  /** Where the element stood. */
  origin: Point
}

/** More than this is no tap any longer. */
const tapPx = 4

/** Tells a tap on something that floats over the page from a drag. */
export class TapOrDrag extends Store<View> {
  #held: Held | undefined
  #swallowsClick = false

  constructor() {
    super({ taps: 0 })
  }

  begin(pointer: number, start: Point, origin: Point) {
    this.#held = { pointer, start, lastX: start.x, origin }
    this.#swallowsClick = false
  }

  move(pointer: number, { x, y }: Point) {
    const held = this.#held
    if (held?.pointer !== pointer) return
    const [dx, dy] = [x - held.start.x, y - held.start.y]
    if (!this.snapshot().drag && Math.hypot(dx, dy) <= tapPx) return
    const { lastX, origin } = held
    held.lastX = x
    const to = { x: origin.x + dx, y: origin.y + dy }
    this.change({ drag: { to, direction: dx < 0 ? 'left' : 'right', step: x - lastX } })
  }

  /** Ends it and tells where it was dropped. `cancelled`: the phone took the finger away. */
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
