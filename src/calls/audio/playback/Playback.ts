/** The far end's voice on its way to the loudspeaker. */
export interface Playback {
  play(samples: Float32Array<ArrayBuffer>): void
  /** Drops what hasn't been heard yet. */
  flush(): void
  isPlaying(): boolean
  /** How loud it is right now, from 0 to 1. */
  level(): number
  close(): void
}

/** Where a phone with a sound output of its own takes the samples, mono at 24 kHz. */
export interface CallAudioOutput {
  /** How long a sample waits there before it is heard. */
  readonly latencySeconds: number
  push(samples: Float32Array<ArrayBuffer>): void
  flush(): void
  close(): void
}

export const callSampleRate = 24_000
