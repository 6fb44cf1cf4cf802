/*
 * Joins the far end's voice and the near end, from a stream or from native frames, on one mono bus
 * and hands what the `rec-tap` worklet delivers to the spool piece by piece. With each piece the
 * clocks are read, so that lost time can be placed at a byte of the recording. `start` builds the
 * graph; `finish` takes a reading at the hang-up, drains the native microphone, then the tap, and
 * only then takes the graph apart and asks the spool for its result. `#isOver` keeps a start that
 * is still loading from building on after the end.
 */
import { tr } from '#i18n/locale.ts'
import type { AudioEvent } from '#media/audio/microphone/watchAudioGraph.ts'
import { callWorkletModule, loadWorklet } from '#media/audio/microphone/worklets.ts'
import { inTime, monotonicClock } from '#platform/clock.ts'
import { callSampleRate } from '../playback/Playback.ts'
import type { CallSpool, RecordingResult } from '../recording.ts'
import { LostTime } from './LostTime.ts'
import { NativeMicrophone } from './NativeMicrophone.ts'
import { stopReport } from './stopReport.ts'

/**
 * With both limits used up, a hang-up waits 1250 + 1000 = 2250 ms before the graph is taken apart.
 */
const microphoneEndMs = 1250
const flushMs = 1000

const warn = (text: string) => console.warn(`[call-record] ${text}`)

/** Mixes both sides of a call into its recording, and knows where that lacks something. */
export class RecordingMix {
  #bus: GainNode | undefined
  #microphone: MediaStreamAudioSourceNode | undefined
  #nativeMicrophone: NativeMicrophone | undefined
  #tap: AudioWorkletNode | undefined
  #starting: Promise<void> | undefined
  #finishing: Promise<RecordingResult | undefined> | undefined
  #isOver = false
  #bytes = 0
  #lastPieceAt: number | undefined
  #lastAppend: Promise<void> = Promise.resolve()
  #flushed = () => {}
  #stateChanges = 0
  readonly #lost = new LostTime(warn)

  constructor(
    private readonly context: AudioContext,
    private readonly spool: CallSpool | undefined,
    private readonly tell: AudioEvent,
  ) {}

  /** Where the far end's voice goes as well while the call is recorded. */
  get bus(): AudioNode | undefined {
    return this.#bus
  }

  /** Without a stream the near end comes from `hearNative`. A start that failed can be tried again. */
  start(stream?: MediaStream): Promise<void> {
    // Calls during a start share its promise, and later ones get the settled one. Clearing the
    // field on failure is what lets the next call run `#start` anew.
    this.#starting ??= this.#start(stream).catch((error) => {
      this.#starting = undefined
      throw error
    })
    return this.#starting
  }

  async #start(stream: MediaStream | undefined) {
    const { context, spool } = this
    if (this.#isOver) throw new Error(tr('录音已结束'))
    if (!spool) throw new Error(tr('这通电话没有录音线轴'))
    // `stopReport` counts 48000 bytes to the second, so another rate would shift every time it
    // gives.
    if (context.sampleRate !== callSampleRate)
      throw new Error(`${tr('录音采样率不是 24kHz：')}${context.sampleRate}`)
    try {
      const mono = { channelCount: 1, channelCountMode: 'explicit' } as const
      const bus = new GainNode(context, mono)
      this.#bus = bus
      if (stream) {
        this.#microphone = context.createMediaStreamSource(stream)
        this.#microphone.connect(bus)
      }
      await loadWorklet(context, callWorkletModule)
      // `finish` or `close` may have run during the load and already taken the nodes apart; what
      // was built now would stay connected.
      if (this.#isOver) return
      if (!stream) {
        this.#nativeMicrophone = new NativeMicrophone(context, this.tell)
        this.#nativeMicrophone.node.connect(bus)
      }
      const tap = new AudioWorkletNode(context, 'rec-tap', mono)
      this.#tap = tap
      context.addEventListener('statechange', this.#countChange)
      this.#lost.begin(this.#reading())
      tap.port.onmessage = ({ data }: MessageEvent<ArrayBuffer | { t: 'flushed' }>) => {
        if (data instanceof ArrayBuffer) this.#take(new Uint8Array(data), spool)
        else this.#flushed()
      }
      // A processor runs only while something listens; at volume 0 nobody hears it.
      bus
        .connect(tap)
        .connect(new GainNode(context, { gain: 0 }))
        .connect(context.destination)
      context.resume().catch(() => {
        if (!stream) this.tell('record.native.resumeFailed', 1)
      })
    } catch (error) {
      this.#takeApart()
      throw error
    }
  }

  hearNative(samples: Float32Array, frameOffset: number, generation: number) {
    if (!this.#isOver) this.#nativeMicrophone?.push(samples, frameOffset, generation)
  }

  /**
   * An arrow function in a field, so that adding and removing the listener name the same function.
   */
  #countChange = () => {
    this.#stateChanges++
  }

  #reading = () => ({
    wall: Date.now(),
    monotonic: monotonicClock.now(),
    audio: this.context.currentTime * 1000,
    isRunning: this.context.state === 'running',
    stateChanges: this.#stateChanges,
  })

  #take(piece: Uint8Array, spool: CallSpool) {
    // The bytes passed are those before this piece: with 12000 taken, a pause ahead of the second
    // piece is placed at 12000, not behind that piece.
    this.#lost.goOn(this.#reading(), this.#bytes)
    this.#lastPieceAt = monotonicClock.now()
    this.#bytes += piece.length
    // The spool tells by itself when it stops.
    this.#lastAppend = spool.append(piece).catch(() => {})
  }

  /** Ends the recording with everything that was said up to now; the answer is undefined when there is none. */
  finish(): Promise<RecordingResult | undefined> {
    this.#finishing ??= this.#finish()
    return this.#finishing
  }

  async #finish() {
    this.#isOver = true
    // Clocks, bytes and state are read before the first wait. Draining takes time and brings more
    // pieces, which would blur how things stood at the hang-up.
    const now = monotonicClock.now()
    const atBytes = this.#bytes
    const stepMs = this.#lost.hangUp(this.#reading(), atBytes)
    const contextState = this.context.state
    const isRunning = contextState === 'running'
    const sinceLastPieceMs = this.#lastPieceAt === undefined ? undefined : now - this.#lastPieceAt

    // The microphone comes first: its last frames must have passed through the bus before the tap
    // is asked to flush.
    const isMicrophoneWhole = await this.#endNativeMicrophone()
    const isTapWhole = await this.#flushTap(sinceLastPieceMs)
    this.#takeApart()
    // The step is handed over as a loss only if the graph was running. Otherwise `stopReport`
    // weighs the same step as the missing tail.
    this.#lost.settle(isRunning ? { ms: stepMs, atBytes } : undefined)
    if (!this.spool) return undefined

    await this.#lastAppend
    const result = await this.spool.finish()
    const isTailLost = !isMicrophoneWhole || !isTapWhole
    const hangUp = { atBytes, stepMs, contextState, isRunning, sinceLastPieceMs, isTailLost }
    const { stopped, warning } = stopReport(result, hangUp, this.#lost)
    if (warning) warn(warning)
    // An empty recording is still an answer when the spool says why it stopped; without samples
    // and without a stop there is none.
    return result.pcmBytes > 0 || stopped ? { ...result, ...(stopped && { stopped }) } : undefined
  }

  async #endNativeMicrophone(): Promise<boolean> {
    if (!this.#nativeMicrophone) return true
    const isWhole = await inTime(monotonicClock, microphoneEndMs, this.#nativeMicrophone.end(), false)
    if (!isWhole) this.tell('record.native.drainTimeout', 1)
    return isWhole
  }

  async #flushTap(sinceLastPieceMs: number | undefined): Promise<boolean> {
    const tap = this.#tap
    if (!tap) return true
    const flushed = new Promise<boolean>((resolve) => {
      // Set before the message goes out, since until then an acknowledgement would call the empty
      // function and be lost.
      this.#flushed = () => resolve(true)
    })
    tap.port.postMessage({ t: 'flush' })
    const isWhole = await inTime(monotonicClock, flushMs, flushed, false)
    if (!isWhole) {
      const last = sinceLastPieceMs === undefined ? 'never' : Math.round(sinceLastPieceMs)
      warn(`flush ack timed out; last batch arrived ${last} ms before hang-up`)
    }
    return isWhole
  }

  /** For a call that nobody wants to keep; after `finish` there is nothing left to do. */
  close() {
    this.#isOver = true
    this.#takeApart()
  }

  /**
   * Also runs after a start that failed halfway, so each node may be missing. Clearing the fields
   * makes a second run harmless.
   */
  #takeApart() {
    this.context.removeEventListener('statechange', this.#countChange)
    if (this.#tap) this.#tap.port.onmessage = null
    this.#nativeMicrophone?.stop()
    for (const node of [this.#tap, this.#microphone, this.#bus]) node?.disconnect()
    this.#tap = undefined
    this.#nativeMicrophone = undefined
    this.#microphone = undefined
    this.#bus = undefined
  }
}
