import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'

const firstHoldMs = 360
const nextHoldMs = 680
const addedMs = 1200

/** What the rail offers at its top: nothing, soon a load, one under way, or no more to load. */
type RailEdge = 'idle' | 'arming' | 'loading' | 'done'

interface RailView {
  /** The tick under the finger; -1 without one. */
  tick: number
  edge: RailEdge
  /** So many earlier turns have just come in. */
  added: number
  /** The turns that the rail goes on to show, so that none moves away from under the finger. */
  held?: readonly number[]
}

interface RailScene {
  /** The places of all turns that are known. */
  turns: readonly number[]
  hasEarlier: boolean
  loading: boolean
}

interface Parts {
  clock: Clock
  haptic: (phase: 'start' | 'tick' | 'end') => void
  loadEarlier: () => void
}

const idle: RailView = { tick: -1, edge: 'idle', added: 0, held: undefined }

/** A finger on the rail of turns: it chooses one, and loads earlier ones while it rests at the top. */
export class RailDrag extends Store<RailView> {
  #scene: RailScene = { turns: [], hasEarlier: false, loading: false }
  #isDragging = false
  #isAtTop = false
  #disarm = () => {}
  #forgetAdded = () => {}

  constructor(private readonly parts: Parts) {
    super(idle)
  }

  /** What the rail shows has changed. */
  update(scene: RailScene) {
    const before = this.#scene
    this.#scene = scene
    const known = new Set(before.turns)
    const added = before.turns.length > 0 ? scene.turns.filter((turn) => !known.has(turn)).length : 0
    if (!this.#isAtTop) return
    if (added > 0) this.#tellAdded(added)
    if (scene.loading) this.change({ edge: 'loading' })
    else this.#arm(nextHoldMs)
  }

  start() {
    this.#isDragging = true
    this.change({ held: this.#scene.turns })
    this.parts.haptic('start')
  }

  /** `isAbove`: the finger has left the rail over its top. */
  move(tick: number, isAbove = false) {
    if (!this.#isDragging || tick < 0) return
    const { tick: before } = this.snapshot()
    if (before >= 0 && before !== tick) this.parts.haptic('tick')
    this.change({ tick })
    const isAtTop = tick === 0 || isAbove
    if (isAtTop === this.#isAtTop) return
    this.#isAtTop = isAtTop && this.#scene.hasEarlier
    if (this.#isAtTop) return this.#arm(firstHoldMs)
    this.#disarm()
    this.change({ edge: 'idle' })
  }

  /** The tick that was chosen; -1 without one. */
  end() {
    const { tick } = this.snapshot()
    if (this.#isDragging) this.parts.haptic('end')
    this.cancel()
    return tick
  }

  cancel = () => {
    this.#isDragging = false
    this.#isAtTop = false
    this.#disarm()
    this.#forgetAdded()
    this.change(idle)
  }

  #arm(ms: number) {
    const { clock, haptic, loadEarlier } = this.parts
    this.#disarm()
    if (!this.#scene.hasEarlier) return this.change({ edge: 'done' })
    if (this.#scene.loading) return this.change({ edge: 'loading' })
    this.change({ edge: 'arming' })
    this.#disarm = clock.after(ms, () => {
      haptic('tick')
      this.change({ edge: 'loading' })
      loadEarlier()
    })
  }

  #tellAdded(added: number) {
    this.parts.haptic('tick')
    this.#forgetAdded()
    this.change({ added, tick: 0, held: this.#scene.turns })
    this.#forgetAdded = this.parts.clock.after(addedMs, () => this.change({ added: 0 }))
  }
}
