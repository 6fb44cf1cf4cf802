import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './Folded.module.css'

interface Props {
  label: string
  /** With a line above it. */
  ruled?: boolean
  children: ReactNode
}

/** What only some want to read. */
export const Folded = ({ label, ruled, children }: Props) => (
  <details className={styles.folded} data-ruled={ruled || undefined}>
    <summary>
      <Icon name="chevronRight" size={16} />
      {label}
    </summary>
    <div className={styles.content}>{children}</div>
  </details>
)
