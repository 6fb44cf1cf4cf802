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
}: Props) => {
  const shown = text || placeholder
  return (
    <button
      type="button"
      className={`${styles.button} ${className}`}
      // A label stands in place of all that is shown.
      aria-label={label && label !== shown ? `${label} · ${shown}` : undefined}
      aria-haspopup="dialog"
      disabled={disabled}
      onClick={onClick}
    >
      <span className={text ? styles.text : styles.placeholder}>{shown}</span>
      <Icon name={icon} size={13} full={icon !== 'chevronDown'} />
    </button>
  )
}
