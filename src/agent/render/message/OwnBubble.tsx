import type { ReactNode } from 'react'
import styles from './message.module.css'

/** What people say, in a bubble at their side. */
export const OwnBubble = ({ children }: { children: ReactNode }) => (
  <div className={styles.own}>{children}</div>
)
