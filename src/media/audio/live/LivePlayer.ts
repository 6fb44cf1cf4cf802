import { nextChunkStart } from './nextChunkStart.ts'

interface Settings {
  sampleRate: number
  /** How long sound waits for what follows it when nothing else is playing. */
  leadSeconds?: number
}

/** Plays sound that arrives piece by piece, without a gap between the pieces. Times are the context's. */
export class LivePlayer {
  /** Runs whenever the last piece has ended. */
  onIdle = () => {}
  #scheduledEnd = 0
  readonly #sources = new Set<AudioBufferSourceNode>()

  constructor(
    private readonly context: AudioContext,
    private readonly settings: Settings,
  ) {}

  get isPlaying() {
    return this.#sources.size > 0
  }

  /** 0 when nothing is scheduled. */
  get scheduledEnd() {
    return this.#scheduledEnd
  }

  get remainingMs() {
    return Math.max(0, this.#scheduledEnd - this.context.currentTime) * 1000
  }

  /** Schedules the samples for all of these outputs at the same moment. */
  play(samples: Float32Array<ArrayBuffer>, ...outputs: AudioNode[]): { at: number; until: number } {
    const { context, settings } = this
    // A phone may have suspended the graph since the last piece.
    if (context.state !== 'running') context.resume().catch(() => {})
    const buffer = new AudioBuffer({ length: samples.length, sampleRate: settings.sampleRate })
    buffer.copyToChannel(samples, 0)
    const source = new AudioBufferSourceNode(context, { buffer })
    for (const output of outputs) source.connect(output)
    source.onended = () => {
      source.disconnect()
      this.#sources.delete(source)
      if (!this.isPlaying) this.onIdle()
    }
    const at = nextChunkStart(context.currentTime, this.#scheduledEnd, settings.leadSeconds)
    source.start(at)
    this.#sources.add(source)
    this.#scheduledEnd = at + buffer.duration
    return { at, until: this.#scheduledEnd }
  }

  /** Drops everything that is scheduled. */
  flush() {
    for (const source of this.#sources) source.stop()
    this.#sources.clear()
    this.#scheduledEnd = 0
  }
}
