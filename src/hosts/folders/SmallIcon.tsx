import { Icon } from '#ui/icons/Icon.tsx'
import styles from './FolderList.module.css'

/** Marks what one can do in a folder, a little smaller than the icons of what lies there. */
export const SmallIcon = ({ name }: { name: 'arrowUp' | 'plus' }) => (
  <span className={name === 'plus' ? styles.plus : styles.arrow}>
    <Icon name={name} size={14} full />
  </span>
)
