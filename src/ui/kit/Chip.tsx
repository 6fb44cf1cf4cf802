import type { ComponentProps } from 'react'
import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import styles from './Chip.module.css'

interface Props extends Omit<ComponentProps<'button'>, 'className' | 'style'> {
  icon?: IconName
  /** Shows that the press opens a choice. */
  chevron?: boolean
  /** For chips that switch something on and off; the chosen one gets a tick. */
  selected?: boolean
}

export function Chip({ icon, chevron, selected, children, ...rest }: Props) {
  return (
    <button type="button" {...rest} className={styles.chip} aria-pressed={selected}>
      {selected ? <Icon name="check" size={12} full /> : icon && <Icon name={icon} size={14} full />}
      {children}
      {chevron && <Icon name="chevronDown" size={14} />}
    </button>
  )
}
