export interface GainPreset {
  /** The largest gain. */
  max: number
  /** A block whose mean loudness lies below it is quiet. */
  floor: number
  /** How fast the learned gain rises and falls; the gain goes back to 1 in silence as fast as it falls. */
  attack: number
  release: number
  rmsTarget: number
  /** No sample leaves the control louder than this. */
  ceiling: number
  /** How fast the gain follows the learned one while someone speaks. */
  onset: number
  /** After so many quiet blocks the control rests. */
  holdFrames: number
}

export const gainPreset: GainPreset = {
  max: 12,
  floor: 0.003,
  attack: 0.08,
  release: 0.5,
  rmsTarget: 0.24,
  ceiling: 0.95,
  onset: 0.6,
  holdFrames: 5,
}

export interface GainState {
  gain: number
  rms: number
  peak: number
  learned: number
  /** Quiet blocks since the last loud one. */
  quiet: number
}

export const freshGainState = (): GainState => ({ gain: 1, rms: 0, peak: 0, learned: 1, quiet: 1_000_000 })

/**
 * Brings one block of speech to an even loudness, in place. Its source is also sent to the audio thread, so it
 * names nothing that stands outside of it.
 */
export function applyAutoGain(samples: Float32Array, state: GainState, preset: GainPreset): Float32Array {
  const count = samples.length
  if (count === 0) return samples
  let blockPeak = 0
  let squares = 0
  for (let at = 0; at < count; at++) {
    if (!Number.isFinite(samples[at])) samples[at] = 0
    const loudness = Math.abs(samples[at]!)
    if (loudness > blockPeak) blockPeak = loudness
    squares += loudness * loudness
  }
  const rms = Math.sqrt(squares / count)
  state.rms += (rms - state.rms) * (rms > state.rms ? 0.35 : 0.08)
  state.peak = Math.max(blockPeak, state.peak * 0.85)
  state.quiet = rms < preset.floor ? Math.min(state.quiet + 1, 1_000_000) : 0
  const isActive = state.quiet <= preset.holdFrames
  if (isActive) {
    const wanted = Math.min(
      preset.max,
      Math.max(1, preset.rmsTarget / Math.max(state.rms, preset.floor)),
      preset.ceiling / Math.max(state.peak, preset.floor),
    )
    state.learned += (wanted - state.learned) * (wanted > state.learned ? preset.attack : preset.release)
  }
  const target = isActive ? state.learned : 1
  const limit = blockPeak > 0 ? preset.ceiling / blockPeak : preset.max
  const from = Math.min(state.gain, limit)
  const to = Math.min(limit, state.gain + (target - state.gain) * (isActive ? preset.onset : preset.release))
  for (let at = 0; at < count; at++) {
    const gain = from + ((to - from) * (at + 1)) / count
    samples[at] = Math.min(1, Math.max(-1, samples[at]! * gain))
  }
  state.gain = to
  return samples
}

/** The gain control of one microphone. */
export class AutoGainControl {
  readonly #state = freshGainState()

  apply = (samples: Float32Array) => applyAutoGain(samples, this.#state, gainPreset)
}
