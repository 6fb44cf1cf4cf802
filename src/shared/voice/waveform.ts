/** The bars of a voice message. */
export const waveformBarCount = 64

const sample = (value: unknown) =>
  Number.isFinite(value) ? Math.min(255, Math.max(0, Math.round(Number(value)))) : 0

/** Brings the loudness of a recording, 0 to 255, to one value for each bar. */
export function resampleWaveform(values: unknown): number[] | undefined {
  if (!Array.isArray(values) || values.length === 0) return undefined
  const samples = values.map(sample)
  if (samples.length === waveformBarCount) return samples
  const placeOf = (bar: number) => Math.floor((bar * samples.length) / waveformBarCount)
  return Array.from({ length: waveformBarCount }, (_, bar) => {
    const covered = samples.slice(placeOf(bar), Math.max(placeOf(bar) + 1, placeOf(bar + 1)))
    return Math.round(covered.reduce((sum, value) => sum + value, 0) / covered.length)
  })
}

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
