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
}

export function Slider({ label, value, onChange, min, max, step = 1, valueText }: Props) {
  const filled = { '--filled': (value - min) / (max - min) } as CSSProperties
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
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  )
}
