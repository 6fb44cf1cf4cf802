import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import styles from './PickerButton.module.css'

interface Props {
  icon: IconName
  /** What is chosen; without it the placeholder shows. */
  text: string
  placeholder: string
  label?: string
  className?: string
  disabled?: boolean
  onClick: () => void
}

/** The part of a form that shows a choice and opens its sheet. */
export const PickerButton = ({
  icon,
  text,
  placeholder,
  label,
  className = '',
  disabled,
  onClick,
}: Props) => (
  <button
    type="button"
    className={`${styles.button} ${className}`}
    aria-label={label}
    aria-haspopup="dialog"
    disabled={disabled}
    onClick={onClick}
  >
    <span className={text ? styles.text : styles.placeholder}>{text || placeholder}</span>
    <Icon name={icon} size={13} full={icon !== 'chevronDown'} />
  </button>
)
