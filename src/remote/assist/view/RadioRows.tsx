/*
 * Draws a group of native radio buttons with a title and a note each. The parent owns the value: a
 * tap only calls `onChange`, and the mark moves once the new `value` comes back.
 */
import { type ReactNode, useId } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './assist.module.css'

interface Props<Value extends string> {
  /** Names the choice for assistive technology. */
  label: string
  options: readonly { value: Value; title: string; note: ReactNode; disabled?: boolean }[]
  /**
   * With `undefined`, no row is checked.
   */
  value: Value | undefined
  disabled?: boolean
  onChange: (value: Value) => void
}

/** One of a few choices that need a second line. */
export function RadioRows<Value extends string>({ label, options, value, disabled, onChange }: Props<Value>) {
  // Radios with the same name exclude each other, so two groups on one page need different names.
  const name = useId()
  return (
    <div role="radiogroup" aria-label={label} className={styles.options}>
      {options.map((option) => (
        <label key={option.value} className={styles.option}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled || option.disabled}
            onChange={() => onChange(option.value)}
          />
          <span className={styles.words}>
            <b>{option.title}</b>
            <small>{option.note}</small>
          </span>
          {option.value === value && <Icon name="check" size={18} full />}
        </label>
      ))}
    </div>
  )
}
