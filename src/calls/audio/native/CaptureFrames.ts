import { tr } from '#i18n/locale.ts'
import { AutoGainControl } from '#media/audio/microphone/autoGain.ts'
import type { AudioEvent } from '#media/audio/microphone/watchAudioGraph.ts'
import { isCount } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

const frameLength = 320
const recordingFrameLength = 480

/** 20 ms of the phone's microphone. */
interface CaptureFrame {
  /** At 16 kHz and an even loudness, for the speech service. */
  samples: Float32Array
  /** At 24 kHz as it was heard, for the recording. */
  recording: Float32Array
  /** Where the recording's frame begins, in its samples since the generation began. */
  recordingOffset: number
  generation: number
}

export const cancelsNoEcho = () => new Error(tr('原生通话回声消除未启用'))

/** Reads what an iPhone tells of its microphone: each frame once and in order, whatever else comes. */
export class CaptureFrames {
  #generation = -1
  #sequence = -1
  #expectedOffset = 0
  #gain = new AutoGainControl()
  #level = 0

  constructor(private readonly tell: AudioEvent) {}

  get level() {
    return this.#level
  }

  /** Undefined for a frame that is old; fails for one that can't be used. */
  read(event: Record<string, unknown>): CaptureFrame | undefined {
    const { generation, sequence, frameOffset } = event
    if (
      !isCount(generation) ||
      !isCount(sequence) ||
      !isCount(frameOffset) ||
      frameOffset % frameLength !== 0
    )
      throw new Error(tr('原生麦克风帧位置无效'))
    if (generation < this.#generation || sequence <= this.#sequence) return undefined
    if (event.actualAec !== true) throw cancelsNoEcho()
    const samples = samplesOf(event.b64, frameLength)
    const recording = samplesOf(event.recordingB64, recordingFrameLength)

    if (generation > this.#generation) this.#startOver(generation)
    if (frameOffset < this.#expectedOffset) return undefined
    if (frameOffset > this.#expectedOffset)
      this.tell('native.capture.gap', frameOffset - this.#expectedOffset)
    this.#sequence = sequence
    this.#expectedOffset = frameOffset + frameLength

    this.#gain.apply(samples)
    const peak = samples.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0)
    this.#level = 0.7 * this.#level + 0.3 * peak
    const recordingOffset = frameOffset * (recordingFrameLength / frameLength)
    return { samples, recording, recordingOffset, generation }
  }

  #startOver(generation: number) {
    this.#generation = generation
    this.#expectedOffset = 0
    this.#gain = new AutoGainControl()
    this.#level = 0
    this.tell('native.capture.generation', generation)
  }
}

function samplesOf(text: unknown, count: number): Float32Array {
  if (typeof text !== 'string' || !text) throw new Error(tr('原生麦克风音频块缺失'))
  const bytes = base64ToBytes(text)
  if (bytes.length !== count * Float32Array.BYTES_PER_ELEMENT) throw new Error(tr('原生麦克风音频块长度不符'))
  const samples = new Float32Array(bytes.buffer)
  if (!samples.every(Number.isFinite)) throw new Error(tr('原生麦克风包含无效采样'))
  return samples
}
