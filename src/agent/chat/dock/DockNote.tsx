import type { ReactNode } from 'react'
import styles from './DockNote.module.css'

interface Props {
  /** Something is wrong. */
  alarming?: boolean
  children: ReactNode
}

/** What has to be said to the one who writes, above the composer on its card. */
export const DockNote = ({ alarming, children }: Props) => (
  <div role={alarming ? 'alert' : 'status'} className={styles.note}>
    {children}
  </div>
)
