import type { ReactNode } from 'react'
import styles from './Tag.module.css'

interface Props {
  /** `ai` marks AI colleagues, `warn` what needs care; `bare` has no ground. */
  tone?: 'plain' | 'ai' | 'warn' | 'bare'
  /** Says what the words are, where they don't. */
  title?: string
  /** The words may be many, and are cut before anything beside them is. */
  long?: boolean
  children: ReactNode
}

export const Tag = ({ tone = 'plain', title, long, children }: Props) => (
  <span className={styles.tag} data-tone={tone} data-long={long || undefined} title={title}>
    {children}
  </span>
)
