import { waveformBarCount } from '#shared/voice/waveform.ts'

/** The bars of a recording that still grows: each look costs the same, however long it is. */
export class RunningWaveform {
  /** The sum of all levels before each one, and of all of them at the end. */
  readonly #sums = [0]

  add(level: number) {
    this.#sums.push(this.#sums.at(-1)! + level)
  }

  bars(): number[] {
    const count = this.#sums.length - 1
    if (count === 0) return [...emptyWaveform]
    const placeOf = (bar: number) => Math.floor((bar * count) / waveformBarCount)
    return Array.from({ length: waveformBarCount }, (_, bar) => {
      const from = placeOf(bar)
      const to = Math.max(from + 1, placeOf(bar + 1))
      return Math.round((this.#sums[to]! - this.#sums[from]!) / (to - from))
    })
  }
}

export const emptyWaveform: readonly number[] = Array.from({ length: waveformBarCount }, () => 0)
