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
