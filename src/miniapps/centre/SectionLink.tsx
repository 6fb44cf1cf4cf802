import { Icon } from '#ui/icons/Icon.tsx'
import styles from './lists.module.css'

interface Props {
  label: string
  /** It leads to another view. */
  leads?: boolean
  onClick: () => void
}

/** Stands at the right end of a section's head. */
export const SectionLink = ({ label, leads, onClick }: Props) => (
  <button type="button" className={styles.link} onClick={onClick}>
    {label}
    {leads && <Icon name="chevronRight" size={14} />}
  </button>
)
