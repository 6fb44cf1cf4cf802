/*
 * Plays a call's sound and captures its microphone through the phone's player plugin. Output
 * requests go through one queue, so prepare, start, push and flush reach the player in the order
 * they were made, and a failed one doesn't hold up the next. Captured events are checked by
 * `CaptureFrames` and then handed out twice, for the recording and for the speech service. `close`
 * ends both directions: queued steps look at `#isClosed` when their turn comes and do nothing.
 */
import { tr } from '#i18n/locale.ts'
import type { MicHandle } from '#media/audio/microphone/callMic.ts'
import { floatToPcm16 } from '#media/audio/microphone/frames.ts'
import { takeMicrophone } from '#media/audio/microphone/openMicrophone.ts'
import { undisturbed } from '#media/audio/microphone/undisturbed.ts'
import type { AudioEvent } from '#media/audio/microphone/watchAudioGraph.ts'
import { Releases } from '#media/audio/Releases.ts'
import { type CallAudioPlayerPlugin, callAudioPlayer } from '#platform/plugins/callAudioPlayer.ts'
import { randomId } from '#platform/randomId.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { type CallAudioOutput, callSampleRate } from '../playback/Playback.ts'
import { CaptureFrames, cancelsNoEcho } from './CaptureFrames.ts'

const latencySeconds = 0.15

interface CaptureHandlers {
  /** 20 ms for the speech service, in the form of the page's own call microphone. */
  onFrame(frame: string): void
  /** The same 20 ms for the recording, at 24 kHz. */
  onRecordingFrame?(samples: Float32Array, frameOffset: number, generation: number): void
  /** The microphone has stopped. */
  onError(error: Error): void
}

/** Whether this phone can keep its own loudspeaker out of its microphone. */
export function hasNativeCallAudio(): boolean {
  try {
    return callAudioPlayer() !== undefined
  } catch {
    return false
  }
}

/** Sound and microphone of one call on an iPhone. */
export const nativeCallAudio = ({ onEvent }: { onEvent?: AudioEvent } = {}) =>
  new NativeCallAudio(callAudioPlayer()!, undisturbed(onEvent))

export class NativeCallAudio implements CallAudioOutput {
  readonly latencySeconds = latencySeconds
  readonly #session = { sessionId: randomId() }
  readonly #settings = { ...this.#session, sampleRate: callSampleRate, bufferSeconds: latencySeconds }
  readonly #inTurn = oneAfterAnother()
  readonly #releases = new Releases()
  #isClosed = false
  #isStarted = false
  #hasFailed = false
  /** Goes up with each flush: what was pushed before is no longer wanted. */
  #epoch = 0
  #stopCapture: (() => void) | undefined

  constructor(
    private readonly player: CallAudioPlayerPlugin,
    private readonly tell: AudioEvent,
  ) {
    const isOver = () => this.#isClosed
    this.#listen('state', this.#releases, isOver, this.#tellState).catch(this.#playbackFailed)
    // Asked for in the constructor, so it stands in the queue ahead of any sound.
    void this.#ask(async () => {
      await player.prepare(this.#settings)
      tell('native.prepare', 'ok')
    })
  }

  /** Hears of this call's events until the releases run; false when it was over before it began. */
  async #listen(
    event: 'state' | 'capture' | 'captureError',
    releases: Releases,
    isOver: () => boolean,
    hear: (event: Record<string, unknown>) => void,
  ): Promise<boolean> {
    const listener = await this.player.addListener(event, (data) => {
      if (!isOver() && data.sessionId === this.#session.sessionId) hear(data)
    })
    const remove = () => void listener.remove().catch(() => {})
    // The call can end while the listener is being added. The releases have then already run, so
    // it is removed here at once.
    if (isOver()) remove()
    else releases.add(remove)
    return !isOver()
  }

  #tellState = ({
    sessionId: _session,
    why,
    route,
    category,
    rate,
    input,
    ...numbers
  }: Record<string, unknown>) => {
    this.tell('native.state', [why, route, category, rate, input].join('/'))
    // Whatever isn't named above is told under its own name, provided it is a finite number.
    for (const [name, value] of Object.entries(numbers))
      if (typeof value === 'number' && Number.isFinite(value)) this.tell(`native.${name}`, value)
  }

  /** Has the phone do something when its turn comes. A failure never reaches the call: the next sound may be heard. */
  #ask(step: () => Promise<unknown>): Promise<void> {
    return this.#inTurn(async () => {
      if (this.#isClosed) return
      await step().catch(this.#playbackFailed)
    })
  }

  #playbackFailed = (error: unknown) => {
    const message = error instanceof Error ? error.message : String(error)
    this.tell('native.error', message)
    // Each failure is told, but only the first goes to the console, since a broken player may fail
    // with every push.
    if (!this.#hasFailed) console.warn(`[call-audio] native output failed: ${message}`)
    this.#hasFailed = true
  }

  push(samples: Float32Array) {
    if (samples.length === 0 || this.#isClosed) return
    const epoch = this.#epoch
    const isWanted = () => !this.#isClosed && epoch === this.#epoch
    // Encoded right away, so the caller may reuse its array while this waits. Offset and length
    // matter for a view on a part of a larger buffer.
    const b64 = bytesToBase64(new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength))
    void this.#ask(async () => {
      if (!isWanted()) return
      // The first wanted sound starts the player. If that fails, `#isStarted` stays false and the
      // next push tries again.
      if (!this.#isStarted) {
        await this.player.start(this.#settings)
        this.#isStarted = true
        this.tell('native.start', 'ok')
      }
      // Asked once more because a flush or the end may have come while the player was starting.
      if (isWanted()) await this.player.push({ ...this.#session, b64, frames: samples.length })
    })
  }

  flush() {
    if (this.#isClosed) return
    // Takes effect before the queued flush does: a push made at epoch 0 that is still waiting
    // finds 1 and sends nothing.
    this.#epoch++
    void this.#ask(() => this.player.flush(this.#session))
  }

  /** To be called once the microphone is on. */
  activate = () => this.#ask(() => this.player.activate(this.#session))

  log(message: string) {
    if (!this.#isClosed) this.player.log({ ...this.#session, message }).catch(() => {})
  }

  /** Opens the microphone; one at a time. */
  async startCapture({ onFrame, onRecordingFrame, onError }: CaptureHandlers): Promise<MicHandle> {
    if (this.#isClosed || this.#stopCapture) throw new Error(tr('原生麦克风已关闭或正在使用'))
    const frames = new CaptureFrames(this.tell)
    const releases = new Releases()
    releases.add(takeMicrophone())
    let isStopped = false
    const isOver = () => isStopped || this.#isClosed
    // Reached from the handle, from a failure and from `close`; the flag makes the releases run
    // and the phone be told only once.
    const stop = () => {
      if (isStopped) return
      isStopped = true
      releases.run()
      this.#stopCapture = undefined
      this.player.stopCapture(this.#session).catch(() => {})
    }
    // Once the capture is over, late errors are dropped, so `onError` is called at most once and
    // never after a wanted stop.
    const fail = (error: Error) => {
      if (isOver()) return
      stop()
      onError(error)
    }
    const hear = (event: Record<string, unknown>) => {
      try {
        const frame = frames.read(event)
        if (!frame) return
        onRecordingFrame?.(frame.recording, frame.recordingOffset, frame.generation)
        onFrame(bytesToBase64(floatToPcm16(frame.samples)))
      } catch (error) {
        // Besides unusable frames this also catches what the two handlers throw; either way the
        // microphone stops.
        fail(error as Error)
      }
    }
    const breakOff = ({ code }: Record<string, unknown>) => {
      this.tell('native.capture.error', typeof code === 'string' && code ? code : 'capture-failed')
      fail(new Error(tr('原生麦克风采集已中断')))
    }
    const mustGoOn = (goesOn: boolean) => {
      if (!goesOn) throw new Error(tr('通话已结束'))
    }

    // Set before the first wait, so a second start is refused even while this one is still
    // opening.
    this.#stopCapture = stop
    try {
      // Both listeners are in place before the phone is asked to start, so that the first frames
      // and an early error are heard.
      mustGoOn(await this.#listen('capture', releases, isOver, hear))
      mustGoOn(await this.#listen('captureError', releases, isOver, breakOff))
      // Waits behind earlier requests such as `prepare`. Unlike `#ask` it lets a failure through,
      // because the caller must learn that there is no microphone.
      const started = await this.#inTurn(async () => {
        mustGoOn(!isOver())
        return this.player.startCapture(this.#session)
      })
      mustGoOn(!isOver())
      if (started?.actualAec !== true) throw cancelsNoEcho()
      this.tell('native.capture.aec', 1)
      this.tell('native.capture.inputRate', Number(started.inputRate))
      return { stop, level: () => frames.level, echoCancellation: true }
    } catch (error) {
      // Frees the microphone, the listeners and the slot in `#stopCapture`, so that another try is
      // possible.
      stop()
      throw error
    }
  }

  close() {
    if (this.#isClosed) return
    this.#stopCapture?.()
    this.#isClosed = true
    this.#epoch++
    this.#releases.run()
    // Goes straight to the player, since a queued step would find the call closed and be skipped.
    this.player.stop(this.#session).catch(() => {})
  }
}
