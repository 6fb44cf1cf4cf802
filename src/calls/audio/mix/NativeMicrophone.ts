/*
 * Feeds pushed frames of samples into an audio worklet node that has no input and one mono output,
 * so they can be connected like any other source. Frames leave through the node's port; counts and
 * the answer to `end` come back through the same port. `end` has to be awaited before `stop`,
 * which removes the handler for that answer.
 */
import { isPlaceable, longestPlaceable } from '#media/audio/microphone/nativeFrames.ts'
import type { AudioEvent } from '#media/audio/microphone/watchAudioGraph.ts'

type FeedMessage = { t: 'ended' } | ({ t: 'native-mic-state' } & Record<string, number>)

/** A phone's own microphone as a part of the recording: its frames come as messages and play at their place. */
export class NativeMicrophone {
  readonly node: AudioWorkletNode
  readonly #seen = new Map<string, number>()
  #ended = () => {}

  constructor(
    context: AudioContext,
    private readonly tell: AudioEvent,
  ) {
    this.node = new AudioWorkletNode(context, 'native-mic-feed', {
      numberOfInputs: 0,
      numberOfOutputs: 1,
      outputChannelCount: [1],
    })
    this.node.port.onmessage = ({ data }: MessageEvent<FeedMessage>) => {
      if (data.t === 'ended') this.#ended()
      else this.#tellCounts(data)
    }
  }

  #tellCounts({ t: _kind, ...counts }: FeedMessage & { t: 'native-mic-state' }) {
    for (const [name, value] of Object.entries(counts)) {
      // The negated comparison turns NaN away as well as negative values. A count is told only
      // when it changes: 0, 0, 3, 3 is told as 0 and 3.
      if (!(value >= 0) || this.#seen.get(name) === value) continue
      this.#seen.set(name, value)
      this.tell(`record.native.${name}`, value)
      if (value > 0 && name !== 'generation') console.warn(`[call-record] native microphone ${name}=${value}`)
    }
  }

  push(samples: Float32Array, frameOffset: number, generation: number) {
    if (!isPlaceable(samples, frameOffset, generation, longestPlaceable)) {
      this.tell('record.native.invalidFrame', 1)
      return
    }
    // Transferring a buffer empties it on this side, so a copy is sent and the caller keeps its
    // samples.
    const copy = samples.slice()
    this.node.port.postMessage({ t: 'pcm', samples: copy, frameOffset, generation }, [copy.buffer])
  }

  /** Settles when everything that was pushed has been played. */
  end() {
    const ended = new Promise<true>((resolve) => {
      this.#ended = () => resolve(true)
    })
    this.node.port.postMessage({ t: 'end' })
    return ended
  }

  stop() {
    this.node.port.onmessage = null
    this.node.port.postMessage({ t: 'stop' })
    this.node.disconnect()
  }
}
