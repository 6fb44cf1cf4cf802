import type { ReactNode } from 'react'
import styles from './Tag.module.css'

interface Props {
  /** `ai` marks AI colleagues, `warn` what needs care; `bare` has no ground. */
  tone?: 'plain' | 'ai' | 'warn' | 'bare'
  children: ReactNode
}

export const Tag = ({ tone = 'plain', children }: Props) => (
  <span className={styles.tag} data-tone={tone}>
    {children}
  </span>
)
