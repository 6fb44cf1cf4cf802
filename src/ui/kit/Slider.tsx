/*
 * Wraps the browser's range input as a controlled slider and hands its style sheet the filled
 * share as `--filled`.
 */
import type { CSSProperties } from 'react'
import styles from './Slider.module.css'

interface Props {
  label: string
  value: number
  onChange: (value: number) => void
  min: number
  max: number
  step?: number
  /** The value in words, where the number alone says little. */
  valueText?: string
  disabled?: boolean
}

export function Slider({ label, value, onChange, min, max, step = 1, valueText, disabled }: Props) {
  // A value of 3 between 1 and 5 gives (3 - 1) / (5 - 1) = 0.5. An empty range gives 0 instead of
  // dividing by zero.
  const filled = { '--filled': max > min ? (value - min) / (max - min) : 0 } as CSSProperties
  return (
    <input
      type="range"
      className={styles.slider}
      style={filled}
      value={value}
      min={min}
      max={max}
      step={step}
      aria-label={label}
      aria-valuetext={valueText}
      disabled={disabled}
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  )
}
