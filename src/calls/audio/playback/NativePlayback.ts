import { nextChunkStart } from '#media/audio/live/nextChunkStart.ts'
import type { Clock } from '#platform/clock.ts'
import { type CallAudioOutput, callSampleRate, type Playback } from './Playback.ts'
import { peakOf, SoundLevels } from './SoundLevels.ts'
import { softClip } from './softClip.ts'

interface Options {
  output: CallAudioOutput
  /** Makes up for a phone's quiet loudspeaker. */
  isLouder: boolean
  /** Never jumps. */
  clock: Clock
  onIdle: () => void
  /** Gets the same sound for the recording. */
  mirror: { play(samples: Float32Array<ArrayBuffer>): void; flush(): void }
}

/** How long the output may need beyond its latency. */
const idleMarginMs = 40
const shortestWaitMs = 30

export const latencyOf = ({ latencySeconds }: CallAudioOutput) => Math.min(0.5, Math.max(0, latencySeconds))

/** Hands the far end to the phone's own output, and reckons by the clock how far that has come. */
export class NativePlayback implements Playback {
  readonly #levels = new SoundLevels()
  /** When everything handed over has been heard, in the clock's milliseconds; 0 when nothing is on its way. */
  #pushedEnd = 0
  #disarm = () => {}

  constructor(private readonly options: Options) {}

  play(samples: Float32Array<ArrayBuffer>) {
    const { output, isLouder, clock, mirror } = this.options
    mirror.play(samples)
    const heard = isLouder ? samples.map(softClip) : samples
    const now = clock.now()
    const latency = latencyOf(output)
    const start =
      latency > 0
        ? nextChunkStart(now / 1000, this.#pushedEnd / 1000, latency) * 1000
        : Math.max(now, this.#pushedEnd)
    this.#pushedEnd = start + (samples.length / callSampleRate) * 1000
    this.#levels.add({ at: start / 1000, until: this.#pushedEnd / 1000, peak: peakOf(heard) }, now / 1000)
    output.push(heard)
    this.#awaitIdle()
  }

  #awaitIdle() {
    const { clock, onIdle } = this.options
    this.#disarm()
    const wait = Math.max(shortestWaitMs, this.#pushedEnd - clock.now() + idleMarginMs)
    this.#disarm = clock.after(wait, () => {
      if (this.isPlaying()) return this.#awaitIdle()
      this.#pushedEnd = 0
      onIdle()
    })
  }

  flush() {
    // The last sound may have ended without having been reported.
    const isIdleOwed = this.#pushedEnd > 0
    this.#forget()
    this.options.output.flush()
    if (isIdleOwed) this.options.onIdle()
  }

  isPlaying = () => this.options.clock.now() < this.#pushedEnd

  level = () => this.#levels.at(this.options.clock.now() / 1000)

  close() {
    this.#forget()
    this.options.output.close()
  }

  #forget() {
    this.#disarm()
    this.#pushedEnd = 0
    this.#levels.clear()
    this.options.mirror.flush()
  }
}
