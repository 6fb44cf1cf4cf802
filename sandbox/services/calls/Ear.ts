import { ShapeError } from '../../core/shape.ts'

const rate = 16_000
/** 20 ms of sound. */
export const frameBytes = 640
const loud = 0.015
/** Shorter sounds, such as the beeps of a browser without a microphone, are nobody's words. */
const shortestWordsMs = 240
const pauseMs = 500

/** Measures what the phone's microphone hears, and tells when somebody begins and stops speaking. */
export class Ear {
  #frames = 0
  #loudest = 0
  #loudMs = 0
  #crossings = 0
  #soundMs = 0
  #silenceMs = 0
  #isDrained = false
  isHearing = false

  constructor(private readonly onSpeech: (on: boolean) => void) {}

  hear(frame: Buffer) {
    if (this.#isDrained) throw new ShapeError('audio came after the microphone’s last, shorter frame')
    this.#isDrained = frame.length < frameBytes
    const samples = frame.length / 2
    let energy = 0
    let crossings = 0
    let before = 0
    for (let i = 0; i < samples; i++) {
      const sample = frame.readInt16LE(i * 2) / 32_768
      energy += sample * sample
      if (sample >= 0 !== before >= 0) crossings++
      before = sample
    }
    const loudness = Math.sqrt(energy / samples)
    this.#frames++
    this.#loudest = Math.max(this.#loudest, loudness)
    if (loudness >= loud) this.#crossings += crossings
    this.#follow(loudness >= loud, (samples / rate) * 1000)
  }

  #follow(isLoud: boolean, ms: number) {
    if (isLoud) {
      this.#loudMs += ms
      this.#soundMs += ms
      this.#silenceMs = 0
    } else {
      this.#silenceMs += ms
      if (this.#silenceMs >= (this.isHearing ? pauseMs : 100)) this.#soundMs = 0
    }
    const isSpoken = this.isHearing ? this.#silenceMs < pauseMs : this.#soundMs >= shortestWordsMs
    if (isSpoken === this.isHearing) return
    this.isHearing = isSpoken
    this.onSpeech(isSpoken)
  }

  /** The pitch, in hertz, is right for a single tone and a hint for anything else. */
  get measured() {
    return {
      frames: this.#frames,
      loudness: Number(this.#loudest.toFixed(3)),
      loudSeconds: Math.round(this.#loudMs) / 1000,
      pitch: this.#loudMs > 0 ? Math.round((this.#crossings / 2 / this.#loudMs) * 1000) : 0,
    }
  }
}
