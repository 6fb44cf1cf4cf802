import type { MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './calls.module.css'

interface Props {
  label: string
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
}

/** Unfolds what is long in a card. Whoever folds it again at its end still sees the card then. */
export function FoldButton({ label, isOpen, onToggle }: Props) {
  const toggle = ({ currentTarget }: MouseEvent) => {
    flushSync(() => onToggle(!isOpen))
    if (isOpen) currentTarget.closest('section')?.scrollIntoView({ block: 'nearest' })
  }
  return (
    <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={toggle}>
      {label}
      <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={14} />
    </button>
  )
}
