import { LivePlayer } from '#media/audio/live/LivePlayer.ts'
import { PcmDecoder } from '#media/audio/live/pcmDecoder.ts'
import { pcmSampleRate } from './pcm.ts'

/** Plays translations while they come in. */
export class PcmStreamPlayer {
  readonly #context = new AudioContext({ sampleRate: pcmSampleRate })
  readonly #player = new LivePlayer(this.#context, { sampleRate: pcmSampleRate, leadSeconds: 0.02 })
  readonly #decoder = new PcmDecoder('s16')

  constructor() {
    // Made within a tap, which is when a phone lets a page begin to sound.
    void this.resume().catch(() => {})
  }

  /** Resolves when it can be heard. */
  resume = () => this.#context.resume()

  get remainingMs() {
    return this.#player.remainingMs
  }

  push(pcm: Uint8Array) {
    this.#player.play(this.#decoder.decode(pcm), this.#context.destination)
  }

  close() {
    void this.#context.close().catch(() => {})
  }
}
