/*
 * Claims touches that begin in the strip along the left edge for the system's back gesture, and
 * turns the shell's reports of that gesture into a drag of the page. Capture listeners on the
 * window stop touch, pointer and click events before they reach the page, while the shell's own
 * event drives an EdgeDrag through begin, move, end or cancel. The two paths share no state, but
 * one abort signal takes down the listeners of both. Off iOS nothing is installed.
 */
import { isIos } from '#platform/native.ts'
import { listen } from '#shared/events.ts'
import { dispatchBack } from '../layers/back.ts'
import { EdgeDrag } from './edgeDrag.ts'

const edgeZone = 24
const touchSlop = 10
const clickPauseMs = 500
const edgeBackEvent = 'tovra:edge-back'

const inEdgeZone = (x: number) => x >= 0 && x <= edgeZone

/** How the native shell tells of a swipe from the edge: by fields of the event itself. */
interface EdgeBackEvent extends Event {
  phase?: 'begin' | 'move' | 'end' | 'cancel'
  width?: number
  x?: number
  commit?: boolean
  vx?: number
}

/** Keeps touches that belong to the system's back gesture away from the page. */
class EdgeTouches {
  readonly #starts = new Map<number, { x: number; y: number }>()
  #edgeTouch = false
  #moved = false
  readonly #pointers = new Set<number>()
  #edgePointer = false
  #noClickUntil = 0

  constructor(private readonly now: () => number) {}

  touchStart = (event: TouchEvent) => {
    const [touch] = event.touches
    // The counts are equal when no finger was down before, so state left by the last gesture is
    // dropped here. A finger that joins later gives 2 against 1 and leaves the first one's claim
    // as it was.
    if (event.touches.length === event.changedTouches.length) {
      this.#moved = false
      this.#noClickUntil = 0
      this.#starts.clear()
      this.#edgeTouch = event.touches.length === 1 && inEdgeZone(touch!.clientX)
      if (this.#edgeTouch) this.#starts.set(touch!.identifier, { x: touch!.clientX, y: touch!.clientY })
    }
    if (this.#edgeTouch) event.stopPropagation()
  }

  touchMove = (event: TouchEvent) => {
    if (!this.#edgeTouch) return
    event.stopPropagation()
    for (const { identifier, clientX, clientY } of event.changedTouches) {
      const start = this.#starts.get(identifier)
      // Measured from where the finger began: exactly 10 px still counts as a tap. Coming back to
      // the start doesn't undo a move.
      if (start && Math.hypot(clientX - start.x, clientY - start.y) > touchSlop) this.#moved = true
    }
  }

  touchEnd = (event: TouchEvent) => {
    if (!this.#edgeTouch) return
    event.stopPropagation()
    for (const { identifier } of event.changedTouches) this.#starts.delete(identifier)
    // Set before the click that may follow: a touch that ends at 1000 ms has clicks swallowed
    // until 1500. One that never left the slop keeps its click.
    if (this.#moved) this.#noClickUntil = this.now() + clickPauseMs
    if (event.touches.length === 0) this.#edgeTouch = false
  }

  pointer = (event: PointerEvent) => {
    if (event.pointerType !== 'touch') return
    if (event.type === 'pointerdown') {
      // The first pointer decides for those that join it, just as with touches.
      if (!this.#pointers.size) {
        this.#noClickUntil = 0
        this.#edgePointer = inEdgeZone(event.clientX)
      }
      this.#pointers.add(event.pointerId)
    }
    // Stopped before the bookkeeping below, or the last pointerup of a claimed gesture would reach
    // the page without its pointerdown.
    if (this.#edgePointer) event.stopPropagation()
    if (event.type === 'pointerup' || event.type === 'pointercancel') this.#pointers.delete(event.pointerId)
    if (!this.#pointers.size) this.#edgePointer = false
  }

  click = (event: MouseEvent) => {
    // A detail of 0 marks a click from the keyboard or from click(), which no swipe has caused.
    if (event.detail === 0 || this.now() >= this.#noClickUntil) return
    event.preventDefault()
    event.stopPropagation()
  }

  reset = () => {
    this.#starts.clear()
    this.#pointers.clear()
    this.#edgeTouch = this.#edgePointer = this.#moved = false
    this.#noClickUntil = 0
  }
}

/** Follows the back gesture that the iOS shell recognises; the answer ends it. */
export function bridgeEdgeGestures(now = Date.now) {
  const ended = new AbortController()
  const { signal } = ended
  // These listeners never call preventDefault, so they can be passive; the click listener can't,
  // as it cancels.
  const ahead = { capture: true, passive: true, signal }
  const touches = new EdgeTouches(now)
  window.addEventListener('touchstart', touches.touchStart, ahead)
  window.addEventListener('touchmove', touches.touchMove, ahead)
  window.addEventListener('touchend', touches.touchEnd, ahead)
  window.addEventListener('touchcancel', touches.touchEnd, ahead)
  for (const name of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(name, touches.pointer, ahead)
  }
  window.addEventListener('click', touches.click, { capture: true, signal })
  // The ends of touches may not arrive once the window has lost focus, and a pointer still in the
  // set would keep the next from counting as the first.
  window.addEventListener('blur', touches.reset, { signal })

  const drag = new EdgeDrag()
  const onEdgeBack = ({ phase, width, x, commit, vx }: EdgeBackEvent) => {
    if (phase === 'begin') drag.begin(width || window.innerWidth)
    if (phase === 'move') drag.move(x || 0)
    if (phase === 'end') drag.end(commit === true, vx || 0)
    if (phase === 'cancel') drag.cancel()
  }
  window.addEventListener(edgeBackEvent, onEdgeBack, { signal })
  const unlisten = listen('tovra:native-back', dispatchBack)
  return () => {
    ended.abort()
    unlisten()
    drag.cancel()
  }
}

export const installIosEdgeGestureBridge = () => (isIos ? bridgeEdgeGestures() : () => {})
