/*
 * A button for one of several choices, which tells by aria-pressed and a check mark whether it is
 * the chosen one. A chosen card can still be pressed; what blocks it is disabled.
 */
import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './sheets.module.css'

interface Props {
  title: ReactNode
  note: string
  chosen: boolean
  disabled: boolean
  onChoose: () => void
}

export const ChoiceCard = ({ title, note, chosen, disabled, onChoose }: Props) => (
  <button
    type="button"
    className={styles.choice}
    aria-pressed={chosen}
    disabled={disabled}
    onClick={onChoose}
  >
    <b>{title}</b>
    <small>{note}</small>
    {chosen && <Icon name="check" size={18} />}
  </button>
)
