import type { ReactNode } from 'react'
import styles from './message.module.css'

/** Something that happened between the messages. */
export const DividerLine = ({ children }: { children: ReactNode }) => (
  <p className={styles.divider}>
    <span>{children}</span>
  </p>
)
