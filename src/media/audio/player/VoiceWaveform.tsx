import type { CSSProperties } from 'react'
import styles from './sound.module.css'

const mostBars = 32

/** At most 32 bars, each as high as the loudest moment that it stands for. */
function waveBars(values: readonly number[]) {
  const count = Math.min(mostBars, values.length)
  const placeOf = (bar: number) => Math.floor((bar * values.length) / count)
  return Array.from({ length: count }, (_, bar) =>
    Math.max(0, ...values.slice(placeOf(bar), placeOf(bar + 1))),
  )
}

interface Props {
  /** How loud it is, 0 to 255. */
  values: readonly number[]
  /** How much of it was played, 0 to 1. */
  progress?: number
}

export function VoiceWaveform({ values, progress = 0 }: Props) {
  const bars = waveBars(values)
  return (
    <span className={styles.bars} aria-hidden="true">
      {bars.map((value, bar) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
          key={bar}
          data-played={bar / bars.length < progress || undefined}
          style={{ '--level': Math.min(1, value / 255) } as CSSProperties}
        />
      ))}
    </span>
  )
}
