import type { ReactNode } from 'react'
import styles from '../message.module.css'

/** What a person says, with all that belongs to it, at their side of the page. */
export const OwnMessage = ({ children }: { children: ReactNode }) => (
  <div className={styles.mine}>{children}</div>
)
