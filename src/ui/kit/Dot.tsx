import type { ReactNode } from 'react'
import styles from './Dot.module.css'

/** A state in words with its dot: running and on are green, anything else grey. */
export const Status = ({ on, children }: { on: boolean; children: ReactNode }) => (
  <span>
    <span className={styles.dot} data-on={on || undefined} />
    {children}
  </span>
)

/** Someone is at work or typing; without a label the words beside it say so. */
export const LiveDots = ({ label }: { label?: string }) => (
  <span className={styles.live} {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}>
    <i />
    <i />
    <i />
  </span>
)
