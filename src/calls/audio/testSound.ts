import type { CallSpool } from './recording.ts'

/** A tone of 24 kHz as the speech service sends it. */
export const toneOf = (hertz: number, seconds: number, loudness = 0.3) =>
  Float32Array.from(
    { length: seconds * 24_000 },
    (_, at) => loudness * Math.sin((at * hertz * 2 * Math.PI) / 24_000),
  )

/** How loud one tone is within other sound. */
export function loudnessOf(hertz: number, samples: ArrayLike<number>, sampleRate = 24_000) {
  let [sine, cosine] = [0, 0]
  for (let at = 0; at < samples.length; at++) {
    const angle = (at * hertz * 2 * Math.PI) / sampleRate
    sine += samples[at]! * Math.sin(angle)
    cosine += samples[at]! * Math.cos(angle)
  }
  return (2 * Math.hypot(sine, cosine)) / samples.length
}

/** Keeps a recording for a test to listen to. */
export function listeningSpool() {
  const pieces: Uint8Array[] = []
  const pcmBytes = () => pieces.reduce((total, { length }) => total + length, 0)
  const spool: CallSpool = {
    onStopped() {},
    append: async (bytes) => void pieces.push(bytes),
    finish: async () => ({
      pcmBytes: pcmBytes(),
      seconds: pcmBytes() / 48_000,
      sampleRate: 24_000,
      segments: 1,
    }),
    discard: async () => {},
  }
  const samples = () =>
    pieces.flatMap((piece) => [...new Int16Array(piece.buffer)].map((sample) => sample / 32768))
  return { spool, samples }
}

/** Puts a meter between everything that is played from now on and the loudspeaker; the answer reads it. */
export function meterOfLoudspeaker() {
  const meters = new Map<BaseAudioContext, AnalyserNode>()
  const destination = Object.getOwnPropertyDescriptor(BaseAudioContext.prototype, 'destination')!
  Object.defineProperty(BaseAudioContext.prototype, 'destination', {
    configurable: true,
    get(this: BaseAudioContext) {
      const speaker = destination.get!.call(this)
      if (!meters.has(this)) {
        const meter = new AnalyserNode(this, { fftSize: 2048 })
        meter.connect(speaker)
        meters.set(this, meter)
      }
      return meters.get(this)
    },
  })
  return (hertz: number) =>
    Math.max(
      0,
      ...[...meters].map(([{ sampleRate, state }, meter]) => {
        if (state === 'closed') return 0
        const samples = new Float32Array(meter.fftSize)
        meter.getFloatTimeDomainData(samples)
        return loudnessOf(hertz, samples, sampleRate)
      }),
    )
}
