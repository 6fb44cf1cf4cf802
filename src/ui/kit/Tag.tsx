import type { ReactNode } from 'react'
import styles from './Tag.module.css'

interface Props {
  /** `ai` marks AI colleagues, `warn` what needs care; `bare` has no ground. */
  tone?: 'plain' | 'ai' | 'warn' | 'bare'
  /** Says what the words are, where they don't. */
  title?: string
  children: ReactNode
}

export const Tag = ({ tone = 'plain', title, children }: Props) => (
  <span className={styles.tag} data-tone={tone} title={title}>
    {children}
  </span>
)
