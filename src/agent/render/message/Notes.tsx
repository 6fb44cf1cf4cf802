import type { ReactNode } from 'react'
import { Spinner } from '#ui/kit/Spinner.tsx'
import styles from './message.module.css'

/** Something that happened between the messages. */
export const DividerLine = ({ children }: { children: ReactNode }) => (
  <p className={styles.divider}>
    <span>{children}</span>
  </p>
)

interface StatusProps {
  /** It goes on now. */
  busy?: boolean
  /** What is seen comes from the phone, and nobody has confirmed it yet. */
  restored?: boolean
  children: ReactNode
}

/** What is being done for the reply that comes next. */
export const StatusLine = ({ busy, restored, children }: StatusProps) => (
  <p className={styles.status} data-restored={restored || undefined} role="status">
    {busy && <Spinner />}
    {children}
  </p>
)
