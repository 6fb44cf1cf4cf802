import { Icon } from '#ui/icons/Icon.tsx'
import styles from './callCard.module.css'

interface Props {
  label: string
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
}

/** Opens and closes the lower part of a call's card. */
export const DetailsToggle = ({ label, isOpen, onToggle }: Props) => (
  <button type="button" className={styles.toggle} aria-expanded={isOpen} onClick={() => onToggle(!isOpen)}>
    <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
    {label}
  </button>
)
