import type { ReactNode } from 'react'
import { Icon } from '../icons/Icon.tsx'
import styles from './Checkbox.module.css'

interface Props {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** For choosing several rows of a list. */
  round?: boolean
}

/** The words beside the box are part of it: a press on them counts, except on their links. */
type Named =
  | { children: ReactNode; label?: never; about?: never }
  | {
      label: string
      /** Read after the label, which others may bear too. */
      about?: string | undefined
      children?: never
    }

export function Checkbox({ checked, onChange, disabled, round, label, about, children }: Props & Named) {
  return (
    <label className={styles.checkbox}>
      <input
        type="checkbox"
        className={styles.input}
        checked={checked}
        disabled={disabled}
        aria-label={label}
        aria-description={about || undefined}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span className={styles.box} data-round={round || undefined}>
        {checked && <Icon name="check" size={14} full />}
      </span>
      {children && <span className={styles.text}>{children}</span>}
    </label>
  )
}
