import type { ReactNode } from 'react'
import { tellNews } from '#ui/tellNews.ts'
import styles from './DockNote.module.css'

interface Props {
  /** Something is wrong. */
  alarming?: boolean
  children: ReactNode
}

/** What has to be said to the one who writes, above the composer on its card. */
export const DockNote = ({ alarming, children }: Props) => (
  <div ref={tellNews} role={alarming ? 'alert' : 'status'} className={styles.note}>
    {children}
  </div>
)
