import { type Clock, systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'

/** So far up the finger drops the recording. */
export const holdCancelSlidePx = 80
const holdMinMs = 1000
const holdLevelBars = 24
const tickMs = 100

export interface HoldView {
  /** "pressing" until the recorder has begun. */
  phase: 'idle' | 'pressing' | 'holding'
  inCancelZone: boolean
  /** Since the recording began. */
  elapsed: number
  /** How loud it was at the last ticks, 0 to 255. */
  levels: readonly number[]
  /** Where the finger came down. */
  pressY: number
}

interface HoldActions {
  onStart: () => void
  onSend: () => void
  onCancel: () => void
  /** Something else took the finger away: the recording ends and isn't sent. */
  onInterrupt: () => void
  onTooShort: () => void
  /** The recorder never began: the phone may have asked first whether it may listen. */
  onUnheard: () => void
  onZone: () => void
}

/** A finger's id, or the key that is held. */
type Input = number | string

/** "side": the recorder ended by itself. */
export type HoldEnd = 'release' | 'interrupt' | 'escape' | 'max' | 'side'

const silence: readonly number[] = Array.from({ length: holdLevelBars }, () => 0)

/** Follows one press of the talk bar from the finger that comes down to what becomes of the recording. */
export class HoldToTalk extends Store<HoldView> {
  level = 0
  maxMs = Number.POSITIVE_INFINITY
  #actions: HoldActions | undefined
  #input: Input | undefined
  #pressedAt = 0
  #recordingSince = 0
  /** The finger has left before the recorder began: it must not go on alone. */
  #cancelsStart = false
  #stopTicks = () => {}

  constructor(private readonly clock: Clock = systemClock) {
    super({ phase: 'idle', inCancelZone: false, elapsed: 0, levels: silence, pressY: 0 })
  }

  /** Says who records; the answer interrupts a press that is still going on. */
  attach(actions: HoldActions) {
    this.#actions = actions
    return () => {
      this.end('interrupt')
      this.#actions = undefined
    }
  }

  press(input: Input, pressY: number) {
    if (this.snapshot().phase !== 'idle') return
    this.#input = input
    this.#cancelsStart = false
    this.#pressedAt = this.clock.now()
    this.change({ phase: 'pressing', inCancelZone: false, elapsed: 0, levels: silence, pressY })
    this.#actions?.onStart()
  }

  isHeldBy = (input: Input) => this.snapshot().phase !== 'idle' && this.#input === input

  move(input: Input, y: number) {
    if (!this.isHeldBy(input)) return
    const { inCancelZone: before, pressY } = this.snapshot()
    const inCancelZone = pressY - y > holdCancelSlidePx
    this.change({ inCancelZone })
    if (inCancelZone !== before) this.#actions?.onZone()
  }

  /** Hears from the recorder whether it runs. */
  recording(isRecording: boolean) {
    const { phase } = this.snapshot()
    if (!isRecording) {
      if (phase === 'holding') this.end('side')
    } else if (phase === 'pressing') {
      this.#recordingSince = this.clock.now()
      this.#stopTicks = this.clock.every(tickMs, () => this.#tick())
      this.change({ phase: 'holding' })
    } else if (phase === 'idle' && this.#cancelsStart) {
      this.#cancelsStart = false
      this.#actions?.onCancel()
    }
  }

  /** Hears that the recorder can't begin. */
  failed() {
    if (this.snapshot().phase === 'pressing') this.end('side')
  }

  end(reason: HoldEnd) {
    const { phase, inCancelZone } = this.snapshot()
    if (phase === 'idle') return
    this.#stopTicks()
    this.#input = undefined
    this.change({ phase: 'idle', inCancelZone: false })
    const actions = this.#actions
    if (reason === 'side' || !actions) return
    if (phase === 'pressing') {
      this.#cancelsStart = true
      actions.onCancel()
      if (reason === 'release' && this.clock.now() - this.#pressedAt < holdMinMs) actions.onTooShort()
      else if (reason !== 'escape' && !inCancelZone) actions.onUnheard()
    } else if (reason === 'interrupt') {
      actions.onInterrupt()
    } else if (reason === 'max') {
      actions.onSend()
    } else if (reason === 'escape' || inCancelZone) {
      actions.onCancel()
    } else if (this.clock.now() - this.#recordingSince < holdMinMs) {
      actions.onCancel()
      actions.onTooShort()
    } else {
      actions.onSend()
    }
  }

  #tick() {
    const elapsed = this.clock.now() - this.#recordingSince
    this.change({ elapsed, levels: [...this.snapshot().levels.slice(1), this.level] })
    if (elapsed >= this.maxMs) this.end('max')
  }
}
