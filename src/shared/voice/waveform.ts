/** The bars of a voice message. */
export const waveformBarCount = 64

/** The loudness of decoded sound in so many bars, from 0.15 to 1. */
export function waveformLevels(samples: ArrayLike<number>, count: number): number[] {
  const { length } = samples
  if (!length || count <= 0) return []
  const levels = Array.from({ length: count }, (_, bar) => {
    const start = Math.floor((bar * length) / count)
    const end = Math.min(length, Math.max(start + 1, Math.floor(((bar + 1) * length) / count)))
    let squares = 0
    for (let at = start; at < end; at++) squares += samples[at]! ** 2
    return Math.sqrt(squares / Math.max(1, end - start))
  })
  const loudest = Math.max(...levels)
  return levels.map((level) => 0.15 + (loudest ? 0.85 * Math.min(1, level / loudest) : 0))
}
