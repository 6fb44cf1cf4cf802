import type { Clock } from '../../core/clock.ts'
import { encodeSound, type SoundFormat, soundOf, soundRate } from './sound.ts'

const pieceMs = 100
/** So much sound is ahead of the ear, as a careful service has it. */
const leadMs = 300
/** How long the service believes that the phone still plays what it has. */
const drainMs = 1500

type Send = (message: { t: string } & Record<string, unknown>) => void

export interface Words {
  text: string
  /** The task whose result this is. */
  task?: number | undefined
  spoken?: (() => void) | undefined
}

/** Speaks one thing after the other, at the pace of speech. */
export class Mouth {
  format: SoundFormat = 's16'
  /** How many pieces of sound were sent. */
  pieces = 0
  readonly said: string[] = []
  readonly #waiting: Words[] = []
  #turn = 0
  /** Changes when somebody interrupts. */
  #breath = 0
  #isBusy = false
  #drained: (() => void) | undefined

  constructor(
    private readonly send: Send,
    private readonly pitch: number,
    private readonly clock: Clock,
  ) {}

  get isSpeaking() {
    return this.#isBusy
  }

  say(words: Words) {
    this.#waiting.push(words)
    if (!this.#isBusy) void this.#speak()
  }

  /** Somebody talks over it: what is being said ends here, what waits is said later. */
  interrupt() {
    this.#breath++
    this.#drained?.()
  }

  silence() {
    this.#waiting.length = 0
    this.interrupt()
  }

  /** The phone has played everything. */
  playedAll() {
    this.#drained?.()
  }

  async #speak() {
    this.#isBusy = true
    for (let words = this.#waiting.shift(); words; words = this.#waiting.shift()) {
      const breath = this.#breath
      const { text, task, spoken } = words
      if (task !== undefined) this.send({ t: 'resultSpeaking', task })
      this.send({ t: 'speaking', on: true })
      this.said.push('')
      const turnId = `peer-${++this.#turn}`
      const startedAt = performance.now()
      let soundMs = 0
      for (const phrase of phrasesOf(text)) {
        if (this.#breath !== breath) break
        this.said[this.said.length - 1] += phrase
        this.send({ t: 'said', text: phrase, turnId })
        const sound = soundOf(phrase, this.pitch, this.clock.speed)
        const pieceLength = (soundRate * pieceMs) / 1000
        for (let at = 0; at < sound.length && this.#breath === breath; at += pieceLength) {
          const piece = sound.subarray(at, at + pieceLength)
          this.send({ t: 'audio', d: encodeSound(piece, this.format), fmt: this.format })
          this.pieces++
          soundMs += (piece.length / soundRate) * 1000
          await rest(startedAt + soundMs - leadMs - performance.now())
        }
      }
      if (this.#breath === breath) await this.#drain(startedAt + soundMs - performance.now())
      this.send({ t: 'speaking', on: false })
      if (this.#breath === breath) spoken?.()
    }
    this.#isBusy = false
  }

  /** Waits until the phone has played it all; one that never says so isn't waited for. */
  #drain(playingMs: number) {
    return new Promise<void>((resolve) => {
      const timer = setTimeout(() => this.#drained?.(), Math.max(0, playingMs) + drainMs)
      this.#drained = () => {
        clearTimeout(timer)
        this.#drained = undefined
        resolve()
      }
    })
  }
}

/** Sound keeps its own time, however fast the sandbox's clock goes. */
const rest = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, Math.max(0, ms)))

const phrasesOf = (text: string) =>
  text.match(/[^，。！？；、,.!?;]+[，。！？；、,.!?;]*\s*|^[^\p{L}]+$/gu) ?? []
