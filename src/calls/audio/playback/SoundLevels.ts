interface Chunk {
  at: number
  until: number
  peak: number
}

const keptSeconds = 1

export const peakOf = (samples: Float32Array) =>
  samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)

/** How loud what is scheduled will be, in seconds of the clock that plays it. */
export class SoundLevels {
  #chunks: Chunk[] = []

  add(chunk: Chunk, now: number) {
    this.#chunks = this.#chunks.filter(({ until }) => until >= now - keptSeconds)
    this.#chunks.push(chunk)
  }

  at = (now: number) => this.#chunks.find(({ at, until }) => at <= now && now < until)?.peak ?? 0

  clear() {
    this.#chunks = []
  }
}
