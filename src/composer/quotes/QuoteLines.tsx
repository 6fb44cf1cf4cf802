import type { ReactNode } from 'react'
import styles from './quotes.module.css'

interface Props {
  /** A small picture of what is quoted. */
  thumb?: ReactNode
  name: string
  children: ReactNode
}

/** Who said it, and below that what it was. */
export const QuoteLines = ({ thumb, name, children }: Props) => (
  <span className={styles.media}>
    {thumb}
    <span className={styles.text}>
      <span className={styles.name}>{name}</span>
      {children}
    </span>
  </span>
)
