/*
 * Plays the service's side of a spoken interpretation without understanding any speech. Sound
 * enters through hear, an Ear tells when somebody begins or stops speaking, and sentences from the
 * phrasebook are given out as if they had been heard. Each finished sentence joins a chain of
 * translations, which sends captions and, in s2s mode, speech over the line. The order is listen,
 * then hear as often as needed, then finish; end or fail closes the session.
 */
import type { Account } from '../../core/account.ts'
import type { Clock } from '../../core/clock.ts'
import { ShapeError } from '../../core/shape.ts'
import { Ear, frameBytes } from '../calls/Ear.ts'
import { soundOf } from '../calls/sound.ts'
import { pitchOf } from '../calls/voices.ts'
import { type Pair, sentence } from './phrasebook.ts'
import type { InterpretationService } from './state.ts'

const rate = 16_000
/**
 * 16,000 samples a second of 2 bytes each make 32 bytes a millisecond. The longest frame is
 * therefore 200 ms of sound, and the head start half a second.
 */
const bytesPerMs = 32
const longestFrame = 6400
const headStart = 16_000
/** A sentence takes so long, and is understood in so many steps. */
const sentenceMs = 3200
/**
 * With 3200 ms to a sentence, one step is 800 ms of sound.
 */
const steps = 4
const translateMs = 300
const pieceBytes = 100 * bytesPerMs

export interface Setup extends Pair {
  mode: 's2s' | 's2t'
  speakerId?: string
}

interface Sentence {
  text: string
  translation: string
}

interface Line {
  say(message: object): void
  play(sound: Buffer): void
  hangUp(): void
  cut(): void
}

/** One session from the service's side: it listens, writes down, translates and speaks. */
export class Interpretation {
  readonly said: string[] = []
  readonly understood: string[] = []
  spokenMs = 0
  credits: number | undefined
  isOver = false
  readonly #ear = new Ear((on) => this.#notice(on))
  /**
   * Bytes at the end of the last frame that didn't fill a whole frame for the ear.
   */
  #rest = Buffer.alloc(0)
  #heardBytes = 0
  #listensSince: number | undefined
  #hasEnded = false
  #current: (Sentence & { since: number; step: number }) | undefined
  #sentences = 0
  /** Sentences are translated one after the other. */
  #translating = Promise.resolve()

  constructor(
    readonly account: Account,
    readonly setup: Setup,
    private readonly service: InterpretationService,
    readonly line: Line,
    private readonly clock: Clock,
  ) {}

  get microphone() {
    // Counts the sound received, not the time passed: 48,000 bytes are 1.5 seconds.
    return { ...this.#ear.measured, seconds: Math.round(this.#heardBytes / bytesPerMs) / 1000 }
  }

  get isListening() {
    return this.#listensSince !== undefined && !this.#hasEnded && !this.isOver
  }

  listen() {
    // Sound is held against performance.now and not against the clock that times the translations.
    this.#listensSince = performance.now()
    this.line.say({ t: 'ready' })
  }

  hear(pcm: Buffer) {
    if (this.#listensSince === undefined) throw new ShapeError('sound came before ready')
    if (this.#hasEnded) throw new ShapeError('sound came after end')
    // An odd number of bytes can't be whole 16-bit samples.
    if (pcm.length === 0 || pcm.length % 2 || pcm.length > longestFrame)
      throw new ShapeError(`a frame has ${pcm.length} bytes`)
    this.#heardBytes += pcm.length
    // One second after ready, 32 × 1000 + 16,000 = 48,000 bytes may have come in all.
    const allowed = bytesPerMs * (performance.now() - this.#listensSince) + headStart
    if (this.#heardBytes > allowed) throw new ShapeError('sound came faster than anybody speaks')
    const sound = Buffer.concat([this.#rest, pcm])
    const whole = sound.length - (sound.length % frameBytes)
    for (let at = 0; at < whole; at += frameBytes) this.#ear.hear(sound.subarray(at, at + frameBytes))
    this.#rest = sound.subarray(whole)
    this.#follow()
  }

  /** Somebody begins or stops speaking. Nobody here understands them, so they are given words. */
  #notice(on: boolean) {
    if (!this.service.playsAlong) return
    if (on) this.#begin()
    else this.#conclude()
  }

  #begin() {
    // Progress is counted in bytes from here, so silence before the sentence doesn't advance it.
    // The counter moves on with each sentence begun.
    this.#current = { ...sentence(this.setup, this.#sentences++), since: this.#heardBytes, step: 0 }
  }

  /** Understands a little more with each part of the sentence that has been heard. */
  #follow() {
    const current = this.#current
    if (!current) return
    // After 1700 ms of sound this is floor(2.125) = 2, and a sentence of 10 characters shows its
    // first 5.
    const step = Math.floor(((this.#heardBytes - current.since) / bytesPerMs / sentenceMs) * steps)
    if (step >= steps) {
      this.#conclude()
      // Somebody who speaks on without a pause gets a new sentence every time one is full.
      if (this.#ear.isHearing) this.#begin()
    } else if (step > current.step) {
      current.step = step
      // Spreading splits by code point, so a caption never ends in half a surrogate pair.
      const characters = [...current.text]
      const text = characters.slice(0, Math.ceil((characters.length * step) / steps)).join('')
      this.line.say({ t: 'subtitle', event: 651, text })
    }
  }

  #conclude() {
    const current = this.#current
    // Cleared first, so that a second call finds nothing and no sentence is understood twice.
    this.#current = undefined
    if (current) this.understand(current)
  }

  /** A whole sentence, which is translated when those before it are. */
  understand({ text, translation }: Sentence) {
    this.understood.push(text)
    this.line.say({ t: 'subtitle', event: 650, text: '' })
    this.line.say({ t: 'subtitle', event: 652, text })
    // Captions of the original go out at once, but the translation waits for those before it,
    // which keeps them in order.
    this.#translating = this.#translating.then(() => this.#translate(translation))
  }

  async #translate(translation: string) {
    await this.clock.wait(translateMs)
    // The session may have ended during the wait; nothing more may be sent then.
    if (this.isOver) return
    const half = translation.slice(0, Math.ceil(translation.length / 2))
    this.line.say({ t: 'subtitle', event: 653, text: half })
    await this.clock.wait(translateMs)
    if (this.isOver) return
    this.line.say({ t: 'subtitle', event: 655, text: translation })
    this.said.push(translation)
    if (this.setup.mode === 's2s' && !this.service.isMute) this.#speak(translation)
  }

  #speak(text: string) {
    // A word is as long as a Chinese character.
    const syllables = text.replace(/[\p{Script=Latin}'’-]+ ?/gu, (word) => word[0]!)
    const samples = soundOf(syllables, pitchOf(this.setup.speakerId ?? ''), 1, rate)
    const sound = Buffer.alloc(samples.length * 2)
    samples.forEach((sample, i) => void sound.writeInt16LE(Math.round(sample * 32_767), i * 2))
    // Sent in pieces of 3200 bytes, 100 ms each; the last may be shorter.
    for (let at = 0; at < sound.length; at += pieceBytes) this.line.play(sound.subarray(at, at + pieceBytes))
    this.spokenMs += sound.length / bytesPerMs
  }

  /** The speaker has finished: what is still being translated comes, then the bill. */
  finish() {
    if (this.#listensSince === undefined || this.#hasEnded) throw new ShapeError('end came out of turn')
    this.#hasEnded = true
    // Must come before the chain is read below, so that a sentence still open is translated before
    // the session ends.
    this.#conclude()
    void this.#translating.then(() => this.end(this.understood.length > 0 ? 'ended' : 'cancelled'))
  }

  end(how: 'ended' | 'cancelled' | 'usage_unconfirmed') {
    // Only the first end counts, so the account is charged at most once.
    if (this.isOver) return
    this.isOver = true
    if (how === 'ended') {
      // Begun minutes count in full: 61 seconds of sound are billed as 2 minutes. The other ways
      // to end cost nothing.
      this.credits = Math.ceil(this.#heardBytes / bytesPerMs / 60_000) * this.service.creditsPerMinute
      this.account.credits -= this.credits
    }
    this.line.say({ t: how, ...(how === 'ended' && { credits: this.credits }) })
    this.line.hangUp()
  }

  fail(error: { code: string; message?: string; credits?: number }) {
    // Translations still waiting see this and fall silent, and a later end does nothing. The
    // credits in the error are only passed on, not charged.
    this.isOver = true
    this.line.say({ t: 'error', ...error })
    this.line.hangUp()
  }
}
