import { setTimeout } from 'node:timers/promises'
import { count, flag, number, object, oneOf, record, ShapeError } from '../../../core/shape.ts'
import type { Line } from '../peer/Line.ts'
import type { SoundTrack } from '../peer/SoundTrack.ts'
import { type Input, input } from './inputs.ts'

const messages = {
  input: object({ type: oneOf('input'), seq: count, input }),
  ping: object({ type: oneOf('ping'), sentAt: number }),
  'system-audio': object({ type: oneOf('system-audio'), enabled: flag }),
}

/**
 * At its opening a channel may hand over messages out of turn: the first of them come last. After so many pauses they are
 * all there. A single long one could end before them on a busy machine, where timers go first.
 */
const openingPauses = 10
const pauseMs = 10

interface Listener {
  apply(input: Input): void
  /** The phone said something that the computer doesn't know. */
  fault(what: string): void
}

/** What a phone says while it works on a computer, and what it is told. */
export class ControlChannel {
  sound: 'muted' | 'playing' | 'unavailable' = 'unavailable'
  /** The last input that was carried out. */
  #applied: number | undefined
  #first: ReturnType<typeof messages.input>[] | undefined = []

  constructor(
    private readonly line: Line,
    private readonly track: SoundTrack | undefined,
    private readonly listener: Listener,
  ) {
    const { channel } = line
    if (channel.label !== 'tovra-remote-control') listener.fault(`unknown data channel ${channel.label}`)
    channel.addEventListener('message', ({ data }) => this.#noting(() => this.#hear(data)))
    void this.#open()
    if (track) this.#tellSound('muted')
  }

  async #open() {
    for (let pause = 0; pause < openingPauses; pause++) await setTimeout(pauseMs)
    const first = this.#first ?? []
    this.#first = undefined
    for (const message of first.sort((one, other) => one.seq - other.seq))
      this.#noting(() => this.#apply(message))
  }

  /** Takes no more input, for this reason. */
  refuse(message: string) {
    this.line.say({ type: 'error', message })
  }

  #noting(action: () => void) {
    try {
      action()
    } catch (error) {
      this.listener.fault((error as Error).message)
    }
  }

  #hear(data: unknown) {
    const given = record(typeof data === 'string' && JSON.parse(data), 'message')
    const type = oneOf('input', 'ping', 'system-audio')(given.type, 'message.type')
    if (type === 'input') {
      const message = messages[type](given, 'message')
      if (this.#first) this.#first.push(message)
      else this.#apply(message)
    } else if (type === 'ping') {
      const { sentAt } = messages[type](given, 'message')
      this.line.say({ type: 'pong', sentAt, ...(this.#applied && { appliedInputSeq: this.#applied }) })
    } else this.#setSound(messages[type](given, 'message').enabled)
  }

  #apply({ seq, input }: ReturnType<typeof messages.input>) {
    const next = this.#applied ? this.#applied + 1 : Math.max(1, seq)
    if (seq !== next) throw new ShapeError(`input ${next} comes next, not ${seq}`)
    this.#applied = seq
    this.listener.apply(input)
  }

  #setSound(isOn: boolean) {
    if (!this.track) return this.#tellSound('unavailable')
    if (!isOn) {
      this.track.silence()
      return this.#tellSound('muted')
    }
    this.line.say({ type: 'system-audio', state: 'starting' })
    this.track.play()
    this.#tellSound('playing')
  }

  #tellSound(state: typeof this.sound) {
    this.sound = state
    this.line.say({ type: 'system-audio', state })
  }
}
