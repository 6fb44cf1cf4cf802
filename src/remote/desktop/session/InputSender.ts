/*
 * Puts inputs on the control channel with consecutive numbers and remembers which keys and buttons
 * are down. Moves without a pressed button are thinned out to one per 16 ms, and any other input
 * first pushes out the waiting move, so a click lands where the pointer was last. A release is the
 * exception and discards that move.
 */
import type { Clock } from '#platform/clock.ts'
import type { RemoteControlRequest } from '../protocol/controlChannel.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'

const hoverStepMs = 16
const mostWaitingBytes = 128 * 1024

interface Sending {
  stopwatch: Clock
  /** Numbers the inputs of all connections. */
  numbers: { lastSeq: number }
  /** So much waits in the channel that whatever is done now would happen much later. */
  congested: () => void
}

/** Sends each input once and in its order; only of a pointer that merely passes, the newest place is enough. */
export class InputSender {
  readonly #keys = new Set<string>()
  readonly #buttons = new Set<number>()
  /**
   * The newest move not yet sent; a later one simply overwrites it.
   */
  #hover: RemoteInput | undefined
  #hoveredAt = Number.NEGATIVE_INFINITY
  #stopWaiting: (() => void) | undefined

  constructor(
    private readonly channel: RTCDataChannel,
    private readonly sending: Sending,
  ) {}

  get holdsNothing() {
    return !this.#keys.size && !this.#buttons.size
  }

  send(input: RemoteInput): boolean {
    if (input.type === 'release') this.dropHover()
    // With a button down, each move is part of a drag and is sent without thinning.
    if (input.type !== 'pointer' || input.phase !== 'move' || this.#buttons.size)
      return this.#sendHover() && this.#send(input)
    this.#hover = input
    // The timer already running will pick up the new place when it fires.
    if (this.#stopWaiting) return true
    const { stopwatch } = this.sending
    // Last sent at 100 and now 110 leaves 100 + 16 - 110 = 6 ms to wait.
    const wait = this.#hoveredAt + hoverStepMs - stopwatch.now()
    if (wait > 0) this.#stopWaiting = stopwatch.after(wait, () => this.#sendHover())
    else this.#sendHover()
    return true
  }

  dropHover() {
    this.#stopWaiting?.()
    this.#stopWaiting = undefined
    this.#hover = undefined
  }

  /** The last word on a connection: lets go of everything. */
  end() {
    this.dropHover()
    // Goes straight to #post, so a congested channel does not hold back the release.
    if (this.channel.readyState === 'open') this.#post({ type: 'release' })
  }

  #sendHover() {
    const hover = this.#hover
    // Clears the timer and the place before sending, so the same move cannot go out twice.
    this.dropHover()
    if (!hover) return true
    this.#hoveredAt = this.sending.stopwatch.now()
    return this.#send(hover)
  }

  #send(input: RemoteInput) {
    if (this.channel.readyState !== 'open') return false
    if (this.channel.bufferedAmount <= mostWaitingBytes) return this.#post(input)
    this.sending.congested()
    return false
  }

  #post(input: RemoteInput) {
    const { numbers } = this.sending
    const message: RemoteControlRequest = { type: 'input', seq: numbers.lastSeq + 1, input }
    try {
      this.channel.send(JSON.stringify(message))
    } catch {
      return false
    }
    // Counts up only after send() did not throw, so a failed input leaves no gap in the numbers
    // and does not change what is held.
    numbers.lastSeq++
    this.#noteHeld(input)
    return true
  }

  #noteHeld(input: RemoteInput) {
    if (input.type === 'key') {
      if (input.down) this.#keys.add(input.code)
      else this.#keys.delete(input.code)
    } else if (input.type === 'pointer') {
      // A pointer input without a button counts as button 0, for pressing and letting go alike.
      const { phase, button = 0 } = input
      if (phase === 'down') this.#buttons.add(button)
      if (phase === 'up') this.#buttons.delete(button)
    } else if (input.type === 'release') {
      this.#keys.clear()
      this.#buttons.clear()
    }
  }
}
