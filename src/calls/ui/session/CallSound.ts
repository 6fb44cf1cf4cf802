import { asides } from '#media/audio/microphone/asides.ts'
import { type MicHandle, startCallMic } from '#media/audio/microphone/callMic.ts'
import type { AudioEvent } from '#media/audio/microphone/watchAudioGraph.ts'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { CallAudioEngine } from '../../audio/CallAudioEngine.ts'
import { chimePlayer } from '../../audio/cues/chime.ts'
import { waitingTone } from '../../audio/cues/waitingTone.ts'
import {
  hasNativeCallAudio,
  type NativeCallAudio,
  nativeCallAudio,
} from '../../audio/native/nativeCallAudio.ts'
import type { CallSpool, RecordingResult } from '../../audio/recording.ts'
import { microphoneRefusal } from './callMicrophoneError.ts'

export interface CallSoundOptions {
  /** Where the recording goes. */
  spool: CallSpool
  /** 20 ms of what the user says. */
  onFrame(frame: string): void
  /** All of the far end's voice has been heard. */
  onPlayed(): void
  /** The microphone was lost. */
  onSilenced(error: unknown): void
  onUnrecorded(error: unknown): void
  onEvent: AudioEvent
  onMicrophoneEvent: AudioEvent
}

/** 20 ms in which nobody speaks. */
const silentFrame = bytesToBase64(new Uint8Array(640))
/** What is said into a voice message isn't said to the call: it gets silence. */
const isHushed = () => asides.snapshot().isSpeaking

/** All that is heard in one call, in both directions. */
export class CallSound {
  readonly #native: NativeCallAudio | undefined
  readonly #engine: CallAudioEngine
  readonly #tone: ReturnType<typeof waitingTone> | undefined
  readonly #chime: ReturnType<typeof chimePlayer> | undefined
  #microphone: MicHandle | undefined
  #stopHushing = () => {}
  #isOver = false

  constructor(private readonly options: CallSoundOptions) {
    const { spool, onEvent, onPlayed } = options
    this.#native = hasNativeCallAudio() ? nativeCallAudio({ onEvent }) : undefined
    try {
      this.#engine = new CallAudioEngine({
        spool,
        phonePlayback: true,
        onEvent,
        ...(this.#native && { output: this.#native }),
      })
    } catch (error) {
      this.#native?.close()
      throw error
    }
    this.#engine.onIdle(onPlayed)
    this.#tone = ifPossible(waitingTone)
    this.#chime = ifPossible(chimePlayer)
  }

  /** Opens the microphone, for the service and for the recording. */
  async listen() {
    const microphone = await (this.#native ? this.#listenNatively(this.#native) : this.#listenInPage())
    if (this.#isOver) microphone.stop()
    else this.#microphone = microphone
  }

  async #listenInPage() {
    const { onFrame, onMicrophoneEvent, onSilenced, onUnrecorded } = this.options
    const microphone = await startCallMic(onFrame, {
      watchGraph: true,
      onEvent: onMicrophoneEvent,
      refusal: microphoneRefusal,
    })
    const tracks = microphone.stream.getTracks()
    for (const track of tracks) track.onended = () => onSilenced(undefined)
    if (this.#isOver) return microphone
    const hush = () => {
      for (const track of tracks) track.enabled = !isHushed()
    }
    hush()
    this.#stopHushing = asides.subscribe(hush)
    this.#engine.record(microphone.stream).catch(onUnrecorded)
    return microphone
  }

  async #listenNatively(native: NativeCallAudio) {
    const { onFrame, onSilenced, onUnrecorded } = this.options
    await this.#engine.recordNative().catch(onUnrecorded)
    const microphone = await native.startCapture({
      onFrame: (frame) => onFrame(isHushed() ? silentFrame : frame),
      onRecordingFrame: (samples, ...place) =>
        this.#engine.recordNativeMic(isHushed() ? new Float32Array(samples.length) : samples, ...place),
      onError: onSilenced,
    })
    await native.activate()
    return microphone
  }

  push: CallAudioEngine['push'] = (...piece) => this.#engine.push(...piece)

  flush = () => this.#engine.flush()

  playing = () => this.#engine.playing()

  outputLevel = () => this.#engine.outputLevel()

  /** Undefined without a microphone. */
  microphoneLevel = () => this.#microphone && (isHushed() ? 0 : this.#microphone.level())

  cancelsEcho() {
    return this.#microphone?.echoCancellation === true
  }

  /** Tells of a result; where the microphone would hear a sound, the phone only moves. */
  cue(): 'chime' | 'haptic' {
    if (!this.cancelsEcho()) {
      void lightImpact()
      return 'haptic'
    }
    void this.#chime?.play()
    return 'chime'
  }

  startTone = () => this.#tone?.start()

  stopTone = () => this.#tone?.stop()

  /** Writes into the phone's own log, where that has one for calls. */
  log = (line: string) => this.#native?.log(line)

  /** Ends all sound at once; the answer is the recording. */
  end(): Promise<RecordingResult | undefined> {
    this.#isOver = true
    this.#stopHushing()
    const recording = this.#engine.finishRecording().finally(() => this.#engine.close())
    this.#engine.flush()
    this.#microphone?.stop()
    this.#tone?.close()
    this.#chime?.close()
    return recording
  }
}

/** A call does without what a phone can't play. */
function ifPossible<T>(make: () => T): T | undefined {
  try {
    return make()
  } catch {
    return undefined
  }
}
