import type { Point } from '../layout/scene.ts'
import type { RemoteDisplay } from '../protocol/remoteDesktop.ts'

const slopPx = 8
const leastPx = 36
/** So much steeper than broad it has to be. */
const steepness = 1.4

/** A finger that slides up or down on the toolbar, which changes the display. */
export class ToolbarSwipe {
  #finger: { id: number; displayId: string | undefined } | undefined
  #takesClick = true

  /** The display that is shown when the finger lands. A second finger ends the first one's swipe. */
  start(id: number, displayId: string | undefined) {
    // A mouse that lands again may have been let go elsewhere.
    const isSecond = this.#finger !== undefined && this.#finger.id !== id
    this.#takesClick = !isSecond
    this.#finger = isSecond ? undefined : { id, displayId }
  }

  /** True once it is a swipe, and no tap any more. */
  move(id: number, { x, y }: Point): boolean {
    if (this.#finger?.id !== id || Math.hypot(x, y) <= slopPx) return false
    this.#takesClick = false
    return true
  }

  /** Which way through the displays it goes, if they are still those of its start. */
  end(id: number, { x, y }: Point, displayId: string | undefined): 1 | -1 | undefined {
    const finger = this.#finger
    if (finger?.id !== id) return
    this.#finger = undefined
    if (finger.displayId !== displayId) return
    if (Math.abs(y) < leastPx || Math.abs(y) < steepness * Math.abs(x)) return
    return y < 0 ? 1 : -1
  }

  cancel(id: number) {
    if (this.#finger?.id !== id) return
    this.#finger = undefined
    this.#takesClick = false
  }

  /** Whether the click that follows is meant for the button under the finger. */
  get takesClick() {
    return this.#takesClick
  }
}

/** The display after or before this one, in a circle. */
export function displayBeside(displays: readonly RemoteDisplay[], id: string | undefined, step: 1 | -1) {
  const at = displays.findIndex((display) => display.id === id)
  if (at < 0 || displays.length < 2) return
  return displays[(at + step + displays.length) % displays.length]
}
