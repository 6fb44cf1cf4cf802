import { LivePlayer } from '#media/audio/live/LivePlayer.ts'
import { type PcmFormat, pcmChunkDecoder } from '#media/audio/live/pcmDecoder.ts'
import { undisturbed } from '#media/audio/microphone/undisturbed.ts'
import { type AudioEvent, watchAudioGraph } from '#media/audio/microphone/watchAudioGraph.ts'
import { monotonicClock } from '#platform/clock.ts'
import { RecordingMix } from './mix/RecordingMix.ts'
import { latencyOf, NativePlayback } from './playback/NativePlayback.ts'
import { PagePlayback } from './playback/PagePlayback.ts'
import { type CallAudioOutput, callSampleRate, type Playback } from './playback/Playback.ts'
import type { CallSpool, RecordingResult } from './recording.ts'

interface CallAudioOptions {
  /** Where the recording goes; without it nothing is recorded. */
  spool?: CallSpool
  /** Makes up for a phone's quiet loudspeaker. */
  phonePlayback?: boolean
  onEvent?: AudioEvent
  /** The phone's own way to the loudspeaker, where it has one. */
  output?: CallAudioOutput
}

/** What one call sounds like: it plays the far end and records both sides. */
export class CallAudioEngine {
  readonly #context = new AudioContext({ sampleRate: callSampleRate })
  readonly #decoder = pcmChunkDecoder()
  readonly #playback: Playback
  readonly #mix: RecordingMix
  readonly #stopWatching: () => void
  #onIdle = () => {}
  #isClosed = false
  #lastInOrder = monotonicClock.now()

  constructor({ spool, phonePlayback = false, onEvent, output }: CallAudioOptions = {}) {
    const tell = undisturbed(onEvent)
    const context = this.#context
    this.#mix = new RecordingMix(context, spool, tell)
    const shared = { isLouder: phonePlayback, onIdle: () => this.#onIdle() }
    const recordBus = () => this.#mix.bus
    this.#playback = output
      ? new NativePlayback({ ...shared, output, clock: monotonicClock, mirror: this.#mirrorFor(output) })
      : new PagePlayback(context, { ...shared, tell, recordBus })
    this.#stopWatching = watchAudioGraph(context, this.#msStuck, 'call-record')
  }

  /** How long there has been something to hear while the graph was suspended. */
  #msStuck = () => {
    const now = monotonicClock.now()
    if (this.#context.state === 'running' || !this.playing()) this.#lastInOrder = now
    return now - this.#lastInOrder
  }

  /** What the phone's own output plays is recorded at the moment when it is heard. */
  #mirrorFor(output: CallAudioOutput) {
    const player = new LivePlayer(this.#context, {
      sampleRate: callSampleRate,
      leadSeconds: latencyOf(output) || 0.06,
    })
    return {
      play: (samples: Float32Array<ArrayBuffer>) => {
        if (this.#mix.bus) player.play(samples, this.#mix.bus)
      },
      flush: () => player.flush(),
    }
  }

  /** Plays a piece of the far end's voice behind those before it. */
  push(chunk: string, format?: PcmFormat) {
    if (this.#isClosed) return
    const samples = this.#decode(chunk, format)
    if (samples?.length) this.#playback.play(samples)
  }

  #decode(chunk: string, format?: PcmFormat) {
    try {
      return this.#decoder.decode(chunk, format)
    } catch {
      // A broken piece is left out.
      return undefined
    }
  }

  /** Silences the far end at once. */
  flush() {
    this.#decoder.reset()
    this.#playback.flush()
  }

  playing = () => this.#playback.isPlaying()

  /** The callback runs when everything has been heard, now and then more than once. */
  onIdle(callback: () => void) {
    this.#onIdle = callback
  }

  /** How loud the far end is right now, from 0 to 1. */
  outputLevel = () => this.#playback.level()

  /** Records the call with this microphone. */
  record = (microphone: MediaStream) => this.#mix.start(microphone)

  /** Records the call with the microphone of `recordNativeMic`. */
  recordNative = () => this.#mix.start()

  recordNativeMic = (samples: Float32Array, frameOffset: number, generation: number) =>
    this.#mix.hearNative(samples, frameOffset, generation)

  finishRecording = (): Promise<RecordingResult | undefined> => this.#mix.finish()

  /** Ends all sound. A recording has to be finished before. */
  close() {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#stopWatching()
    this.#onIdle = () => {}
    this.#mix.close()
    this.#playback.close()
    this.#context.close().catch(() => {})
  }
}
