import type { Clock } from '#platform/clock.ts'
import { queuedTooLong } from './failures.ts'
import { pcmBytesPerMs, pcmToWav } from './pcm.ts'

const longestAheadMs = 30_000
const longestHeld = 30_000 * pcmBytesPerMs
const longestKept = 600_000 * pcmBytesPerMs
const feedEveryMs = 500

export interface SpeechOutput {
  readonly remainingMs: number
  push(pcm: Uint8Array): void
  resume(): Promise<void>
  close(): void
}

/** The translation as sound. It plays as it comes, or once the speaker has let go, and can be heard again later. */
export class TranslatedSpeech {
  #receivedBytes = 0
  /** Nothing any more once it got too long. */
  #kept: Uint8Array<ArrayBuffer>[] | undefined = []
  #held: Uint8Array<ArrayBuffer>[] = []
  #heldBytes = 0
  /** How much of that had to wait for the speaker, which isn't too long. */
  #patientBytes = 0
  #cancelFeeding: (() => void) | undefined

  constructor(
    private readonly output: SpeechOutput,
    private readonly clock: Clock,
    private isHeldBack: boolean,
  ) {}

  get isSilent() {
    return this.#receivedBytes === 0
  }

  /** How long it goes on if nothing more comes. */
  get remainingMs() {
    return this.output.remainingMs + this.#heldBytes / pcmBytesPerMs
  }

  /** Resolves when the phone lets it be heard. */
  whenAudible = () => this.output.resume()

  hear(pcm: Uint8Array<ArrayBuffer>) {
    if (pcm.length === 0 || pcm.length % 2) throw new Error('Invalid PCM frame')
    this.#receivedBytes += pcm.length
    if (this.#receivedBytes > longestKept) this.#kept = undefined
    this.#kept?.push(pcm)
    this.#held.push(pcm)
    this.#heldBytes += pcm.length
    if (this.isHeldBack) this.#patientBytes = Math.min(this.#heldBytes, longestKept)
    this.#feed()
    if (this.#heldBytes - this.#patientBytes > longestHeld) throw queuedTooLong()
  }

  /** The speaker has finished: what was held back is heard now. */
  release() {
    this.isHeldBack = false
    this.#feed()
  }

  /** All of it in one piece. */
  clip(): Blob | undefined {
    return this.#kept && this.#kept.length > 0 ? pcmToWav(this.#kept, this.#receivedBytes) : undefined
  }

  close() {
    this.#cancelFeeding?.()
    this.#held = []
    this.#kept = undefined
    this.output.close()
  }

  /** The output takes only so much ahead; the rest follows while that plays. */
  #feed() {
    if (this.isHeldBack) return
    for (let next = this.#held[0]; next && this.output.remainingMs <= longestAheadMs; next = this.#held[0]) {
      this.output.push(next)
      this.#held.shift()
      this.#heldBytes -= next.length
      this.#patientBytes = Math.max(0, this.#patientBytes - next.length)
    }
    if (this.#held.length === 0 || this.#cancelFeeding) return
    this.#cancelFeeding = this.clock.after(feedEveryMs, () => {
      this.#cancelFeeding = undefined
      this.#feed()
    })
  }
}
