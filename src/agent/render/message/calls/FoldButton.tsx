import { Icon } from '#ui/icons/Icon.tsx'
import styles from './calls.module.css'

interface Props {
  label: string
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
}

export const FoldButton = ({ label, isOpen, onToggle }: Props) => (
  <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={() => onToggle(!isOpen)}>
    {label}
    <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={14} />
  </button>
)
