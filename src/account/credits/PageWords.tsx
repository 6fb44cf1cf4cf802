import type { ReactNode } from 'react'
import styles from './PageWords.module.css'

/** Stands in place of something that is empty or on its way. */
export const InPlace = ({ children }: { children: ReactNode }) => (
  <p className={styles.inPlace} role="status">
    {children}
  </p>
)

/** Explains something beside the cards of a page. */
export const Aside = ({ children }: { children: ReactNode }) => <p className={styles.aside}>{children}</p>

/** Below a list: how much of it is there. */
export const ListEnd = ({ children }: { children: ReactNode }) => (
  <p className={styles.end} role="status">
    {children}
  </p>
)
