/*
 * Schedules incoming samples on a LivePlayer and notes when each chunk sounds and how loud it
 * gets, so that level() can look up the present moment. Times are seconds of the AudioContext,
 * whose currentTime drives the gap check as well. Louder playback goes through a wave shaper on
 * the way to the destination, while the record bus receives the samples unshaped.
 */
import { LivePlayer } from '#media/audio/live/LivePlayer.ts'
import type { AudioEvent } from '#media/audio/microphone/watchAudioGraph.ts'
import { callSampleRate, type Playback } from './Playback.ts'
import { peakOf, SoundLevels } from './SoundLevels.ts'
import { softClip, softClipCurve } from './softClip.ts'

interface Options {
  /** Makes up for a phone's quiet loudspeaker. */
  isLouder: boolean
  tell: AudioEvent
  onIdle: () => void
  /** Takes the voice as it came, while the call is recorded. */
  recordBus: () => AudioNode | undefined
}

/** Plays the far end through the page's own audio graph. */
export class PagePlayback implements Playback {
  readonly #player: LivePlayer
  readonly #levels = new SoundLevels()
  readonly #speaker: AudioNode
  #gapToldAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly context: AudioContext,
    private readonly options: Options,
  ) {
    this.#player = new LivePlayer(context, { sampleRate: callSampleRate })
    this.#player.onIdle = options.onIdle
    this.#speaker = context.destination
    if (options.isLouder) {
      this.#speaker = new WaveShaperNode(context, { curve: softClipCurve() })
      this.#speaker.connect(context.destination)
    }
  }

  play(samples: Float32Array<ArrayBuffer>) {
    const { isLouder, recordBus } = this.options
    const now = this.context.currentTime
    // Comes before this chunk is scheduled, while scheduledEnd still tells where the earlier sound
    // ran out.
    if (isLouder) this.#tellGap(now)
    const bus = recordBus()
    const heard = this.#player.play(samples, this.#speaker, ...(bus ? [bus] : []))
    const peak = peakOf(samples)
    this.#levels.add({ ...heard, peak: isLouder ? softClip(peak) : peak }, now)
  }

  #tellGap(now: number) {
    const { scheduledEnd } = this.#player
    const late = now - scheduledEnd
    // At most one report a second; the first passes because #gapToldAt starts at minus infinity. A
    // chunk 0.25 s late is told as 250.
    if (scheduledEnd === 0 || late <= 0.001 || now - this.#gapToldAt < 1) return
    this.#gapToldAt = now
    this.options.tell('playback.gapMs', Math.round(late * 1000))
  }

  flush() {
    const wasPlaying = this.isPlaying()
    this.#player.flush()
    this.#levels.clear()
    if (wasPlaying) this.options.onIdle()
  }

  isPlaying = () => this.#player.isPlaying

  level = () => this.#levels.at(this.context.currentTime)

  close = () => this.#player.flush()
}
