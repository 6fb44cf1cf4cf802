import { type ReactNode, useId } from 'react'
import styles from './Segments.module.css'

interface Props<Value extends string> {
  /** Names the choice for assistive technology. */
  label: string
  options: readonly {
    value: Value
    label: string
    disabled?: boolean
    /** Shows it, before its label. */
    icon?: ReactNode
    /** Stands small behind its label, such as a count. */
    note?: ReactNode
  }[]
  value: Value
  onChange: (value: Value) => void
  /** Hears of a tap on what is chosen already. */
  onAgain?: () => void
}

/** One of two to five short choices, all in sight. */
export function Segments<Value extends string>({ label, options, value, onChange, onAgain }: Props<Value>) {
  const name = useId()
  return (
    <div role="radiogroup" aria-label={label} className={styles.track}>
      {options.map((option) => (
        <label key={option.value} className={styles.segment}>
          <input
            type="radio"
            className={styles.input}
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => onChange(option.value)}
            onClick={() => option.value === value && onAgain?.()}
          />
          <span className={styles.knob}>
            {option.icon}
            {option.label}
            {option.note !== undefined && <small className={styles.note}>{option.note}</small>}
          </span>
        </label>
      ))}
    </div>
  )
}
