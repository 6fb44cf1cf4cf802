import styles from './Switch.module.css'

interface Props {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** Not needed at the end of a `Row`, whose words name it. */
  label?: string
}

export const Switch = ({ checked, onChange, disabled, label }: Props) => (
  <input
    type="checkbox"
    role="switch"
    className={styles.switch}
    checked={checked}
    aria-checked={checked}
    disabled={disabled}
    aria-label={label}
    onChange={(event) => onChange(event.target.checked)}
  />
)
