import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './settings.module.css'

interface Props {
  name: string
  note?: string
  chosen: boolean
  onChoose: () => void
  /** Its picture. */
  children: ReactNode
}

/** One pet of a grid. */
export function PetChoice({ name, note, chosen, onChoose, children }: Props) {
  const tr = useTr()
  return (
    <button type="button" className={styles.choice} aria-pressed={chosen} onClick={onChoose}>
      {children}
      <span className={styles.label}>{name}</span>
      {note && <span className={styles.source}>{note}</span>}
      {chosen && (
        <span role="img" aria-label={tr('已选择')} className={styles.mark}>
          <Icon name="check" size={14} full />
        </span>
      )}
    </button>
  )
}
