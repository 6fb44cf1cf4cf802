const gain = 1.5
const knee = 0.6
const headroom = 0.38
const curvePoints = 4097

/** Speech comes out quietly on a phone: this makes it louder, and bends what would be too loud. */
export function softClip(sample: number): number {
  if (!Number.isFinite(sample)) return 0
  const loud = Math.abs(gain * sample)
  if (loud <= knee) return gain * sample
  return Math.sign(sample) * (knee + headroom * (1 - Math.exp(-(loud - knee) / headroom)))
}

/** `softClip` for a wave shaper: its points stand for the samples from -1 to 1. */
export const softClipCurve = () =>
  Float32Array.from({ length: curvePoints }, (_, at) => softClip(at / ((curvePoints - 1) / 2) - 1))
